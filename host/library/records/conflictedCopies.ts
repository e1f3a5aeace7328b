import { readdir, rename } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { readTextWithRetries } from '../../../platform/busyFiles'
import type { LocalArtifact } from '../../../shared/bridge/library'
import { messageOf } from '../../../shared/messageOf'
import { replaceFile } from '../../storage/replaceFile'
import { withPathsInCollectionFolder } from './artifactPaths'
import { fromManifestOrThrow, joinLatestRemovedIds, withoutRemoved } from './collectionRecords'
import type { CollectionStates, CollectionsContext } from './collectionStates'

/**
 * If two computers change a file at the same time, cloud folders keep one version and rename the other, for example to
 * "manifest (Anna's conflicted copy).json" or "manifest-LAPTOP.json".
 */
const CONFLICTED_COPY = /^manifest.+\.json$/

type Context = Pick<CollectionsContext, 'folder' | 'record' | 'manifests' | 'now'> & {
  collections: CollectionStates
}

/**
 * Adds pictures to a collection that are only listed in a conflicted copy of its manifest. Otherwise, the collection
 * would lose the pictures that one of the computers has saved.
 */
export async function addPicturesOfConflictedCopies(context: Context, collectionId: string): Promise<void> {
  const { folder, record } = context
  const collectionDir = folder.getCollectionDir(collectionId)
  const names = await folder.withAccess(() => readdir(collectionDir)).catch(() => [])
  for (const name of names.filter((name) => CONFLICTED_COPY.test(name))) {
    const path = join(collectionDir, name)
    await record
      .runExclusive(() => folder.withAccess(() => addPicturesOf(path, context, collectionId)))
      .catch((error: unknown) => console.warn(`[Library] Could not merge ${path}:`, messageOf(error)))
  }
}

async function addPicturesOf(
  path: string,
  { folder, record, manifests, collections, now }: Context,
  id: string,
): Promise<void> {
  // If there is neither a manifest nor a stored name, the cloud folder hasn't downloaded the manifest yet. A new
  // manifest would replace it, and the collection would lose its name.
  const manifest = await manifests.readManifest(id)
  if (!manifest && !record.readCollection(id)?.name) return
  const copy = fromManifestOrThrow(JSON.parse(await readTextWithRetries(path)), id)
  const artifactsDir = folder.getArtifactsDir(id)
  const names = new Set(await readdir(artifactsDir))
  const own = { collectionDir: folder.getCollectionDir(id), artifactsDir, names, recordedPaths: new Map() }
  let missing: LocalArtifact[] = []
  await collections.setCollectionStateInsideLock(id, (current) => {
    const removedAssetIds = joinLatestRemovedIds(current, copy)
    const localArtifacts = withoutRemoved(current.localArtifacts, removedAssetIds)
    const listed = new Set(localArtifacts.map(({ assetId }) => assetId))
    // Users may have added the same photo on both computers, and then want to see it only once.
    const hashes = new Set(
      localArtifacts.flatMap(({ localPath, fileHash }) => (names.has(basename(localPath)) ? fileHash : [])),
    )
    const unlisted = withoutRemoved(copy.localArtifacts, removedAssetIds).filter(
      ({ assetId }) => !listed.has(assetId),
    )
    const isDouble = ({ fileHash }: LocalArtifact) => Boolean(fileHash && hashes.has(fileHash))
    const doubles = unlisted.filter(isDouble).map(({ assetId }) => assetId)
    const others = unlisted
      .filter((artifact) => !isDouble(artifact))
      .map((artifact) => withPathsInCollectionFolder(artifact, own))
    // A picture without a file was removed by the other computer, or the cloud folder hasn't downloaded it yet. This
    // can take days, so the copy is kept as long as a file is missing.
    const found = others.filter(({ localPath }) => names.has(basename(localPath)))
    missing = others.filter((artifact) => !found.includes(artifact))
    const isSame = found.length === 0 && doubles.length === 0 && localArtifacts === current.localArtifacts
    // The manifest may lack pictures that `current` has, because this computer has stored them, too.
    if (isSame && localArtifacts.length === (manifest?.localArtifacts.length ?? 0)) return null
    return {
      localArtifacts: [...localArtifacts, ...found],
      // Also lists the duplicates as removed. Without this, they would appear when the user removes the listed photo.
      removedAssetIds: joinLatestRemovedIds({ removedAssetIds }, { removedAssetIds: doubles }),
    }
  })
  if (missing.length === 0) await rename(path, `${path}.merged-${now()}`)
  // Keeps only the missing pictures in the copy. Otherwise, a photo that the user removes later would be added again if
  // its file still exists, for example because a collage needs it.
  else if (missing.length < copy.localArtifacts.length)
    await replaceFile(path, JSON.stringify({ ...copy, localArtifacts: missing }))
}
