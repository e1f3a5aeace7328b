/*
 * Shows one of the user's collections with its header, notices, picture grid and sync buttons. The
 * pictures come from the collection record and pass through a delay before they reach the grid, so
 * that they don't shift under a moving pointer. Selecting, sending and removing run through
 * `useArtActions`, which gets its removal function from `useRemoval`. When there is nothing to
 * show, `NoImages` reads the collection from the account again and explains why the screen is
 * empty.
 */
import { useEffect, useState } from 'react'
import { CloudOff, ImagePlus } from 'lucide-react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { LIBRARY_AWAY_MESSAGE } from '../../../shared/bridge/library'
import { ArtGrid } from '../../browse/grid/ArtGrid'
import { useArtActions } from '../../browse/useArtActions'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { selectionKeyOf } from '../../parts/grid/selection'
import { Screen } from '../../parts/Screen'
import { Spinner } from '../../parts/Spinner'
import { Tag } from '../../parts/Tag'
import { tooltipAttributes, nameTooltipAttributes } from '../../parts/TooltipLayer'
import { thumbnailSrc } from '../../window/imageUrls'
import { useStoreActions } from '../../appStore'
import { toUserMessage } from '../../window/toUserMessage'
import { getCollectionDisplayImages } from '../records/collectionDisplayImages'
import { defaultCollection } from '../records/libraryRecords'
import { isMissingFromAccount } from '../records/missingFromAccount'
import { isNotFullyLoaded, notFullyLoadedTitle } from '../records/notFullyLoaded'
import { useHasLoadFailed } from '../useHasLoadFailed'
import { useReadCollectionAgain } from './useReadCollectionAgain'
import type { UserCollection } from '../userCollection'
import { useDelayNewImagesWhileMouseMoves } from './useDelayNewImagesWhileMouseMoves'
import { CollectionMenu } from './CollectionMenu'
import { SyncButtons } from './SyncButtons'
import { CollectionNotices, LoadImagesAgainButton } from './CollectionNotices'
import { NewCollageButton } from '../../browse/NewCollageButton'
import { systemWords } from '../../../shared/systemWords'
import styles from './UserCollectionScreen.module.css'

/** One of the user's own collections: its pictures, and buttons to sync them all to a TV. */
export function UserCollectionScreen({ collection }: { collection: UserCollection }) {
  const { id, name, emoji, isPublic, isLocalOnly } = collection
  const images = getCollectionDisplayImages(collection)
  // The grid and the actions on pictures must use this same list, so that a selection refers to
  // what the user sees. The collage and sync buttons get `images`, which already includes pictures
  // that are still held back.
  const steadyImages = useDelayNewImagesWhileMouseMoves(images)
  const isMissing = isMissingFromAccount(collection)
  const isConverting = collection.conversionStatus === 'converting'
  const hasLoadFailed = useHasLoadFailed(collection)
  // A failed load doesn't count as loading. Otherwise the sync button would stay disabled after a
  // failure, and the user couldn't click it to learn the reason.
  const isLoading = isNotFullyLoaded(collection) && !hasLoadFailed
  const { requestPhotoImport, setActiveCollectionId, refreshCollectionDesktopState } = useStoreActions(
    (actions) => actions.userCollections,
  )
  const remove = useRemoval(id)
  // `remove` belongs to this collection's id, so that "Remove" takes pictures out of this
  // collection.
  const art = useArtActions(steadyImages, {
    showCollectionStatus: false,
    asksForCollection: false,
    ownCollection: { id, isLocal: collection.type === 'local', remove },
  })
  const { selection } = art

  // While this collection is open, the import screen preselects it for new photos, unless it is published.
  useEffect(() => {
    // The cleanup below also runs before the effect runs again. When the user goes from one
    // collection to another, the value changes from the old id to null and then to the new id, and
    // leaving the screen resets it to null.
    setActiveCollectionId(isPublic ? null : id)
    return () => void setActiveCollectionId(null)
  }, [id, isPublic, setActiveCollectionId])

  // Reads the collection's files again, because another computer that shares the library may have added photos.
  useEffect(() => void refreshCollectionDesktopState(id), [id, refreshCollectionDesktopState])

  return (
    <Screen
      className={styles.screen}
      onClickHeaderBackground={selection.resetSelection}
      title={
        <span className={styles.title}>
          <span
            aria-hidden
            className={styles.emoji}
            style={{ background: collection.color || defaultCollection.color }}
          >
            {emoji || defaultCollection.emoji}
          </span>
          <span className={styles.name} {...nameTooltipAttributes(name)}>
            {name}
          </span>
          {isLocalOnly && (
            <Tag className={styles.badge}>
              <span {...tooltipAttributes('Desktop-only local collection')}>Local collection</span>
            </Tag>
          )}
          {isPublic && (
            <Tag tone="success" className={styles.badge}>
              Published to Community
            </Tag>
          )}
        </span>
      }
      actions={
        <>
          {art.header}
          {!isMissing && (
            <NewCollageButton
              images={images}
              selected={selection.getSelectedArray()}
              onBeforeOpen={selection.resetSelection}
            />
          )}
          {!isPublic && !isMissing && (
            <span {...tooltipAttributes('Add image files')}>
              <Button
                icon={<ImagePlus />}
                disabled={isConverting}
                onClick={() => requestPhotoImport({ collectionId: id })}
              >
                Add Images
              </Button>
            </span>
          )}
          <SyncButtons
            collection={collection}
            images={images}
            canSync={!isMissing}
            isDisabled={isConverting || isLoading}
          />
          <CollectionMenu collection={collection} />
        </>
      }
    >
      <CollectionNotices collection={collection} />
      {steadyImages.length > 0 ? (
        <ArtGrid {...art.grid} images={steadyImages} getImageUrl={thumbnailSrc} />
      ) : (
        <NoImages collection={collection} />
      )}
      {art.dialogs}
    </Screen>
  )
}

