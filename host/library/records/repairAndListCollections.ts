import type { CollectionState } from '../../../shared/bridge/library'
import { messageOf } from '../../../shared/messageOf'
import { needsCollectionFolder, patchToCompleteDownloadsCollection } from './collectionRecords'
import type { CollectionStates, CollectionsContext } from './collectionStates'
import { addPicturesOfConflictedCopies } from './conflictedCopies'

type Context = CollectionsContext & { collections: CollectionStates }

/**
 * Lists the collections that have a folder in the library. Also creates the Downloads collection if it is missing, adds
 * pictures that only a conflicted copy of a manifest lists, and repeats this computer's changes that another one has
 * overwritten. While the library's drive is disconnected, only lists what this computer has stored about the
 * collections.
 */
export async function repairAndListCollections(context: Context): Promise<CollectionState[]> {
  const { folder, collections } = context
  if (!(await folder.isAvailable())) return listFromStore(context)
  const ids = await folder.listCollectionIds()
  const states = await Promise.all(ids.map((id) => readListedCollection(context, id)))
  const listed = [...states.filter((state) => state !== null), ...(await listWithoutFolder(context, ids))]
  const downloads = listed.find(
    ({ collectionId }) => collectionId === collections.defaultDownloadsCollectionId,
  )
  if (!downloads || patchToCompleteDownloadsCollection(downloads, context.isoNow())) {
    if (downloads) listed.splice(listed.indexOf(downloads), 1)
    listed.push(await collections.ensureDefaultDownloadsCollection())
  }
  return listed
}

/** Returns null if the collection isn't listed, because it has no manifest or a damaged one. */
async function readListedCollection(context: Context, id: string): Promise<CollectionState | null> {
  const { record, manifests, collections } = context
  await addPicturesOfConflictedCopies(context, id)
  try {
    const manifest = await manifests.readManifest(id)
    if (manifest) {
      const state = await collections.withCurrentPathsAndStatus(manifest, record.readCollection(id))
      if (state.localArtifacts.length !== manifest.localArtifacts.length) await correctManifest(context, id)
      return state
    }
    // If the manifest isn't missing, but can't be read, macOS has moved the manifest to iCloud. The last known
    // state is then listed.
    if (manifests.wasDamagedWhenLastRead(id) || (await manifests.isMissing(id))) return null
  } catch {
    // Another program has locked the manifest, so the last known state is listed.
  }
  const known = await collections.getLastKnownStateToShow(id)
  return needsCollectionFolder(known) ? known : null
}

/**
 * Repeats this computer's changes in a manifest that another computer has replaced without knowing of them: removes
 * pictures again that were removed here, and lists photos again that were added here.
 */
async function correctManifest({ collections }: Context, id: string): Promise<void> {
  await collections
    .setCollectionState(id, {})
    .catch((error: unknown) =>
      console.warn(`[Library] Could not correct the manifest of ${id}:`, messageOf(error)),
    )
}

/**
 * Returns the collections whose folder is missing. They still exist: the user has only deleted their files, for example
 * by emptying the Downloads folder. But if other computers share the library, one of them may have deleted the
 * collections themselves, so none of them is returned.
 */
async function listWithoutFolder(
  context: Context,
  idsWithFolder: readonly string[],
): Promise<CollectionState[]> {
  const others = await listFromStore(context, idsWithFolder)
  return others.length > 0 && (await context.folder.mayBeSharedOrDisconnected()) ? [] : others
}

/** Returns the collections that this computer has stored, without those that are `listed` already. */
async function listFromStore(
  { record, collections }: Context,
  listed: readonly string[] = [],
): Promise<CollectionState[]> {
  const ids = Object.keys(record.readState().collections).filter((id) => !listed.includes(id))
  const states = await Promise.all(ids.map((id) => collections.combineWithManifest(id, null)))
  return states.filter(needsCollectionFolder)
}
