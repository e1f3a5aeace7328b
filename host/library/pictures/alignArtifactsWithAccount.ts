import type { ServerSync } from '../../../shared/artwork'
import type { LocalArtifact, ReconcileRequest } from '../../../shared/bridge/library'

/**
 * A picture in the account's list of a collection (a row), with the id of the picture's file on this computer if the
 * window knows it.
 */
type SyncedRow = Partial<NonNullable<ReconcileRequest['syncedArtifacts']>[number]>

/**
 * Removes the files in `removedAssetIds`, sorts the others by `orderedAssetIds`, and links each file to its row in the
 * account. Returns the same object for each file that hasn't changed.
 */
export function alignArtifactsWithAccount(
  artifacts: readonly LocalArtifact[],
  {
    syncedArtifacts = [],
    removedAssetIds = [],
    orderedAssetIds = [],
  }: Omit<ReconcileRequest, 'collectionId'>,
  now: string,
): { kept: LocalArtifact[]; hasChanged: boolean } {
  const removedIds = new Set(removedAssetIds.map(String))
  const places = new Map(orderedAssetIds.map((assetId, place) => [String(assetId), place]))
  const placeOf = ({ assetId }: LocalArtifact) => places.get(String(assetId)) ?? orderedAssetIds.length
  const rowOf = rowFinder(syncedArtifacts)

  const kept = artifacts
    .filter(({ assetId }) => !removedIds.has(String(assetId)))
    .sort((one, other) => placeOf(one) - placeOf(other))
    .map((artifact, order) => {
      const row = rowOf(artifact)
      const serverSync = row ? linkTo(row, artifact.serverSync, now) : artifact.serverSync
      const isSame = order === artifact.order && isEqual(serverSync, artifact.serverSync)
      return isSame ? artifact : { ...artifact, serverSync, order }
    })
  return {
    kept,
    hasChanged: kept.length < artifacts.length || kept.some((artifact, i) => artifact !== artifacts[i]),
  }
}

/** Finds the row for a file: the row with the file's asset id, otherwise the first row with the same content. */
function rowFinder(rows: readonly SyncedRow[]): (artifact: LocalArtifact) => SyncedRow | undefined {
  const byAsset = new Map(rows.filter((row) => row.assetId).map((row) => [String(row.assetId), row]))
  const firstPlaces = new Map<string, number>()
  rows.forEach(({ imageId, imageSource, variantKey }, place) => {
    const content = imageSource === 'desktop-upload' ? fileKey(imageId) : renderKey(variantKey, imageId)
    if (content && !firstPlaces.has(content)) firstPlaces.set(content, place)
  })
  return ({ assetId, fileHash, variantKey, sourceImageId, sourceItemId }) => {
    const contents = [fileKey(fileHash), renderKey(variantKey, sourceImageId ?? sourceItemId)]
    const found = contents.flatMap((content) => firstPlaces.get(content ?? '') ?? [])
    return byAsset.get(String(assetId)) ?? rows[Math.min(...found)]
  }
}

type Text = string | null | undefined

const fileKey = (hash: Text) => (hash ? `file ${hash}` : null)
const renderKey = (variantKey: Text, imageId: Text) =>
  variantKey ? `render ${variantKey} ${imageId ?? ''}` : null

/**
 * Returns the link between a file and its row of the account. `syncedAt` says when the account had the row. If a list
 * that was read later lacks the row, the picture counts as deleted on another device. An unchanged link keeps its
 * `syncedAt`, unless the window has sent a new one.
 */
function linkTo(row: SyncedRow, known: ServerSync | null | undefined, now: string): ServerSync {
  const link = {
    state: 'synced' as const,
    rowId: row.rowId || null,
    imageId: row.imageId || null,
    imageSource: row.imageSource || null,
    variantKey: row.variantKey || '',
  }
  const isKnown = known && isEqual({ ...link, syncedAt: known.syncedAt }, known)
  return { ...link, syncedAt: row.syncedAt || (isKnown ? known.syncedAt : now) }
}

const isEqual = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
