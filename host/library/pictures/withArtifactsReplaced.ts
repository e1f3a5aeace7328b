import type { LocalArtifact } from '../../../shared/bridge/library'

const idsOf = (artifacts: readonly LocalArtifact[]) => new Set(artifacts.map(({ assetId }) => assetId))

const sourceOf = ({ sourceItemId, assetId, variantKey }: LocalArtifact) =>
  JSON.stringify([sourceItemId ?? assetId, variantKey])

/**
 * Replaces a collection's old files by the new ones that a conversion has made. Files that were added during the
 * conversion stay. If a picture was removed during the conversion, its new file is left out.
 */
export function withArtifactsReplaced(
  current: readonly LocalArtifact[],
  made: readonly LocalArtifact[],
  replaced: readonly LocalArtifact[],
): LocalArtifact[] {
  const liveIds = idsOf(current)
  const replacedIds = idsOf(replaced)
  const removed = new Set(replaced.filter(({ assetId }) => !liveIds.has(assetId)).map(sourceOf))
  return [
    ...made.filter((artifact) => !removed.has(sourceOf(artifact))),
    ...current.filter(({ assetId }) => !replacedIds.has(assetId)),
  ]
}

/** Undoes `withArtifactsReplaced`: removes the new files and puts the old ones back in their places. */
export function withReplacementUndone(
  current: readonly LocalArtifact[],
  before: readonly LocalArtifact[],
  made: readonly LocalArtifact[],
  replaced: readonly LocalArtifact[],
): LocalArtifact[] {
  const madeIds = idsOf(made)
  const replacedIds = idsOf(replaced)
  const wanted = new Map(
    [
      ...before.filter(({ assetId }) => replacedIds.has(assetId)),
      ...current.filter(({ assetId }) => !madeIds.has(assetId)),
    ].map((artifact) => [artifact.assetId, artifact]),
  )
  return [...idsOf([...before, ...current])].flatMap((assetId) => wanted.get(assetId) ?? [])
}
