import { stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { LocalArtifact } from '../../../shared/bridge/library'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import type { DeepReadonly } from '../../storage/atomicStorageService'
import type { CollectionStates, CollectionsContext } from '../records/collectionStates'
import { ownPropertyOrNull } from '../records/libraryRecord'

/** A cloud folder may need this long to download the list that names a new photo. */
const NEW_PHOTO_MS = 24 * 60 * 60 * 1000

interface Context extends Pick<CollectionsContext, 'folder' | 'record' | 'manifests' | 'now'> {
  collections: CollectionStates
  photosOfScenes(): readonly string[]
}

/** Deletes picture files of the library that nothing needs any more. */
export class UnneededFiles {
  constructor(private readonly context: Context) {}

  /**
   * The photo files that the collages on this computer use. They must not be deleted, because editing a collage needs
   * them. Some exist only in the temporary folder, for example photos that were dragged from a mail.
   */
  getPhotoPathsOfCollages(): Set<string> {
    const { collections } = this.context.record.readState()
    return new Set(Object.values(collections).flatMap(({ localArtifacts }) => photosIn(localArtifacts ?? [])))
  }

  /**
   * Deletes the files of the removed pictures, and photos that were kept only because a removed collage used them.
   * Files that a remaining picture, a collage or a scene still uses stay. Files outside the library always stay,
   * because a manifest could name any file of this computer.
   */
  async deleteUnneededFilesOf(
    removed: readonly LocalArtifact[],
    remaining: readonly LocalArtifact[],
  ): Promise<void> {
    const { folder } = this.context
    const kept = new Set(remaining.flatMap(pathsOf))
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
   * Deletes the folder of a deleted collection, except photos that scenes, or collages in other collections, need. New
   * photos that the collection didn't list also stay: another computer that shares the library may have just added
   * them.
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
   * Returns a function that says whether a collage or a scene needs a file. Only file names are compared: they are
   * unique, and the rest of a path changes when the library moves.
   */
  private async findPhotosInUse(): Promise<(path: string) => boolean> {
    const { folder, manifests, photosOfScenes, record } = this.context
    const known = record.readState().collections
    // Also reads the manifests of collections for which this computer has stored no files, for example after Orvella
    // was installed again.
    const readOthers = async () => {
      const ids = await folder.listCollectionIds()
      const others = ids.filter((id) => !ownPropertyOrNull(known, id)?.localArtifacts?.length)
      return Promise.all(others.map((id) => manifests.readManifest(id)))
    }
    const found = await readOthers().catch(() => null)
    // If a collection can't be read at the moment, its collages may need any file. So all files count as in use.
    if (!found) return () => true
    const photos = found.flatMap((state) => photosIn(state?.localArtifacts ?? []))
    const names = new Set(
      [...this.getPhotoPathsOfCollages(), ...photosOfScenes(), ...photos].map((path) => basename(path)),
    )
    return (path) => names.has(basename(path))
  }

  /**
   * Returns the current paths of those photos that were removed from their collection. Their files still exist only
   * because a collage showed them.
   */
  private async findUnlistedPhotos(photos: readonly string[]): Promise<string[]> {
    const { folder, manifests, collections } = this.context
    const paths = await Promise.all(
      photos.map(async (photo) => {
        const path = await folder.currentPathOrGivenPath(photo)
        const id = folder.collectionIdOfArtifactFile(path)
        if (id === null) return []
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
