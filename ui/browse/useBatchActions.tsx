import toast from 'react-hot-toast'
import { useNavigate } from 'react-router'
import type { Artwork } from '../../shared/artwork'
import { isCollageRecipe } from '../../shared/collageLayouts'
import { useStoreState } from '../appStore'
import { AddToCollectionModal } from '../collections/adding/AddToCollectionModal'
import { canUseCollections, filterPickableCollections } from '../collections/pickableCollections'
import type { UserCollection } from '../collections/userCollection'
import { useAskUser } from '../parts/hooks/useAskUser'
import type { CollageEntryState } from '../send/collage/state/initialCollageEditorState'
import { deliver } from '../send/sending/deliver'
import type { WindowTv } from '../window/savedTvs'

interface BatchActionsOptions {
  /** Whether a user who has collections must choose one before the pictures are sent to a TV. */
  asksForCollection?: boolean
  /** Whether a single picture can be made into a polyptych (one picture across several panels). */
  makesPolyptychs?: boolean
  /** Called with the pictures when the batch has ended, even if some or all of them have failed. */
  onDone(images: Artwork[]): void
}

/** Actions for several pictures: save them in a collection, send them to a TV, or make a collage of them. */
export function useBatchActions({
  asksForCollection = true,
  makesPolyptychs = true,
  onDone,
}: BatchActionsOptions) {
  const { ask, question } = useAskUser()
  const navigate = useNavigate()
  // Published collections don't count, because the dialog doesn't offer them.
  const hasNoCollections = useStoreState(
    (state) =>
      canUseCollections(state) &&
      state.userCollections.hasLoaded &&
      filterPickableCollections(state.userCollections.collections).every(({ isPublic }) => isPublic),
  )

  const askAndDeliver = async (images: Artwork[], tv: WindowTv | null) => {
    let collection: UserCollection | null | undefined
    if (!tv || (asksForCollection && !hasNoCollections)) {
      collection = await ask<UserCollection>(({ isOpen, answer }) => (
        <AddToCollectionModal
          isOpen={isOpen}
          mode="select"
          imageData={images}
          onClose={() => answer(null)}
          onSelectCollection={answer}
        />
      ))
      if (!collection) return
    }
    const pictures = images.map((image) => ({ image }))
    if (await deliver({ pictures, tv, collection, isBatch: true })) onDone(images)
  }

  /** Opens the collage editor with the pictures. A single picture is spread over all slots. */
  const createCollage = (images: Artwork[]) => {
    const spread = images.length === 1
    if (!makesPolyptychs && images.length < 2) {
      toast.error('Select at least two images to build a collage.')
    } else if (images.length === 0) toast.error('Select images to build a collage.')
    else if (spread && isCollageRecipe(images[0]!.recipe)) {
      toast.error("A collage can't be made into a polyptych.")
    } else void navigate('/collage', { state: { images, spread } satisfies CollageEntryState })
  }

  return {
    download: (images: Artwork[]) => void askAndDeliver(images, null),
    send: (images: Artwork[], tv: WindowTv) => void askAndDeliver(images, tv),
    createCollage,
    dialogs: question,
  }
}
