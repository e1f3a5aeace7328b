import { useMemo } from 'react'
import { MemoryRouter } from 'react-router'
import type { Artwork } from '../../shared/artwork'
import { ArtGrid } from '../browse/grid/ArtGrid'
import { useArtActions } from '../browse/useArtActions'
import { Screen } from '../parts/Screen'
import { SendToProvider } from '../send/sendTo/SendToProvider'
import { PlaceProvider } from '../window/place'
import type { SamplePicture } from './Samples'

/** A screen of art with as many pictures as somebody has ever looked through. */
export const SampleArt = ({ pictures, size }: { pictures: SamplePicture[]; size: number }) => (
  <MemoryRouter>
    <PlaceProvider>
      <SendToProvider>
        <Art pictures={pictures} size={size} />
      </SendToProvider>
    </PlaceProvider>
  </MemoryRouter>
)

function Art({ pictures, size }: { pictures: SamplePicture[]; size: number }) {
  const images = useMemo(
    () =>
      Array.from({ length: pictures.length && size }, (_, place): Artwork => {
        const { src, title, aspect } = pictures[place % pictures.length]!
        const id = `tile-${place}`
        return {
          id,
          title,
          source: 'samples',
          width: aspect * 1000,
          height: 1000,
          urls: { thumb: src, full: src },
        }
      }),
    [pictures, size],
  )
  const art = useArtActions(images)
  // Without a host nothing can be saved or sent.
  const grid = window.hostValues
    ? art.grid
    : { ...art.grid, onDownload: undefined, onSendToTV: undefined, onAddToCollection: undefined }
  return (
    <Screen title="Art" subtitle={`${size.toLocaleString()} pictures`} actions={art.header}>
      <ArtGrid {...grid} images={images} getImageUrl={({ urls }) => urls?.thumb} />
      {art.dialogs}
    </Screen>
  )
}
