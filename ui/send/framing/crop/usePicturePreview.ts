import { useEffect, useState } from 'react'
import type { Artwork } from '../../../../shared/artwork'
import type { Size } from '../../../../shared/bridge/pictures'
import { measurePicture } from '../../../parts/measurePicture'
import { routeArticImageUrl } from '../../../window/imageUrls'
import { canBrowserDraw, thumbnailUrl } from '../../importing/photoFiles'

export interface PicturePreview {
  /** The large picture, once it has arrived. */
  src: string | null
  /** What can be shown at once. */
  smallSrc: string | null
  /** In pixels of whichever has been measured: only its shape counts. */
  size: Size | null
}

interface Loaded {
  id: Artwork['id']
  src: string
  size: Size
}

const largestThumbnailPx = 1024

/**
 * A picture of the artwork that begins small, and sharpens unless that is enough. Nothing late shows up on the next
 * artwork.
 */
export function usePicturePreview(image: Artwork, isSmallEnough = false): PicturePreview {
  const [small, setSmall] = useState<Loaded | null>(null)
  const [large, setLarge] = useState<Loaded | null>(null)
  const { id, urls, thumbnail, url } = image
  const filePath = (image.isLocal && image.localPath) || null
  const smallSrc = drawable(routeArticImageUrl(urls?.thumb || thumbnail || null))
  const largeSrc =
    isSmallEnough && smallSrc ? null : routeArticImageUrl(urls?.regular || thumbnail || url || null)

  useEffect(() => {
    let isCurrent = true
    const show = (src: string, set: (loaded: Loaded) => void) =>
      measurePicture(src).then((size) => {
        if (isCurrent && size) set({ id, src, size })
      })
    if (smallSrc) void show(smallSrc, setSmall)
    if (largeSrc && filePath && !canBrowserDraw(filePath)) {
      thumbnailUrl(filePath, largestThumbnailPx).then(
        (src) => show(src, setLarge),
        (error: unknown) => console.warn('No preview of this photo:', error),
      )
    } else if (largeSrc) void show(largeSrc, setLarge)
    return () => {
      isCurrent = false
    }
  }, [id, filePath, smallSrc, largeSrc])

  const shownLarge = large?.id === id ? large : null
  const shownSmall = small?.id === id ? small : null
  return {
    src: shownLarge?.src ?? null,
    smallSrc: shownSmall?.src ?? null,
    size: shownLarge?.size ?? shownSmall?.size ?? null,
  }
}

/** Local files keep their path in their address. */
const drawable = (address: string | null) => (address && canBrowserDraw(address) ? address : null)
