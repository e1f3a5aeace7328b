import type { Artwork } from '../../../../shared/artwork'
import { catalogueOf, largePreviewUrlOf } from '../../../../shared/artwork/artworkReaders'
import type { Size } from '../../../../shared/bridge/pictures'
import { hostBridge } from '../../../bridge'
import { measurePicture } from '../../../parts/measurePicture'
import { smallCopyAddress } from '../../../parts/loadableAddress'
import { thumbnailSrc, toDisplayImageUrl } from '../../../window/imageUrls'
import { FULL_CROP } from '../../framing/cropShapes'
import { fileNameOf } from '../../importing/stagedFiles'

const slotCopyWidth = 1920
/** The window's grids of small pictures use copies of the same width, so the browser has often loaded them already. */
const trayCopyWidth = 480

/**
 * The address of a smaller copy of a photo file. The host makes the copy, because the file can be very large, or in a
 * format that browsers can't show. If the file contains a mat, the copy only shows the part inside the mat. Null for a
 * picture without a local file.
 */
const smallCopyOrNull = ({ localPath, pictureArea }: Artwork, width: number): string | null =>
  localPath ? smallCopyAddress(localPath, width, pictureArea) : null

/** The address of a photo for a slot: a copy of its local file, or else its large web picture. */
export const collageCellImageUrl = (image: Artwork | null | undefined): string | null =>
  image ? (smallCopyOrNull(image, slotCopyWidth) ?? toDisplayImageUrl(largePreviewUrlOf(image), image)) : null

/** The address of the small picture that the tray shows, and that follows the pointer during a drag. */
export const collageThumbUrl = (image: Artwork | null | undefined): string | null =>
  image ? (smallCopyOrNull(image, trayCopyWidth) ?? thumbnailSrc(image)) : null

/** Makes an artwork record for a photo file, so that the file can be added to the tray. */
export const trayPhotoFromFile = (localPath: string, title = fileNameOf(localPath)): Artwork => ({
  id: `file:${localPath}`,
  original: null,
  source: 'local',
  localPath,
  title,
})

/**
 * Returns a key that identifies a picture in the tray and in the slots. Works of two museums can have the same id, so
 * the museum is part of the key. `fallback` is the key of a picture without any id.
 */
export function collageImageKey(image: Artwork, fallback: string | number): string {
  if (image.assetId) return String(image.assetId)
  const id = String(image.original?.id || image.id || image.localPath || fallback)
  const catalogue = catalogueOf(image)
  return catalogue ? `${catalogue}:${id}` : id
}

/**
 * Returns a picture's size in pixels. If it is a local file with a mat, the mat doesn't count. Null if the picture can't
 * be loaded.
 */
export async function measureImageSize(image: Artwork): Promise<Size | null> {
  if (image.localPath) {
    const file = await hostBridge.image.getDimensions(image.localPath).catch(() => null)
    const { widthPct, heightPct } = image.pictureArea ?? FULL_CROP
    return file && { width: file.width * widthPct, height: file.height * heightPct }
  }
  const url = collageCellImageUrl(image)
  return url ? measurePicture(url) : null
}
