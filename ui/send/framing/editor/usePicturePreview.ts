import { useEffect, useState } from 'react'
import type { Artwork } from '../../../../shared/artwork'
import type { CropPct, Orientation, Size } from '../../../../shared/bridge/pictures'
import { localFileUrl } from '../../../../shared/pictureUrls/localFileUrl'
import { hostBridge } from '../../../bridge'
import { measurePicture } from '../../../parts/measurePicture'
import { smallCopyAddress } from '../../../parts/loadableAddress'
import { isOnlyThumbnailFramed, largePictureSrc, thumbnailSrcAvoidingProxy } from '../../../window/imageUrls'

export interface PicturePreview {
  /** The address of the large picture. Null until it has loaded. */
  src: string | null
  /** The address of a small picture, which loads faster. Null until it has loaded. */
  smallSrc: string | null
  /** The size of the large picture, or of the small one until the large one has loaded. */
  size: Size | null
  /** The part of the picture's file that is shown. Null if the whole file is shown. */
  part: CropPct | null
  /** True if neither picture could be loaded. */
  hasFailed: boolean
}

interface Loaded {
  id: Artwork['id']
  src: string
  size: Size
  part: CropPct | null
}

const copyWidth = 1920
/**
 * The width of a file for a TV's panel. At this width, the part of the file inside the mat isn't made smaller, so its
 * size shows how sharp the picture will look on the TV.
 */
const panelFileWidth = 3840

/**
 * Loads a small and a large picture for the crop dialog. Art from a catalogue is shown whole, without its earlier crop
 * and mat, and a file of the library as it was saved. If that file has a mat, only the picture inside the mat is shown in
 * two cases: if the mat is for the other orientation, because parts of it would be cut off, and if the picture gets
 * a new mat or background (`isFramedAnew`), which replaces the old one. If `image` changes, pictures that are still
 * loading for the old one are ignored.
 */
export function usePicturePreview(
  image: Artwork,
  orientationMode: Orientation,
  isFramedAnew = false,
): PicturePreview {
  const [small, setSmall] = useState<Loaded | null>(null)
  const [large, setLarge] = useState<Loaded | null>(null)
  const [withoutMat, setWithoutMat] = useState<Loaded | null>(null)
  const [hasFailed, setFailed] = useState(false)
  const { id } = image
  const filePath = image.localPath || null
  // This is a string, so that the effect compares it by value.
  const areaKey = filePath && image.pictureArea ? JSON.stringify(image.pictureArea) : null
  // Null for pictures without a mat, so that they aren't loaded again for another orientation.
  const orientation = areaKey && orientationMode
  const smallSrc = areaKey || isOnlyThumbnailFramed(image) ? null : thumbnailSrcAvoidingProxy(image)
  const largeSrc = largePictureSrc(image)

  useEffect(() => {
    let isCurrent = true
    const show = async (src: string | null, set: (loaded: Loaded) => void, part: CropPct | null = null) => {
      const size = src === null ? null : await measurePicture(src)
      if (isCurrent && src !== null && size) set({ id, src, size, part })
      return size !== null
    }
    const showLarge = async () => {
      const file = filePath && (await hostBridge.image.getDimensions(filePath).catch(() => null))
      const showWithoutMat = async () => {
        if (!file || !areaKey) return false
        const part = JSON.parse(areaKey) as CropPct
        return show(smallCopyAddress(filePath, panelFileWidth, part), setWithoutMat, part)
      }
      if (file && areaKey && file.height > file.width !== (orientation === 'portrait')) {
        if (isCurrent) setLarge(null)
        return showWithoutMat()
      }
      // Browsers would show some files wrongly, so the host makes a copy of them.
      const address = file && file.needsCopy ? smallCopyAddress(filePath, copyWidth) : largeSrc
      const hasLoaded = await show(address, setLarge)
      // Loaded in advance, so that the old mat disappears as soon as the user chooses a new one.
      void showWithoutMat()
      return hasLoaded
    }
    const load = async () => {
      setFailed(false)
      const separateSmallSrc = smallSrc === localFileUrl(filePath) ? null : smallSrc
      const haveLoaded = await Promise.all([show(separateSmallSrc, setSmall), showLarge()])
      if (isCurrent) setFailed(!haveLoaded.includes(true))
    }
    void load()
    return () => {
      isCurrent = false
    }
  }, [id, filePath, smallSrc, largeSrc, areaKey, orientation])

  const [whole, inner] = [large, withoutMat].map((loaded) => (loaded?.id === id ? loaded : null))
  const shownLarge = (isFramedAnew ? (inner ?? whole) : (whole ?? inner)) ?? null
  const shownSmall = small?.id === id ? small : null
  return {
    src: shownLarge?.src ?? null,
    smallSrc: shownSmall?.src ?? null,
    size: shownLarge?.size ?? shownSmall?.size ?? null,
    // The old mat is left out even if the user saves the picture before the part inside the mat has loaded.
    part: (isFramedAnew && filePath && image.pictureArea) || (shownLarge?.part ?? null),
    hasFailed,
  }
}
