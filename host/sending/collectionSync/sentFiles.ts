import type { LocalArtifact } from '../../../shared/bridge/library'
import type { OrientationMode } from '../../../shared/frameMatting'
import type { TvKey } from '../../../shared/tvKeys'
import type { Host } from '../../host'
import { isPortraitDimensions } from '../../images/isPortraitDimensions'
import type { SentArtRecord } from '../sentArt/sentArtRecord'
import type { TvUploads } from '../uploadLedger'
import { artworkOf, type SyncItem } from './syncItems'

/**
 * Some library files were changed before they were sent: automations resize files that don't fit the panel, such as
 * landscape photos for an upright TV, and earlier versions of Orvella encoded all files again. Replaces the hashes of
 * such files by those of the sent files, so that the sync finds their pieces in the upload ledger.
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
 * them. If this one has the wrong orientation for the TV, the sync uses the other version, because the user has framed
 * it for such a TV. If the TV has the other version already, the sync recognises it by its hash.
 */
export async function withVersionsForOrientation(
  { library, pictures }: Pick<Host, 'library' | 'pictures'>,
  items: readonly SyncItem[],
  uploads: TvUploads,
  orientation: OrientationMode,
): Promise<readonly SyncItem[]> {
  const downloads = await library.getArtifactsOfDownloadsCollection()
  const isOnTv = ({ fileHash }: LocalArtifact) => Boolean(uploads[fileHash])
  /** Whether a file has the TV's orientation. Null if the file can't be read. */
  const fitsTv = ({ localPath }: LocalArtifact) =>
    pictures.getUprightDimensions(localPath).then(
      (size) => isPortraitDimensions(size) === (orientation === 'portrait'),
      () => null,
    )
  return Promise.all(
    items.map(async (item) => {
      if (item.kind === 'download' || !item.artifact.photoHash) return item
      const { photoHash, fileHash } = item.artifact
      const versions = downloads.filter((file) => file.photoHash === photoHash && file.fileHash !== fileHash)
      if (versions.length === 0 || (await fitsTv(item.artifact)) !== false) return item
      // The newest version comes first, unless the TV has an older one already.
      versions.reverse().sort((one, other) => Number(isOnTv(other)) - Number(isOnTv(one)))
      for (const version of versions) {
        if (!(await fitsTv(version))) continue
        const hash = uploads[item.fileHash ?? ''] ? item.fileHash : version.fileHash
        return { ...item, fileHash: hash, needsNewFile: false, versionPath: version.localPath }
      }
      return item
    }),
  )
}
