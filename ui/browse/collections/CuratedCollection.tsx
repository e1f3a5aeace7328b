import { useEffect } from 'react'
import { CloudOff } from 'lucide-react'
import { ArtGrid } from '../grid/ArtGrid'
import { MediaGridSkeleton } from '../grid/MediaGridSkeleton'
import { useArtActions } from '../useArtActions'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { Screen } from '../../parts/Screen'
import type { FeaturedCollection } from '../../collections/featuredCollections'
import { useFeaturedCollections } from '../../collections/useFeaturedCollections'
import { curatedIdOf } from './curatedIdOf'
import { emojiOf } from './curatedSections'
import { collectionTileUrl } from './displayedArt'
import { NewCollageButton } from './NewCollageButton'

/** The pictures of a curated collection. */
export function CuratedCollection({ collection: given }: { collection: FeaturedCollection }) {
  const {
    collections,
    collectionImages: images,
    loadingImages,
    error,
    fetchCollectionImages,
  } = useFeaturedCollections()
  const id = curatedIdOf(given)
  useEffect(() => void fetchCollectionImages(id), [id, fetchCollectionImages])
  const collection = collections.find((one) => curatedIdOf(one) === id) ?? given
  const art = useArtActions(images, { asksForCollection: false })
  const { selection } = art
  return (
    <Screen
      onClickBackground={selection.resetSelection}
      title={
        <>
          <span aria-hidden>{emojiOf(collection)}</span> {collection.name || 'Collection'}
        </>
      }
      actions={
        <>
          {art.header}
          <NewCollageButton
            images={images}
            selected={selection.getSelectedArray()}
            onOpen={selection.resetSelection}
          />
        </>
      }
    >
      {loadingImages ? (
        <MediaGridSkeleton count={12} />
      ) : images.length > 0 ? (
        <ArtGrid {...art.grid} images={images} getImageUrl={collectionTileUrl} />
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
