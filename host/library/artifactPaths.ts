import { join, relative } from 'node:path'
import type { LocalArtifact } from '../../shared/bridge/library'
import { isPathInside } from '../storage/isPathInside'

/** The address under which the window's records keep a file of this computer. */
export const getLocalFileUrl = (path: string | null | undefined): string | null =>
  path ? `local-file://${encodeURIComponent(path)}` : null

/** Also of a path that was written on another system. */
const fileNameOf = (path: string): string =>
  path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)

const withPaths = (artifact: LocalArtifact, localPath: string, thumbnailPath: string): LocalArtifact => ({
  ...artifact,
  localPath,
  thumbnailPath,
  localUrl: getLocalFileUrl(localPath) ?? '',
})

/** For files that went from one folder to another. An entry that names none of them is the same object. */
export function rewriteArtifactPaths(
  artifacts: readonly LocalArtifact[],
  from: string,
  to: string,
): LocalArtifact[] {
  const rewrite = (path: string) => (isPathInside(from, path) ? join(to, relative(from, path)) : path)
  return artifacts.map((artifact) => {
    const localPath = rewrite(artifact.localPath)
    const thumbnailPath = rewrite(artifact.thumbnailPath)
    if (localPath !== artifact.localPath) return withPaths(artifact, localPath, thumbnailPath)
    return thumbnailPath === artifact.thumbnailPath ? artifact : { ...artifact, thumbnailPath }
  })
}

export interface OwnFiles {
  collectionDir: string
  artifactsDir: string
  /** The names in `artifactsDir`. */
  names: ReadonlySet<string>
  /** Where this computer itself has put each file. */
  recordedPaths: ReadonlyMap<string, string>
}

/** Whether an entry names files of the collection's folder alone. */
export const isOwnFile = ({ localPath, thumbnailPath, localUrl }: LocalArtifact, collectionDir: string) =>
  isPathInside(collectionDir, localPath) &&
  (thumbnailPath === localPath || isPathInside(collectionDir, thumbnailPath)) &&
  localUrl === getLocalFileUrl(localPath)

/**
 * The file that a collection's entry stands for. A copied library still names the files of the first one, and a
 * foreign one may name any file of this computer. So a path that leads out of the collection's folder means the
 * file of that name inside; only where this computer itself has put a file, it may lie elsewhere.
 */
export function toOwnFile(artifact: LocalArtifact, own: OwnFiles): LocalArtifact {
  const { assetId, localPath, thumbnailPath } = artifact
  const name = fileNameOf(localPath)
  const stays =
    isPathInside(own.collectionDir, localPath) ||
    (!own.names.has(name) && own.recordedPaths.get(assetId) === localPath)
  const path = stays ? localPath : join(own.artifactsDir, name)
  return withPaths(artifact, path, isPathInside(own.collectionDir, thumbnailPath) ? thumbnailPath : path)
}
