import { useEffect, useState } from 'react'
import { measurePicture } from '../../parts/measurePicture'
import type { PictureSize } from './matteGeometry'

/**
 * The sizes of this many pictures are cached. The limit saves memory, because a key can be a data URL that contains the
 * whole picture.
 */
const mostCachedSizes = 300
const sizes = new Map<string, PictureSize | Promise<PictureSize>>()

/** Components that show the same picture share one measurement. */
function cachedOrMeasuredSize(src: string): PictureSize | Promise<PictureSize> {
  const known = sizes.get(src)
  if (known) return known
  const reading = measurePicture(src).then((size) => size ?? { width: 0, height: 0 })
  cacheSize(src, reading)
  void reading.then((size) => sizes.has(src) && sizes.set(src, size))
  return reading
}

function cacheSize(src: string, size: Promise<PictureSize>) {
  sizes.set(src, size)
  const [oldest] = sizes.keys()
  if (sizes.size > mostCachedSizes && oldest !== undefined) sizes.delete(oldest)
}

/**
 * The natural size of a picture, or 0 × 0 if the picture can't be loaded. Until the size is known, returns the size of
 * the previous picture, or null.
 */
export function usePictureSizeOrPrevious(src: string | null | undefined): PictureSize | null {
  const [latest, setLatest] = useState<PictureSize | null>(null)

  useEffect(() => {
    if (!src) {
      setLatest(null)
      return
    }
    let isWanted = true
    void Promise.resolve(cachedOrMeasuredSize(src)).then((size) => isWanted && setLatest(size))
    return () => {
      isWanted = false
    }
  }, [src])

  const known = src ? sizes.get(src) : null
  return known === undefined || known instanceof Promise ? latest : known
}
