import { useCallback, useMemo, useReducer, useRef, useState, type SyntheticEvent } from 'react'
import type { Artwork } from '../../../../shared/artwork'
import { recordedSizeOf } from '../../../../shared/artwork/artworkReaders'
import { hashString } from '../../../../shared/frameMatting/artworkRecipe'
import { pictureShapes } from './pictureShapes'

/** The shape of a tile until a picture of unknown size has loaded. */
const placeholder = 16 / 9

/** The shapes of all pictures that load within this time are applied together, so that the grid moves only once. */
const gatherMs = 100

/**
 * If a picture's real shape differs by more than this fraction from the shape in its record, the tile gets the real
 * shape. With the wrong shape, the tile would cut off too much of the picture.
 */
const mostOff = 0.1

const recordedShapeOf = (image: Artwork) => {
  const size = recordedSizeOf(image)
  return size && size.width / size.height
}

/**
 * Returns the pictures' shapes (width divided by height). If a picture's record has no size or a wrong one, its real
 * shape is used soon after it has loaded. Shapes that become known at nearly the same time are used together, so that
 * the grid moves only once. Call `onLoad` when a picture has loaded, so that its real shape is measured.
 */
export function useMeasuredPictureShapes(
  images: readonly Artwork[],
  getImageUrl: (image: Artwork) => string | null | undefined,
) {
  const [measurements, noteMeasured] = useReducer((count: number) => count + 1, 0)
  const isNoting = useRef(false)
  const keyOf = useGetPictureKey(getImageUrl)

  const shapes = useMemo(
    () => images.map((image) => pictureShapes.get(keyOf(image)) ?? recordedShapeOf(image) ?? placeholder),
    // eslint-disable-next-line react-hooks/exhaustive-deps -- `measurements` changes when `pictureShapes` has new shapes
    [images, measurements, keyOf],
  )

  const onLoad = useCallback(
    (image: Artwork | undefined, { target }: SyntheticEvent) => {
      const key = image && keyOf(image)
      if (!key || !(target instanceof HTMLImageElement)) return
      const shape = target.naturalWidth / target.naturalHeight
      const recorded = recordedShapeOf(image)
      if (recorded && Math.abs(shape / (pictureShapes.get(key) ?? recorded) - 1) <= mostOff) return
      if (!pictureShapes.storeIfNew(key, shape)) return
      if (isNoting.current) return
      isNoting.current = true
      setTimeout(() => {
        isNoting.current = false
        noteMeasured()
      }, gatherMs)
    },
    [keyOf],
  )

  return { shapes, onLoad }
}

/**
 * Returns a function that gives the key of a picture in `pictureShapes`. The keys are cached, because the whole list is
 * laid out again with each page that is added.
 */
function useGetPictureKey(getImageUrl: (image: Artwork) => string | null | undefined) {
  const urlOf = useRef(getImageUrl)
  urlOf.current = getImageUrl
  const [keys] = useState(() => new WeakMap<Artwork, string>())
  return useCallback(
    (image: Artwork): string | null => {
      const known = keys.get(image)
      if (known) return known
      const address = urlOf.current(image)
      if (!address) return null
      const key = hashString(address)
      keys.set(image, key)
      return key
    },
    [keys],
  )
}
