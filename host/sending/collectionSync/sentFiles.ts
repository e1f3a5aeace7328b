import type { TvKey } from '../../../shared/tvKeys'
import type { Host } from '../../host'
import { isPortraitDimensions } from '../../images/isPortraitDimensions'
import type { SentArtRecord } from '../sentArt/sentArtRecord'
import type { TvUploads } from '../uploadLedger'
import { artworkOf, type SyncItem } from './syncItems'

/**
 * Some library files are on the TV with other bytes: automations resize files that don't fit the panel, and earlier
 * versions also encoded those that do. Replaces the hashes of such files by the hashes that were sent, so that the sync
 * finds their pieces in the upload ledger.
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
      if (item.kind === 'download' || !item.fileHash || uploads[item.fileHash]) return item
      const piece = await sentArt.findPieceOfLibraryFile(tvKey, artworkOf(item))
      const fileHash = piece && hashes.get(piece.contentId)
      return fileHash ? { ...item, fileHash } : item
    }),
  )
}

/**
 * A photo that was imported for a landscape and for an upright TV is in the collection in only one orientation. If the TV
 * has the photo in the other one, replaces the file's hash by the hash of the TV's version, so that the sync doesn't send
 * the photo a second time.
 */
export async function withHashesOfTurnedVersions(
  { library, pictures }: Pick<Host, 'library' | 'pictures'>,
  items: readonly SyncItem[],
  uploads: TvUploads,
): Promise<readonly SyncItem[]> {
  const photoHashOf = (item: SyncItem) =>
    item.kind === 'file' && !uploads[item.fileHash ?? ''] ? item.artifact.photoHash : null
  if (!items.some(photoHashOf)) return items
  const onTv = (await library.getDownloads()).filter(({ fileHash }) => uploads[fileHash])
  const isUpright = (path: string) => pictures.getImageDimensions(path).then(isPortraitDimensions, () => null)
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
