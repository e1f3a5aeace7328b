import { useEffect, useState } from 'react'
import { Bookmark, BookmarkCheck } from 'lucide-react'
import toast from 'react-hot-toast'
import { collectionBackground } from '../../collections/form/collectionLook'
import { defaultCollection } from '../../collections/records/libraryRecords'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { Screen } from '../../parts/Screen'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { communityApi } from '../../window/clients/communityApi'
import { thumbnailSrc } from '../../window/imageUrls'
import { useGo } from '../../window/history/navigation'
import { isNotFound, serverErrorText } from '../../window/requestFailure'
import { useStoreActions, useStoreState } from '../../appStore'
import { toUserMessage } from '../../window/toUserMessage'
import { ArtGrid } from '../grid/ArtGrid'
import { MediaGridSkeleton } from '../grid/MediaGridSkeleton'
import { useArtActions } from '../useArtActions'
import { normalizeCommunityDetail, type CommunityDetail } from './communityRecords'
import styles from './CommunityCollection.module.css'

const noImages: CommunityDetail['images'] = []

/**
 * The page of a published collection. The user can send its pictures to a TV, and save a copy of the collection.
 * Opening the page counts as a view on the server.
 */
export function CommunityCollection({ id }: { id: string }) {
  const detail = useCommunityDetail(id)
  const images = detail?.images ?? noImages
  const art = useArtActions(images, { showCollectionStatus: false, keepsSelection: true })
  const viewer = detail?.viewer
  const card = useStoreState(({ community }) =>
    Object.values(community.lists)
      .flatMap(({ items }) => items)
      .find((one) => one.id === id),
  )
  const { name, emoji, color, author } = detail?.collection ??
    card ?? { ...defaultCollection, name: '', author: '' }
  return (
    <Screen
      title={name || 'Community collection'}
      subtitle={author && `by ${author}`}
      leading={
        <span aria-hidden className={styles.emoji} style={{ background: collectionBackground(color) }}>
          {emoji}
        </span>
      }
      actions={
        <>
          {art.header}
          <SaveButton id={id} name={name} hasIt={Boolean(viewer?.hasSaved || viewer?.isOwner)} />
        </>
      }
      onClickHeaderBackground={art.selection.resetSelection}
    >
      {!detail ? (
        <MediaGridSkeleton count={12} />
      ) : images.length > 0 ? (
        <ArtGrid {...art.grid} images={images} getImageUrl={thumbnailSrc} />
      ) : (
        <EmptyState title="No images in this collection yet" />
      )}
      {art.dialogs}
    </Screen>
  )
}

/**
 * Loads a published collection. Returns null until it has loaded. If loading fails, the window goes back to the list of
 * published collections.
 */
function useCommunityDetail(id: string): CommunityDetail | null {
  const [detail, setDetail] = useState<CommunityDetail | null>(null)
  const removeCard = useStoreActions((actions) => actions.community.removeItem)
  // The collection is loaded again after a sign-in, because the server also says whether this user has saved it.
  const userId = useStoreState((state) => state.auth.user?.id)
  const go = useGo()
  useEffect(() => void communityApi.recordCommunityView(id), [id])
  useEffect(() => {
    let isOpen = true
    communityApi.getCommunityCollection(id).then(
      (answer) => isOpen && setDetail(normalizeCommunityDetail(answer)),
      (error: unknown) => {
        if (!isOpen) return
        console.error('Failed to load community collection:', error)
        toast.error("Couldn't load that collection")
        // The collection is no longer published, so its card is removed from the list.
        if (isNotFound(error)) removeCard(id)
        go('/community', { replace: true })
      },
    )
    return () => void (isOpen = false)
  }, [id, userId, go, removeCard])
  return detail
}

function SaveButton({ id, name, hasIt }: { id: string; name: string; hasIt: boolean }) {
  const isSignedIn = useStoreState((state) => state.auth.isAuthenticated)
  const saveCollection = useStoreActions((actions) => actions.community.saveCommunityCollection)
  const [state, setState] = useState<'saving' | 'saved' | null>(null)
  const go = useGo()
  const isSaved = hasIt || state === 'saved'

  const save = async () => {
    if (!isSignedIn) {
      toast.error('Sign in to save community collections')
      return go('/auth', { state: { returnTo: -1 } })
    }
    setState('saving')
    try {
      const { renamed, collection } = await saveCollection(id)
      setState('saved')
      toast.success(renamed ? `Saved as ${collection?.name || name}` : 'Collection saved to My Collections')
    } catch (error) {
      setState(null)
      toast.error(serverErrorText(error) ?? toUserMessage(error, "Couldn't save that collection"))
    }
  }
  const hint = isSaved
    ? 'Already in My Collections'
    : isSignedIn
      ? 'Save to My Collections'
      : 'Sign in to save'
  return (
    <span {...tooltipAttributes(hint)}>
      <Button
        variant="primary"
        icon={isSaved ? <BookmarkCheck /> : <Bookmark />}
        busy={state === 'saving'}
        disabled={isSaved}
        onClick={() => void save()}
      >
        {isSaved ? 'Saved' : state === 'saving' ? 'Saving...' : 'Save Collection'}
      </Button>
    </span>
  )
}