/**
 * Rendered only while the grid has no pictures. The order of the checks matters: a failure comes
 * first, then loading, then a library that is away. Only when none of these explains the lack of
 * pictures is the collection called empty.
 */
function NoImages({ collection }: { collection: UserCollection }) {
  // Starts a read as soon as this component appears. It stands before the early returns because
  // React needs the same hooks in the same order at each render.
  const { isReading } = useReadCollectionAgain(collection)
  // Checked before the loading state, because a collection whose load failed may still not be
  // fully loaded, and the spinner would then hide the error and its button.
  if (useHasLoadFailed(collection)) {
    return (
      <EmptyState
        icon={<CloudOff />}
        title={notFullyLoadedTitle}
        action={<LoadImagesAgainButton collection={collection} />}
      >
        Orvella's server didn't send them. Orvella keeps trying.
      </EmptyState>
    )
  }
  // Both conditions are needed: a collection can count as fully loaded from an earlier read while
  // `isReading` still waits for the account's new answer.
  if (isReading || isNotFullyLoaded(collection)) {
    return (
      <div className={styles.loading}>
        <Spinner label="Loading images" size={32} />
      </div>
    )
  }
  // The photos may well exist on a drive that isn't connected, so this must come before the text
  // that says there are none.
  if (collection.isLibraryAway)
    return <EmptyState title="No images can be shown">{LIBRARY_AWAY_MESSAGE}</EmptyState>
  return (
    <EmptyState title="No images in this collection yet">
      {collection.isPublic ? (
        'Add images from search or popular screens.'
      ) : (
        <>
          <p>
            {`Use Add Images to import images from your ${systemWords.computer}, or add images from search and popular screens.`}
          </p>
          <p>Photos stay on the computer where you added them.</p>
        </>
      )}
    </EmptyState>
  )
}

/** Returns a function that removes pictures from the collection, and tells the user the result. */
function useRemoval(collectionId: string) {
  const removeImages = useStoreActions((actions) => actions.userCollections.removeImages)
  /**
   * The keys of the pictures that are being removed, which can take seconds. A second click on "Remove" leaves them
   * out, so that they aren't counted twice.
   */
  const [keysBeingRemoved] = useState(() => new Set<string>())
  return async (selected: Artwork[]) => {
    // Pictures whose removal is still running are dropped here. If that leaves nothing, the rest
    // runs with an empty list and shows no message at all.
    const images = selected.filter((image) => !keysBeingRemoved.has(selectionKeyOf(image)))
    const keys = images.map(selectionKeyOf)
    // Has to happen before the await, since a second click can arrive while the removal runs.
    // Changing the Set causes no render, and none is needed: it is read only at the next call.
    for (const key of keys) keysBeingRemoved.add(key)
    const failures = await removeImages({ collectionId, images })
    // Frees the keys again, so that a picture that couldn't be removed, or that was added back
    // later, can be removed with a new click.
    for (const key of keys) keysBeingRemoved.delete(key)
    // `failures` has an entry for each picture that couldn't be removed. With 3 pictures and 1
    // failure, `removed` is 2 and the toast says "2 images removed from collection". With 2
    // pictures and 1 failure it says "1 image removed from collection".
    const removed = images.length - failures.size
    if (removed === 0) {
      // Nothing was removed, so the first failure stands for all of them. For an empty list
      // `failure` is undefined, and the check below keeps the toast away.
      const [failure] = failures.values()
      if (images.length > 0) toast.error(toUserMessage(failure, 'Failed to remove image'))
    } else if (images.length === 1) toast.success('Image removed from collection')
    else toast.success(`${removed} image${removed > 1 ? 's' : ''} removed from collection`)
  }
}
