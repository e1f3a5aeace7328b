import { useEffect } from 'react'
import { CloudOff } from 'lucide-react'
import { ArtGrid } from '../grid/ArtGrid'
import { MediaGridSkeleton } from '../grid/MediaGridSkeleton'
import { useArtActions } from '../useArtActions'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { Screen } from '../../parts/Screen'
import { thumbnailSrc } from '../../window/imageUrls'
import { curatedEmojiOf, curatedIdOf, type CuratedCollection } from './curatedCollections'
import { useCuratedCollections } from './useCuratedCollections'
import { NewCollageButton } from '../NewCollageButton'

export function CuratedCollectionScreen({ collection: given }: { collection: CuratedCollection }) {
  const {
    collections,
    collectionImages: images,
    loadingImages,
    error,
    fetchCollectionImages,
  } = useCuratedCollections()
  const id = curatedIdOf(given)
  useEffect(() => void fetchCollectionImages(id), [id, fetchCollectionImages])
  const collection = collections.find((one) => curatedIdOf(one) === id) ?? given
  const art = useArtActions(images, { asksForCollection: false })
  const { selection } = art
  return (
    <Screen
      onClickHeaderBackground={selection.resetSelection}
      title={
        <>
          <span aria-hidden>{curatedEmojiOf(collection)}</span> {collection.name || 'Collection'}
        </>
      }
      actions={
        <>
          {art.header}
          <NewCollageButton
            images={images}
            selected={selection.getSelectedArray()}
            onBeforeOpen={selection.resetSelection}
          />
        </>
      }
    >
      {loadingImages ? (
        <MediaGridSkeleton count={12} />
      ) : images.length > 0 ? (
        <ArtGrid {...art.grid} images={images} getImageUrl={thumbnailSrc} />
      ) : error ? (
        <EmptyState
          icon={<CloudOff />}
          title="Couldn't load this collection"
          action={<Button onClick={() => void fetchCollectionImages(id)}>Try Again</Button>}
        >
          {error}
        </EmptyState>
      ) : (
        <EmptyState title="No images in this collection yet." />
      )}
      {art.dialogs}
    </Screen>
  )
}
