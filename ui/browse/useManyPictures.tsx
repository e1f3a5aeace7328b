import { useCallback, useState } from 'react'
import toast from 'react-hot-toast'
import { useNavigate } from 'react-router'
import type { Artwork } from '../../shared/artwork'
import { isCollageRecipe } from '../../shared/collageLayouts'
import { AddToCollectionModal } from '../collections/adding/AddToCollectionModal'
import type { UserCollection } from '../collections/userCollection'
import type { CollageEntryState } from '../send/collage/openCollage'
import { runBatch } from '../send/sending/runBatch'
import type { WindowTv } from '../window/savedTvs'

interface Waiting {
  images: Artwork[]
  /** Null for a download. */
  tv: WindowTv | null
}

interface ManyPicturesOptions {
  /** False where the pictures go to the TV without being collected first. */
  asksForCollection?: boolean
  /** False where a collage begins with two. */
  makesPolyptychs?: boolean
  onDone(images: Artwork[]): void
}

/** The roads of several pictures: into a collection, from there to a TV, or together into one mat. */
export function useManyPictures({
  asksForCollection = true,
  makesPolyptychs = true,
  onDone,
}: ManyPicturesOptions) {
  /** Until their collection has been chosen. */
  const [waiting, setWaiting] = useState<Waiting | null>(null)
  const navigate = useNavigate()

  const begin = async (collection: UserCollection) => {
    if (waiting && (await runBatch({ ...waiting, collection }))) onDone(waiting.images)
  }
  return {
    download: useCallback((images: Artwork[]) => setWaiting({ images, tv: null }), []),
    send: useCallback(
      (images: Artwork[], tv: WindowTv) => {
        if (asksForCollection) setWaiting({ images, tv })
        else void runBatch({ images, tv })
      },
      [asksForCollection],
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
        onSelectCollection={(collection) => void begin(collection)}
      />
    ),
  }
}
