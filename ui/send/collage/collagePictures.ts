import type { Artwork } from '../../../shared/artwork'
import type { Size } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import { measurePicture } from '../../parts/measurePicture'
import { localFileUrl, pictureAddress } from '../../parts/pictureAddress'
import { toDisplayImageUrl } from '../../window/imageUrls'
import { fileNameOf } from '../importing/stagedFiles'

/** Wide enough for a slot that fills the screen. */
const slotCopyPx = 1920
/** One that the grids ask for too, so that the browser mostly has it. */
const trayCopyPx = 480

/** Photos can be far larger than a screen, or of a kind that no browser draws: the host makes a copy to look at. */
const copyOf = ({ localPath }: Artwork, width: number): string | null => {
  const file = localFileUrl(localPath)
  return file && `${pictureAddress(file)}?width=${width}`
}

/** The picture of a slot. */
export const collageCellImageUrl = (image: Artwork | null | undefined): string | null =>
  image
    ? (copyOf(image, slotCopyPx) ??
      toDisplayImageUrl(
        image.urls?.regular ||
          image.regular_url ||
          image.urls?.full ||
          image.full_url ||
          image.localUrl ||
          image.url ||
          image.thumbnail ||
          image.thumb_url ||
          image.urls?.thumb,
      ))
    : null

/** The small picture of the tray, and the one that is dragged. */
export const collageThumbUrl = (image: Artwork | null | undefined): string | null =>
  image
    ? (copyOf(image, trayCopyPx) ??
      toDisplayImageUrl(
        image.thumb_url || image.urls?.thumb || image.urls?.regular || image.thumbnail || image.localUrl,
      ))
    : null

/** A photo from the disk, as the tray takes it. */
export const photoOfFile = (localPath: string, title = fileNameOf(localPath)): Artwork => ({
  id: `file:${localPath}`,
  source: 'local',
  isLocal: true,
  localPath,
  localUrl: localFileUrl(localPath),
  title,
})

/** Tells pictures apart in the tray and the slots. */
export const collageImageKey = (image: Artwork, otherwise: string | number): string =>
  String(image.assetId || image.image_id || image.id || image.localPath || otherwise)

/** A picture's own size; null for one that can't be loaded. */
export async function measureImageSize(image: Artwork): Promise<Size | null> {
  if (image.localPath) return hostBridge.image.getDimensions(image.localPath).catch(() => null)
  const url = collageCellImageUrl(image)
  return url ? measurePicture(url) : null
}
