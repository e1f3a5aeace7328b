import { useState } from 'react'
import { MemoryRouter } from 'react-router'
import type { Artwork } from '../../shared/artwork'
import { ArtGrid } from '../browse/grid/ArtGrid'
import { useArtActions } from '../browse/useArtActions'
import { Button } from '../parts/Button'
import { Screen } from '../parts/Screen'
import { SendToProvider } from '../send/sendTo/SendToProvider'
import { PlaceProvider } from '../window/history/navigation'
import type { SamplePicture } from './Samples'

interface SampleArtProps {
  pictures: SamplePicture[]
  size: number
}

/** An art screen with a large number of pictures. */
export const SampleArt = ({ pictures, size }: SampleArtProps) =>
  pictures.length > 0 && (
    <MemoryRouter>
      <PlaceProvider>
        <SendToProvider>
          <Art pictures={pictures} size={size} />
        </SendToProvider>
      </PlaceProvider>
    </MemoryRouter>
  )

function Art({ pictures, size }: SampleArtProps) {
  const [images, setImages] = useState(() => createArtworks(pictures, 0, size))
  const art = useArtActions(images)
  // Without a host, pictures can't be saved, sent or added to a collection, so the tiles don't offer these actions.
  const grid = window.hostValues
    ? art.grid
    : { ...art.grid, onDownload: undefined, onSendToTV: undefined, onAddToCollection: undefined }
  const addPage = () => setImages([...images, ...createArtworks(pictures, images.length, 20)])
  return (
    <Screen
      title="Art"
      subtitle={`${images.length.toLocaleString()} pictures`}
      actions={
        <>
          <Button small onClick={addPage}>
            20 More
          </Button>
          {art.header}
        </>
      }
    >
      <ArtGrid {...grid} images={images} getImageUrl={({ urls }) => urls?.thumb} />
      {art.dialogs}
    </Screen>
  )
}

const createArtworks = (pictures: SamplePicture[], first: number, count: number): Artwork[] =>
  Array.from({ length: count }, (_, index) => {
    const place = first + index
    const { src, title, aspect } = pictures[place % pictures.length]!
    const size = { width: aspect * 1000, height: 1000 }
    const id = `tile-${place}`
    const original = { source: 'samples', id }
    return { id, original, title, source: 'samples', ...size, urls: { thumb: src, full: src } }
  })
