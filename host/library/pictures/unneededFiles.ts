import { stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { LocalArtifact } from '../../../shared/bridge/library'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import type { DeepReadonly } from '../../storage/atomicStorageService'
import type { CollectionStates, CollectionsContext } from '../records/collectionStates'
import { ownPropertyOrNull } from '../records/libraryRecord'

/** A cloud folder may need this long to download the manifest that lists a new photo. */
const NEW_PHOTO_MS = 24 * 60 * 60 * 1000

interface Context extends Pick<CollectionsContext, 'folder' | 'record' | 'manifests' | 'now'> {
  collections: CollectionStates
  photosOfScenesAndAutomations(): readonly string[]
}

/** Deletes picture files of the library that nothing needs any more. */
export class UnneededFiles {
  constructor(private readonly context: Context) {}

  /**
   * Deletes the files of the pictures that are in `before` but not in `after`, and photos that were kept only because a
   * removed collage used them. Files that a remaining picture, a collage, a scene or an automation still uses stay.
   * Files outside the library always stay, because a manifest could name any file of this computer.
   */
  async deleteUnneededFilesOf(
    before: readonly LocalArtifact[],
    after: readonly LocalArtifact[],
  ): Promise<void> {
    const { folder } = this.context
    const kept = new Set(after.flatMap(pathsOf))
    const removed = before.filter(({ localPath }) => !kept.has(localPath))
    if (removed.length === 0) return
    const isInUse = await this.findPhotosInUse()
    const paths = new Set([
      ...removed.flatMap(pathsOf),
      ...(await this.findUnlistedPhotos(photosIn(removed))),
    ])
    await Promise.all(
      [...paths].map(async (path) => {
        if (!kept.has(path) && !isInUse(path) && (await folder.contains(path)))
          await folder.deleteFileQuietly(path)
      }),
    )
  }

  /**
   * Deletes the folder of a deleted collection, except photos that scenes, automations, or collages in other
   * collections need. New photos that the collection didn't list also stay: another computer that shares the library
   * may have just added them.
   */
  async deleteFolderExceptNeededPhotos(collectionId: string): Promise<void> {
    const { folder, now } = this.context
    const artifactsDir = folder.getArtifactsDir(collectionId)
    const names = await folder.listArtifactFileNames(collectionId).catch(() => null)
    // If the photos can't be listed at the moment, the folder stays, because some of them may be needed.
    if (!names) return
    const isInUse = await this.findPhotosInUse()
    const isShared = await folder.mayBeSharedOrDisconnected()
    const isNew = async (path: string) => now() - (await stat(path)).ctimeMs < NEW_PHOTO_MS
    const paths = names.map((name) => join(artifactsDir, name))
    const stays = await folder.withAccess(() =>
      Promise.all(paths.map((path) => isInUse(path) || (isShared && isNew(path).catch(() => false)))),
    )
    if (!stays.includes(true)) return folder.removeDirectoryQuietly(folder.getCollectionDir(collectionId))
    // If the collection's folder is a link to a folder outside the library, the files in it aren't Orvella's.
    if (!(await folder.contains(paths[0]!))) return
    await folder.removeDirectoryQuietly(folder.getThumbnailsDir(collectionId))
    await Promise.all(paths.filter((_, index) => !stays[index]).map(folder.deleteFileQuietly))
  }

  /**
   * Returns a function that says whether a collage, a scene or an automation needs a photo. The photo may also be in
   * the temporary folder: some photos of collages exist only there, for example those that were dragged from a mail.
   * Only file names are compared: they are unique, and the rest of a path changes when the library moves.
   */
  async findPhotosInUse(): Promise<(path: string) => boolean> {
    const { photosOfScenesAndAutomations, record } = this.context
    const ofOtherManifests = await this.readPhotosInOtherManifests().catch(() => null)
    const known = Object.values(record.readState().collections)
    // If a collection can't be read at the moment, its collages may need any photo. So all photos count as in use.
    if (!ofOtherManifests) return () => true
    const ofKnown = known.flatMap(({ localArtifacts }) => photosIn(localArtifacts ?? []))
    const names = new Set(
      [...ofKnown, ...ofOtherManifests, ...photosOfScenesAndAutomations()].map((path) => basename(path)),
    )
    return (path) => names.has(basename(path))
  }

  /**
   * Returns the photos of collages that this computer's own record may lack: those of collections for which it has
   * stored no files, for example after Orvella was installed again, and those that other computers have made in a
   * shared library. Throws if a manifest can't be read at the moment. A damaged one counts as empty: it may stay
   * damaged for good, and no deleted photo would then leave the disk.
   */
  private async readPhotosInOtherManifests(): Promise<string[]> {
    const { folder, manifests, record } = this.context
    const known = record.readState().collections
    if (!folder.hasConfiguredLibrary() && Object.keys(known).length === 0)
      throw new Error("The host's store may have been lost, so it isn't known where the library is.")
    await folder.requireLibrary()
    const isShared = await folder.mayBeSharedOrDisconnected()
    const ids = (await folder.listCollectionIds()).filter(
      (id) => isShared || !ownPropertyOrNull(known, id)?.localArtifacts?.length,
    )
    const found = await Promise.all(ids.map((id) => manifests.readManifest(id)))
    return found.flatMap((state) => photosIn(state?.localArtifacts ?? []))
  }

  /**
   * Returns the current paths of those photos that were removed from their collection. Their files still exist only
   * because a collage showed them.
   */
  private async findUnlistedPhotos(photos: readonly string[]): Promise<string[]> {
    const { folder, record, manifests, collections } = this.context
    const paths = await Promise.all(
      photos.map(async (photo) => {
        const path = await folder.currentPathOrGivenPath(photo)
        const id = folder.collectionIdOfArtifactFile(path)
        if (id === null) return []
        // A cloud folder may download a collection's photos before the manifest that lists them.
        if (!record.readCollection(id) && (await manifests.isMissing(id).catch(() => true))) return []
        const state = await collections.getCollectionState(id).catch(() => null)
        if (!state || manifests.wasDamagedWhenLastRead(id)) return []
        return state.localArtifacts.some(({ localPath }) => localPath === path) ? [] : [path]
      }),
    )
    return paths.flat()
  }
}

/** The photo files that the collages among these pictures show. */
const photosIn = (artifacts: DeepReadonly<LocalArtifact[]>): string[] =>
  artifacts
    .flatMap(({ recipe }) => (isCollageRecipe(recipe) ? recipe.cells : []))
    .flatMap((cell) => cell?.image?.localPath ?? [])

const pathsOf = ({ localPath, thumbnailPath }: LocalArtifact) => [localPath, thumbnailPath].filter(Boolean)
