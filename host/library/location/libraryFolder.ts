import type { Dirent } from 'node:fs'
import { mkdir, opendir, readdir, realpath, rm, rmdir, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { LIBRARY_AWAY_MESSAGE } from '../../../shared/bridge/library'
import { codedError, hasCode } from '../../../shared/errorCodes'
import type { InstallationReports } from '../../diagnostics/installationReports'
import type { FileSystemService } from '../../storage/fileSystemService'
import { idIfSafeFolderName } from '../../storage/idIfSafeFolderName'
import { makeFolderWithoutParents } from '../../storage/makeFolderWithoutParents'
import { isPathInside } from '../../storage/isPathInside'
import { isMissing, pathExists } from '../../storage/pathExists'
import type { LibraryDisk } from './libraryDisk'
import { isLeftoverFolderName } from './moveFolder'

export const ARTIFACTS = 'artifacts'
const SENT_FILES_PREFIX = 'sent-to-tvs-'

export const collectionsFolder = (saveFolder: string): string => join(saveFolder, 'Collections')

/** The files and folders inside a folder, without those in subfolders. Empty if the folder is missing. */
export const listFolder = (path: string): Promise<Dirent[]> =>
  readdir(path, { withFileTypes: true }).catch(emptyListIfMissing)

/** The relative paths of all files and folders inside a folder. Empty if the folder is missing. */
export const listRelativePaths = (path: string): Promise<string[]> =>
  readdir(path, { recursive: true }).catch(emptyListIfMissing)

/** Returns an empty list if a folder couldn't be read because it is missing. Throws all other errors again. */
function emptyListIfMissing(error: NodeJS.ErrnoException): [] {
  if (error.code === 'ENOENT') return []
  throw error
}

/** The ids of the collections that have a folder in a library. Empty if the library is missing. */
export async function listCollectionIds(baseDir: string): Promise<string[]> {
  const entries = await listFolder(baseDir)
  const folders = await Promise.all(
    entries.map(async (entry) => ((await isFolder(entry, baseDir)) ? entry.name : '')),
  )
  return folders
    .filter((name) => !isLeftoverFolderName(name))
    .flatMap((name) => idIfSafeFolderName(name) ?? [])
}

/** On Windows, Node.js reports folders in OneDrive as links, so this checks where a link leads. */
async function isFolder(entry: Dirent, parent: string): Promise<boolean> {
  if (!entry.isSymbolicLink()) return entry.isDirectory()
  return stat(join(parent, entry.name)).then(
    (target) => target.isDirectory(),
    () => false,
  )
}

/** The paths of the library's folders and files, and access to them. `SaveFolderChoice` says where the library is. */
export class LibraryFolder {
  /**
   * The save folder that the user has chosen. Null if they haven't chosen one: pictures are then saved in the
   * application's data folder.
   */
  saveFolderPath: string | null = null

  constructor(
    private readonly files: Pick<FileSystemService, 'withScopedAccess'>,
    private readonly userData: string,
    private readonly disk: LibraryDisk,
    private readonly installation: Pick<InstallationReports, 'getInstallationId'>,
  ) {}

  hasConfiguredLibrary(): boolean {
    return this.saveFolderPath !== null
  }

  /** The library's folder as long as the user has chosen no save folder. */
  getLegacyBaseDir(): string {
    return join(this.userData, 'local-collections')
  }

  getBaseDir(): string {
    return this.saveFolderPath === null ? this.getLegacyBaseDir() : collectionsFolder(this.saveFolderPath)
  }

  getCollectionDir(collectionId: string): string {
    return join(this.getBaseDir(), collectionId)
  }

  getArtifactsDir(collectionId: string): string {
    return join(this.getCollectionDir(collectionId), ARTIFACTS)
  }

  getThumbnailsDir(collectionId: string): string {
    return join(this.getCollectionDir(collectionId), 'thumbnails')
  }

  /**
   * The ids of the collections that have a folder in the library. Also empty if the library's drive is disconnected.
   */
  listCollectionIds(): Promise<string[]> {
    return this.withAccess(() => listCollectionIds(this.getBaseDir()))
  }

  /** The names of a collection's picture files. Empty if its folder is missing. */
  listArtifactFileNames(collectionId: string): Promise<string[]> {
    return this.withAccess(() => readdir(this.getArtifactsDir(collectionId)).catch(emptyListIfMissing))
  }

  /**
   * Runs an operation on files in the library and at `otherPaths`. The Mac App Store build needs permission for each of
   * these places.
   */
  withAccess<T>(operation: () => Promise<T>, ...otherPaths: string[]): Promise<T> {
    return this.files.withScopedAccess([this.saveFolderPath, ...otherPaths], operation)
  }

  /**
   * Creates the folder of a new library. Don't call this for an existing library: if its drive is disconnected, an
   * empty folder would take its place.
   */
  async ensureBaseDir(): Promise<void> {
    await this.withAccess(() => mkdir(this.getBaseDir(), { recursive: true }))
  }

  /**
   * False if the library's drive may be disconnected, or the system refuses access to the library's folder. Like
   * `requireLibrary`, this creates a folder again that the user has deleted.
   */
  isAvailable(): Promise<boolean> {
    return this.requireLibrary().then(
      () => true,
      (error: unknown) => {
        if (hasCode(error, 'LIBRARY_AWAY', 'EACCES', 'EPERM')) return false
        throw error
      },
    )
  }

  /** Whether other computers may change the library's files, or the library may be on a disconnected drive. */
  async mayBeSharedOrDisconnected(): Promise<boolean> {
    const { saveFolderPath, disk } = this
    if (saveFolderPath === null) return false
    if (!(await this.withAccess(() => disk.existsOnlyOnThisComputer(saveFolderPath)))) return true
    // Users can share a folder of this computer's own disk in the home network.
    return this.hasOtherComputers().catch(() => false)
  }

  /** Whether other computers share the library, or did so in the past. Throws if the library can't be read. */
  async hasOtherComputers(): Promise<boolean> {
    return (await this.listSentFilesRecordsOfOthers()).length > 0
  }

  /** The path of the file in which this computer tells the others what it has sent to TVs. */
  getSentFilesRecord(): string {
    return join(this.getBaseDir(), `${SENT_FILES_PREFIX}${this.installation.getInstallationId()}.json`)
  }

  /**
   * The paths of the files in which other computers record what they have sent to TVs. Each computer that shares the
   * library has one such file. Empty if the library is missing.
   */
  async listSentFilesRecordsOfOthers(): Promise<string[]> {
    const names = await this.withAccess(() => readdir(this.getBaseDir()).catch(emptyListIfMissing))
    return names
      .filter((name) => name.startsWith(SENT_FILES_PREFIX) && name.endsWith('.json'))
      .map((name) => join(this.getBaseDir(), name))
      .filter((path) => path !== this.getSentFilesRecord())
  }

  /**
   * Throws if the library's folder can't be read, or is missing because its drive may be disconnected. Call this before
   * each change, because the change would otherwise be lost. If the user has deleted the folder, for example by
   * emptying their Downloads folder, it is created again.
   */
  async requireLibrary(): Promise<void> {
    if (!this.hasConfiguredLibrary()) return
    const library = this.getBaseDir()
    if (!(await this.exists(library))) {
      if (await this.mayBeSharedOrDisconnected()) throw codedError('LIBRARY_AWAY', LIBRARY_AWAY_MESSAGE)
      await this.ensureBaseDir()
    }
    // On macOS, a folder exists even if the user doesn't allow Orvella to read it.
    await this.withAccess(async () => (await opendir(library)).close())
  }

  async ensureCollectionDirs(collectionId: string): Promise<void> {
    await (this.hasConfiguredLibrary() ? this.requireLibrary() : this.ensureBaseDir())
    await this.withAccess(async () => {
      await makeFolderWithoutParents(this.getCollectionDir(collectionId))
      await makeFolderWithoutParents(this.getArtifactsDir(collectionId))
      await makeFolderWithoutParents(this.getThumbnailsDir(collectionId))
    })
  }

  /** Removes a collection's folder and its subfolders, but keeps those that contain files. */
  async removeEmptyCollectionDirs(id: string): Promise<void> {
    for (const path of [this.getArtifactsDir(id), this.getThumbnailsDir(id), this.getCollectionDir(id)]) {
      await this.withAccess(() => rmdir(path)).catch(() => {})
    }
  }

  /** Throws if it isn't known whether the file or folder exists. */
  isMissing(path: string): Promise<boolean> {
    return this.files.withScopedAccess(path, () => isMissing(path))
  }

  /** Also false if Orvella may not access the file. */
  exists(path: string): Promise<boolean> {
    return this.files.withScopedAccess(path, () => pathExists(path)).catch(() => false)
  }

  /**
   * Finds a library picture whose stored path is outdated. The library may have moved, and a guest's collection gets
   * another folder when it becomes part of an account. File names are unique, so the picture is found by its name.
   */
  async currentPathOrGivenPath(path: string): Promise<string> {
    if (basename(dirname(path)) !== ARTIFACTS || (await this.exists(path))) return path
    const id = basename(dirname(dirname(path)))
    const ids = [id, ...(await this.listCollectionIds().catch(() => []))]
    for (const possible of ids) {
      const place = join(this.getArtifactsDir(possible), basename(path))
      if (await this.exists(place)) return place
    }
    return path
  }

  /** The id of the collection in whose folder a picture lies. Null for a file outside the library. */
  collectionIdOfArtifactFile(path: string): string | null {
    const id = basename(dirname(dirname(path)))
    return path === join(this.getArtifactsDir(id), basename(path)) ? id : null
  }

  /**
   * Whether a file is really inside the library and may be deleted. A manifest could name any file of this computer,
   * and a folder of the library could be a link to a folder outside.
   */
  async contains(path: string): Promise<boolean> {
    const around = await this.realPath(dirname(path))
    const libraries = await Promise.all([this.getBaseDir(), this.getLegacyBaseDir()].map(this.realPath))
    return libraries.some((library) => library && around && isPathInside(library, around))
  }

  /** Returns a folder's path without links. Null if the folder is missing or can't be read. */
  private realPath = (folder: string): Promise<string | null> =>
    this.files.withScopedAccess(folder, () => realpath(folder)).catch(() => null)

  deleteFileQuietly = async (path: string | null | undefined): Promise<void> => {
    if (path) await this.files.withScopedAccess(path, () => rm(path, { force: true })).catch(() => {})
  }

  async removeDirectoryQuietly(path: string | null | undefined): Promise<void> {
    if (!path) return
    await this.files.withScopedAccess(path, () => rm(path, { recursive: true, force: true })).catch(() => {})
  }
}
