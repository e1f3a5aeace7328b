import { useEffect, useState } from 'react'
import type { Artwork } from '../../../../shared/artwork'
import type { Size } from '../../../../shared/bridge/pictures'
import { hostBridge } from '../../../bridge'
import { measurePicture } from '../../../parts/measurePicture'
import { localCopyUrl, localFileUrl } from '../../../parts/pictureAddress'
import { routeArticImageUrl } from '../../../window/imageUrls'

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

/** Wide enough for the dialog. */
const copyPx = 1920

/**
 * A picture of the artwork that begins small, and sharpens unless that is enough. Nothing late shows up on the next
 * artwork.
 */
export function usePicturePreview(image: Artwork, isSmallEnough = false): PicturePreview {
  const [small, setSmall] = useState<Loaded | null>(null)
  const [large, setLarge] = useState<Loaded | null>(null)
  const { id, urls, thumbnail, url } = image
  const filePath = (image.isLocal && image.localPath) || null
  const smallSrc = routeArticImageUrl(urls?.thumb || thumbnail || null)
  const largeSrc = routeArticImageUrl(urls?.regular || thumbnail || url || null)

  useEffect(() => {
    let isCurrent = true
    const show = (src: string, set: (loaded: Loaded) => void) =>
      measurePicture(src).then((size) => {
        if (isCurrent && size) set({ id, src, size })
      })
    const load = async () => {
      const hasSmall = smallSrc !== null && smallSrc !== localFileUrl(filePath)
      if (hasSmall) void show(smallSrc, setSmall)
      if (hasSmall && isSmallEnough) return
      const src = (filePath && (await copyToShow(filePath))) || largeSrc
      if (src) void show(src, setLarge)
    }
    void load()
    return () => {
      isCurrent = false
    }
  }, [id, filePath, smallSrc, largeSrc, isSmallEnough])

  const shownLarge = large?.id === id ? large : null
  const shownSmall = small?.id === id ? small : null
  return {
    src: shownLarge?.src ?? null,
    smallSrc: shownSmall?.src ?? null,
    size: shownLarge?.size ?? shownSmall?.size ?? null,
  }
}

/** The host's copy of a file that the browser would show in another way than it is saved. */
const copyToShow = (filePath: string): Promise<string | null> =>
  hostBridge.image.getDimensions(filePath).then(
    ({ needsCopy }) => (needsCopy ? localCopyUrl(filePath, copyPx) : null),
    () => null,
  )
