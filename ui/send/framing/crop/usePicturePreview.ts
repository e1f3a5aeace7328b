import { useEffect, useState } from 'react'
import type { Artwork } from '../../../../shared/artwork'
import type { Size } from '../../../../shared/bridge/pictures'
import { localFileUrl } from '../../../../shared/localFileUrl'
import { hostBridge } from '../../../bridge'
import { measurePicture } from '../../../parts/measurePicture'
import { smallCopyAddress } from '../../../parts/pictureAddress'
import { directThumbnailUrlOf, largePictureUrlOf } from '../../../window/imageUrls'

export interface PicturePreview {
  /** The address of the large picture. Null until it has loaded. */
  src: string | null
  /** The address of a small picture, which loads faster. */
  smallSrc: string | null
  /** The size of the small or the large picture. Only the aspect ratio matters. */
  size: Size | null
}

interface Loaded {
  id: Artwork['id']
  src: string
  size: Size
}

/** The width of the host's copy, large enough for the dialog. */
const copyPx = 1920

/**
 * Loads a small picture of the artwork, and a large one. With `isSmallEnough`, the large one is only loaded if there is
 * no small one. Pictures of an earlier artwork are ignored if they load late.
 */
export function usePicturePreview(image: Artwork, isSmallEnough = false): PicturePreview {
  const [small, setSmall] = useState<Loaded | null>(null)
  const [large, setLarge] = useState<Loaded | null>(null)
  const { id } = image
  const filePath = (image.isLocal && image.localPath) || null
  const smallSrc = directThumbnailUrlOf(image)
  const largeSrc = largePictureUrlOf(image)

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

/**
 * The address of a copy from the host, for files that browsers show wrongly. Null for all other files, and if the file
 * can't be read.
 */
const copyToShow = (filePath: string): Promise<string | null> =>
  hostBridge.image.getDimensions(filePath).then(
    ({ needsCopy }) => (needsCopy ? smallCopyAddress(filePath, copyPx) : null),
    () => null,
  )
