import { useEffect, useState } from 'react'
import type { Artwork } from '../../../../shared/artwork'
import type { Size } from '../../../../shared/bridge/pictures'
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
  /** True if neither picture could be loaded. */
  hasFailed: boolean
}

interface Loaded {
  id: Artwork['id']
  src: string
  size: Size
}

const copyWidth = 1920

/**
 * Loads a small and a large picture for the crop dialog. Art from a catalogue is shown whole, without its earlier crop
 * and mat, and a file of the library as it was saved. If `image` changes, pictures that are still loading for the old
 * one are ignored.
 */
export function usePicturePreview(image: Artwork): PicturePreview {
  const [small, setSmall] = useState<Loaded | null>(null)
  const [large, setLarge] = useState<Loaded | null>(null)
  const [hasFailed, setFailed] = useState(false)
  const { id } = image
  const filePath = image.localPath || null
  const smallSrc = isOnlyThumbnailFramed(image) ? null : thumbnailSrcAvoidingProxy(image)
  const largeSrc = largePictureSrc(image)

  useEffect(() => {
    let isCurrent = true
    const show = async (src: string | null, set: (loaded: Loaded) => void) => {
      const size = src === null ? null : await measurePicture(src)
      if (isCurrent && src !== null && size) set({ id, src, size })
      return size !== null
    }
    const showLarge = async () => show((filePath && (await copyToShow(filePath))) || largeSrc, setLarge)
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
  }, [id, filePath, smallSrc, largeSrc])

  const shownLarge = large?.id === id ? large : null
  const shownSmall = small?.id === id ? small : null
  return {
    src: shownLarge?.src ?? null,
    smallSrc: shownSmall?.src ?? null,
    size: shownLarge?.size ?? shownSmall?.size ?? null,
    hasFailed,
  }
}

/**
 * The address of a copy that the host makes of a picture file, if browsers would show the file itself wrongly. Null for
 * all other files, and if the file can't be read.
 */
const copyToShow = (filePath: string): Promise<string | null> =>
  hostBridge.image.getDimensions(filePath).then(
    ({ needsCopy }) => (needsCopy ? smallCopyAddress(filePath, copyWidth) : null),
    () => null,
  )
