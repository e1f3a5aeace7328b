import { createHash } from 'node:crypto'
import type { Artwork } from '../../../shared/artwork'
import { largestNonThumbnailUrlOf } from '../../../shared/artwork/artworkReaders'
import type { CollectionSyncRequest, LocalArtifact, SyncStatusItem } from '../../../shared/bridge/library'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import { AccountRowMatcher } from '../../../shared/artwork/accountRowMatcher'
import { normalizeUrl } from '../../../shared/artwork/artworkKeys'
import type { Host } from '../../host'

export const MISSING_PHOTO_MESSAGE =
  "This photo's file is missing from your library. Remove it from the collection or add it again."

interface SyncItemBase {
  syncItemId: string
  itemId: string
}

/** A picture of the collection that is recorded in the library. Its file may be missing. */
export interface FileSyncItem extends SyncItemBase {
  kind: 'file'
  assetId: string
  artifact: LocalArtifact
  /** The hash of the file that the TV gets. Null if it isn't known, for example because the file isn't made yet. */
  fileHash: string | null
  missingFile: boolean
  /**
   * Other ids under which earlier syncs may have recorded this picture, because it had no library file at that time.
   */
  supersedesSyncItemIds: string[]
  accountRow: Artwork | null
  /** True if the TV's panel can't show the file as it is, so that a new file must be made. Otherwise missing. */
  needsNewFile?: boolean
  /** The path of another version of the photo, which is sent instead because it fits the TV's orientation. */
  versionPath?: string
}

/** A picture of the collection that has no library file. It is downloaded during the sync. */
export interface DownloadSyncItem extends SyncItemBase {
  kind: 'download'
  sourceItemId: string | null
  sourceImage: Artwork
}

export type SyncItem = FileSyncItem | DownloadSyncItem

/** The artwork to store in the record of sent art. */
export const artworkOf = (item: SyncItem): Artwork =>
  item.kind === 'file' ? artworkFromRecord(item.artifact) : item.sourceImage

const FILE_ID_PREFIX = 'asset:'

/** Whether a `syncItemId` belongs to a `FileSyncItem`. */
export const isIdOfLibraryFile = (syncItemId: string): boolean => syncItemId.startsWith(FILE_ID_PREFIX)

const sha256Of = (value: string) => createHash('sha256').update(value).digest('hex')

const rowUrlOf = (row: Artwork): string | null => normalizeUrl(largestNonThumbnailUrlOf(row))

function buildDownloadSyncItemId(row: Artwork, index: number): string {
  const source = row.source || 'remote'
  const sourceItemId = row.original?.id ?? null
  const variantKey = row.variantKey
  if (sourceItemId) return ['remote', source, sourceItemId, variantKey].filter(Boolean).join(':')
  const url = rowUrlOf(row)
  return url ? `remote-url:${sha256Of(url)}` : `remote-missing:${source}:${index}`
}

interface CollectionContents {
  artifacts?: readonly LocalArtifact[]
  /** The entries of `artifacts` whose files no longer exist. */
  missing?: readonly LocalArtifact[]
  remoteImages?: readonly Artwork[]
}

/** Returns the pictures that a sync of a collection sends: those in the collection's grid, without duplicates. */
export function listSyncItems({
  artifacts = [],
  missing = [],
  remoteImages,
}: CollectionContents): SyncItem[] {
  const rows = Array.isArray(remoteImages) ? (remoteImages as readonly Artwork[]) : []
  const gone = new Set(missing.map(({ assetId }) => String(assetId)))
  const accountRows = new AccountRowMatcher(rows)
  const places = new Map(rows.map((row, place) => [row, place]))
  const claimed = new Set<Artwork>()

  const files = artifacts.flatMap((artifact): FileSyncItem[] => {
    const own = accountRows.findAll(artworkFromRecord(artifact)).filter((row) => !claimed.has(row))
    const missingFile = gone.has(String(artifact.assetId))
    // If a file is missing, but the account has the picture, the picture is listed below as a download. Own photos that
    // are only on this computer are listed here although their file is missing, so that the sync reports them.
    if (missingFile && (artifact.sourceKind === 'remote' || own.length > 0)) return []
    for (const row of own) claimed.add(row)
    return [
      {
        kind: 'file',
        syncItemId: `${FILE_ID_PREFIX}${artifact.assetId}`,
        itemId: artifact.assetId,
        assetId: artifact.assetId,
        artifact,
        fileHash: artifact.fileHash || null,
        missingFile,
        supersedesSyncItemIds: own.map((row) => buildDownloadSyncItemId(row, places.get(row)!)),
        accountRow: own[0] ?? null,
      },
    ]
  })

  const seen = new Set<string>()
  const downloads = rows
    .filter((row) => !claimed.has(row))
    .map((row, index): DownloadSyncItem => {
      const syncItemId = buildDownloadSyncItemId(row, index)
      const sourceItemId = row.original?.id ?? null
      return { kind: 'download', syncItemId, itemId: syncItemId, sourceItemId, sourceImage: row }
    })
    .filter(({ syncItemId }) => !seen.has(syncItemId) && seen.add(syncItemId))
  return [...files, ...downloads]
}

/**
 * Returns the pictures that a sync of this collection sends. Throws while the collection's library files are still
 * being made.
 */
export async function loadSyncItems(
  { library }: Pick<Host, 'library'>,
  { collectionId = '', remoteImages }: Pick<CollectionSyncRequest, 'collectionId' | 'remoteImages'>,
): Promise<SyncItem[]> {
  const { conversionStatus } = await library.getCollectionState(collectionId)
  if (conversionStatus === 'converting') {
    throw new Error('Wait for collection conversion to finish before syncing')
  }
  const { artifacts, missing } = await library.listArtifactsAndMissingFiles(collectionId)
  return listSyncItems({ artifacts, missing, remoteImages })
}

type Outcome = Pick<SyncStatusItem, 'status'> & Partial<SyncStatusItem>

export const createSyncStatusItem = (item: SyncItem, outcome: Outcome): SyncStatusItem => ({
  syncItemId: item.syncItemId,
  itemId: item.itemId,
  assetId: item.kind === 'file' ? item.assetId : null,
  sourceKind: item.kind === 'file' ? 'local' : 'remote',
  sourceItemId: item.kind === 'download' ? item.sourceItemId : null,
  contentId: null,
  categoryId: null,
  uploadedAt: null,
  error: null,
  ownedUpload: false,
  ...outcome,
  imageHash: outcome.imageHash || (item.kind === 'file' && item.fileHash) || null,
})
