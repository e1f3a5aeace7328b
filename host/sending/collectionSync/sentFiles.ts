import type { TvKey } from '../../../shared/tvKeys'
import type { Host } from '../../host'
import { isPortraitDimensions } from '../../images/isPortraitDimensions'
import type { SentArtRecord } from '../sentArt/sentArtRecord'
import type { TvUploads } from '../uploadLedger'
import { artworkOf, type SyncItem } from './syncItems'

/**
 * Some library files were changed before they were sent: automations resize files that don't fit the panel, such as
 * landscape photos for an upright TV, and earlier versions of Orvella also encoded the others again. Replaces the
 * hashes of such files by those of the sent files, so that the sync finds their pieces in the upload ledger.
 */
export async function withHashesOfSentFiles(
  sentArt: Pick<SentArtRecord, 'findPieceOfLibraryFile'>,
  tvKey: TvKey,
  items: readonly SyncItem[],
  uploads: TvUploads,
): Promise<SyncItem[]> {
  const hashes = new Map(Object.entries(uploads).map(([hash, { contentId }]) => [contentId, hash]))
  return Promise.all(
    items.map(async (item) => {
      if (item.kind === 'download' || uploads[item.fileHash ?? '']) return item
      const piece = await sentArt.findPieceOfLibraryFile(tvKey, artworkOf(item))
      const fileHash = piece && hashes.get(piece.contentId)
      return fileHash ? { ...item, fileHash } : item
    }),
  )
}

/**
 * A photo can be imported in two versions, for landscape and for upright TVs, but its collection contains only one of
 * them. If the TV has the other version, uses that version's hash, so that the sync doesn't send the photo a second
 * time.
 */
export async function withHashesOfOtherOrientationOnTv(
  { library, pictures }: Pick<Host, 'library' | 'pictures'>,
  items: readonly SyncItem[],
  uploads: TvUploads,
): Promise<readonly SyncItem[]> {
  const photoHashOf = (item: SyncItem) =>
    item.kind === 'file' && !uploads[item.fileHash ?? ''] ? item.artifact.photoHash : null
  if (!items.some(photoHashOf)) return items
  const onTv = (await library.getArtifactsOfDownloadsCollection()).filter(({ fileHash }) => uploads[fileHash])
  const isUpright = (path: string) =>
    pictures.getUprightDimensions(path).then(isPortraitDimensions, () => null)
  return Promise.all(
    items.map(async (item) => {
      const photoHash = photoHashOf(item)
      const version = photoHash && onTv.find((file) => file.photoHash === photoHash)
      if (!version || item.kind === 'download') return item
      const [own, other] = await Promise.all(
        [item.artifact, version].map((file) => isUpright(file.localPath)),
      )
      return own !== null && other === !own ? { ...item, fileHash: version.fileHash } : item
    }),
  )
}
