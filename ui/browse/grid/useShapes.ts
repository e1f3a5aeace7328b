import { useCallback, useMemo, useReducer, useRef, useState, type SyntheticEvent } from 'react'
import type { Artwork } from '../../../shared/artwork'
import { hashString } from '../../../shared/frameMatting/recipe'
import { pictureShapes } from './pictureShapes'
import { sizeOf } from './pictureSize'

/** Until a picture of unknown size has come. */
const placeholder = 16 / 9

/** Pictures that come within this time move the others only once. */
const gatherMs = 100

/** A record that is wrong by more than this would cut off a part of its picture. */
const mostOff = 0.1

const recordedShapeOf = (image: Artwork) => {
  const size = sizeOf(image)
  return size && size.width / size.height
}

/**
 * The pictures' shapes, width by height. A picture whose record doesn't tell its size, or a wrong one, gets its own
 * shape when it has loaded, together with all others that come at the same moment.
 */
export function useShapes(
  images: readonly Artwork[],
  getImageUrl: (image: Artwork) => string | null | undefined,
) {
  const [measurements, noteMeasured] = useReducer((count: number) => count + 1, 0)
  const isNoting = useRef(false)
  const keyOf = usePictureKeys(getImageUrl)

  const shapes = useMemo(
    () => images.map((image) => pictureShapes.get(keyOf(image)) ?? recordedShapeOf(image) ?? placeholder),
    // eslint-disable-next-line react-hooks/exhaustive-deps -- `pictureShapes` has changed
    [images, measurements, keyOf],
  )

  const onLoad = useCallback(
    (image: Artwork | undefined, { target }: SyntheticEvent) => {
      const key = image && keyOf(image)
      if (!key || !(target instanceof HTMLImageElement)) return
      const shape = target.naturalWidth / target.naturalHeight
      const recorded = recordedShapeOf(image)
      if (recorded && Math.abs(shape / (pictureShapes.get(key) ?? recorded) - 1) <= mostOff) return
      if (!pictureShapes.note(key, shape)) return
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

/** A long list is laid out anew with each page that joins it, so the key of a record is computed only once. */
function usePictureKeys(getImageUrl: (image: Artwork) => string | null | undefined) {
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
