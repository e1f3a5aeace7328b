import { join, relative } from 'node:path'
import type { LocalArtifact } from '../../../shared/bridge/library'
import { localFileUrl } from '../../../shared/pictureUrls/localFileUrl'
import { isPathInside } from '../../storage/isPathInside'

/** Returns the file name of a Windows or Unix path, because another system may have written the path. */
export const fileNameOf = (path: string): string =>
  path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)

const withPaths = (artifact: LocalArtifact, localPath: string, thumbnailPath: string): LocalArtifact => ({
  ...artifact,
  localPath,
  thumbnailPath,
  localUrl: localFileUrl(localPath) ?? '',
})

/**
 * Updates the paths in a collection's entries after its files were moved from one folder to another. Entries without a
 * path in the old folder are returned unchanged.
 */
export function rewriteArtifactPaths(
  artifacts: readonly LocalArtifact[],
  fromFolder: string,
  toFolder: string,
): LocalArtifact[] {
  const rewrite = (path: string) =>
    isPathInside(fromFolder, path) ? join(toFolder, relative(fromFolder, path)) : path
  return artifacts.map((artifact) => {
    const localPath = rewrite(artifact.localPath)
    const thumbnailPath = rewrite(artifact.thumbnailPath)
    if (localPath !== artifact.localPath) return withPaths(artifact, localPath, thumbnailPath)
    return thumbnailPath === artifact.thumbnailPath ? artifact : { ...artifact, thumbnailPath }
  })
}

export interface CollectionFiles {
  collectionDir: string
  artifactsDir: string
  /** The names of the files in `artifactsDir`. */
  names: ReadonlySet<string>
  /**
   * The files' paths in this computer's own record of the collection, by asset id. The library's manifest may contain
   * other paths.
   */
  recordedPaths: ReadonlyMap<string, string>
}

/** Whether all paths of an entry lead into the collection's folder. */
export const isInCollectionFolder = (
  { localPath, thumbnailPath, localUrl }: LocalArtifact,
  collectionDir: string,
) =>
  isPathInside(collectionDir, localPath) &&
  (thumbnailPath === localPath || isPathInside(collectionDir, thumbnailPath)) &&
  localUrl === localFileUrl(localPath)

/**
 * Returns the entry with paths inside the collection's folder. Other paths are replaced, because a copied library still
 * has the paths of the original library, and a library from an untrusted source could name any file of this computer. A
 * path outside the folder stays only if this computer itself has stored it, and the folder has no file with the same
 * name.
 */
export function withPathsInCollectionFolder(artifact: LocalArtifact, folder: CollectionFiles): LocalArtifact {
  const { assetId, localPath, thumbnailPath } = artifact
  const name = fileNameOf(localPath)
  const stays =
    isPathInside(folder.collectionDir, localPath) ||
    (!folder.names.has(name) && folder.recordedPaths.get(assetId) === localPath)
  const path = stays ? localPath : join(folder.artifactsDir, name)
  return withPaths(artifact, path, isPathInside(folder.collectionDir, thumbnailPath) ? thumbnailPath : path)
}
