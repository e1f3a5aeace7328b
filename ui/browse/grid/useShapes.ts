import { useCallback, useMemo, useReducer, useRef, type SyntheticEvent } from 'react'
import type { Artwork } from '../../../shared/artwork'
import { pictureShapes } from './pictureShapes'
import { sizeOf } from './pictureSize'

/** Until a picture of unknown size has come. */
const placeholder = 16 / 9

/** Pictures that come within this time move the others only once. */
const gatherMs = 100

const shapeOf = (image: Artwork) => {
  const size = sizeOf(image)
  return size && size.width / size.height
}

/**
 * The pictures' shapes, width by height. A picture whose record doesn't tell its size gets its own shape when it has
 * loaded, together with all others that come at the same moment.
 */
export function useShapes(
  images: readonly Artwork[],
  getImageUrl: (image: Artwork) => string | null | undefined,
) {
  const [measurements, noteMeasured] = useReducer((count: number) => count + 1, 0)
  const isNoting = useRef(false)
  const urlOf = useRef(getImageUrl)
  urlOf.current = getImageUrl

  const shapes = useMemo(
    () =>
      images.map((image) => shapeOf(image) ?? pictureShapes.get(urlOf.current(image) ?? '') ?? placeholder),
    // eslint-disable-next-line react-hooks/exhaustive-deps -- `pictureShapes` has changed
    [images, measurements],
  )

  const onLoad = useCallback((image: Artwork | undefined, { target }: SyntheticEvent) => {
    if (!image || !(target instanceof HTMLImageElement) || shapeOf(image)) return
    const address = urlOf.current(image)
    if (!address || !pictureShapes.note(address, target.naturalWidth / target.naturalHeight)) return
    if (isNoting.current) return
    isNoting.current = true
    setTimeout(() => {
      isNoting.current = false
      noteMeasured()
    }, gatherMs)
  }, [])

  return { shapes, onLoad }
}
