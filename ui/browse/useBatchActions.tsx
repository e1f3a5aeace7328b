import { useCallback, useState } from 'react'
import toast from 'react-hot-toast'
import { useNavigate } from 'react-router'
import type { Artwork } from '../../shared/artwork'
import { isCollageRecipe } from '../../shared/collageLayouts'
import { useStoreState } from '../appStore'
import { AddToCollectionModal } from '../collections/adding/AddToCollectionModal'
import { canUseCollections, filterPickableCollections } from '../collections/pickableCollections'
import type { UserCollection } from '../collections/userCollection'
import type { CollageEntryState } from '../send/collage/initialCollage'
import { deliver } from '../send/sending/deliver'
import type { WindowTv } from '../window/savedTvs'

interface Waiting {
  images: Artwork[]
  /** The TV that gets the pictures. Null if they are only saved in a collection. */
  tv: WindowTv | null
}

interface BatchActionsOptions {
  /** Whether a user who has collections must choose one before the pictures are sent to a TV. */
  asksForCollection?: boolean
  /** Whether a single picture can be made into a polyptych (one picture across several panels). */
  makesPolyptychs?: boolean
  /** Called when the pictures were sent or saved. Pass a function that stays the same between renders. */
  onDone: (images: Artwork[]) => void
}

/** Actions for several pictures: save them in a collection, send them to a TV, or make a collage of them. */
export function useBatchActions({
  asksForCollection = true,
  makesPolyptychs = true,
  onDone,
}: BatchActionsOptions) {
  /** The pictures for which the user still has to choose a collection. */
  const [waiting, setWaiting] = useState<Waiting | null>(null)
  const navigate = useNavigate()
  const hasNoCollections = useStoreState(
    (state) =>
      canUseCollections(state) &&
      state.userCollections.hasLoaded &&
      filterPickableCollections(state.userCollections.collections).length === 0,
  )

  const begin = useCallback(
    async ({ images, ...batch }: Waiting & { collection?: UserCollection }) => {
      const pictures = images.map((image) => ({ image }))
      if (await deliver({ ...batch, pictures, isBatch: true })) onDone(images)
    },
    [onDone],
  )
  return {
    download: useCallback((images: Artwork[]) => setWaiting({ images, tv: null }), []),
    send: useCallback(
      (images: Artwork[], tv: WindowTv) => {
        if (asksForCollection && !hasNoCollections) setWaiting({ images, tv })
        else void begin({ images, tv })
      },
      [asksForCollection, hasNoCollections, begin],
    ),
    combine: useCallback(
      (images: Artwork[]) => {
        const spread = images.length === 1
        if (!makesPolyptychs && images.length < 2) {
          return void toast.error('Select at least two images to build a collage.')
        }
        if (images.length === 0) toast.error('Select images to build a collage.')
        else if (spread && isCollageRecipe(images[0]!.recipe)) {
          toast.error("A collage can't be made into a polyptych.")
        } else void navigate('/collage', { state: { images, spread } satisfies CollageEntryState })
      },
      [navigate, makesPolyptychs],
    ),
    dialogs: (
      <AddToCollectionModal
        isOpen={waiting !== null}
        mode="select"
        imageData={waiting?.images ?? null}
        onClose={() => setWaiting(null)}
        onSelectCollection={(collection) => waiting && void begin({ ...waiting, collection })}
      />
    ),
  }
}
