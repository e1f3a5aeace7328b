import type { TvKey } from '../../../shared/tvKeys'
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
      if (item.sourceKind === 'remote' || !item.fileHash || uploads[item.fileHash]) return item
      const piece = await sentArt.findPieceOfLibraryFile(tvKey, artworkOf(item))
      const fileHash = piece && hashes.get(piece.contentId)
      return fileHash ? { ...item, fileHash } : item
    }),
  )
}
