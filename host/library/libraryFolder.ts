import type { Dirent } from 'node:fs'
import { mkdir, readdir, realpath, rm, rmdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { libraryIsAway } from '../../shared/bridge/library'
import type { FileSystemService } from '../storage/fileSystemService'
import { toFolderId } from '../storage/folderId'
import { makeFolder } from '../storage/makeFolder'
import { isPathInside } from '../storage/isPathInside'
import { pathExists } from '../storage/pathExists'
import { isLeftover } from './moveFolder'

const ARTIFACTS = 'artifacts'

export const collectionsFolder = (saveFolder: string): string => join(saveFolder, 'Collections')

export const listFolder = (path: string): Promise<Dirent[]> =>
  readdir(path, { withFileTypes: true }).catch(nothingIfGone)

/** Everything in a folder and its folders, by its way from there. */
export const listTree = (path: string): Promise<string[]> =>
  readdir(path, { recursive: true }).catch(nothingIfGone)

/** A folder that isn't there holds nothing. */
function nothingIfGone(error: NodeJS.ErrnoException): [] {
  if (error.code === 'ENOENT') return []
  throw error
}

/** The ids of the collections that have a folder in a library. */
export async function listCollections(baseDir: string): Promise<string[]> {
  const entries = await listFolder(baseDir)
  return entries
    .filter((entry) => entry.isDirectory() && !isLeftover(entry.name))
    .flatMap(({ name }) => toFolderId(name) ?? [])
}

/** Where the library lies, and the way to its files. */
export class LibraryFolder {
  /** The folder that the user has chosen. Without one, pictures wait in the application's own data folder. */
  saveFolderPath: string | null = null

  constructor(
    private readonly files: Pick<FileSystemService, 'withScopedAccess'>,
    private readonly userData: string,
  ) {}

  hasConfiguredLibrary(): boolean {
    return this.saveFolderPath !== null
  }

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

  listCollections(): Promise<string[]> {
    return this.withAccess(() => listCollections(this.getBaseDir()))
  }

  /** Runs an operation under the folder grants of the library and of the other paths. */
  withAccess<T>(operation: () => Promise<T>, ...otherPaths: string[]): Promise<T> {
    return this.files.withScopedAccess([this.saveFolderPath, ...otherPaths], operation)
  }

  /** Only for a new library: while the drive of an old one is away, an empty folder may stand in its place. */
  async ensureBaseDir(): Promise<void> {
    await this.withAccess(() => mkdir(this.getBaseDir(), { recursive: true }))
  }

  /** False while the drive with the library is away. */
  async isThere(): Promise<boolean> {
    return !this.hasConfiguredLibrary() || this.exists(this.getBaseDir())
  }

  /** For every change: what is written now would be lost when the drive comes back. */
  async requireLibrary(): Promise<void> {
    if (await this.isThere()) return
    throw new Error(libraryIsAway)
  }

  async ensureCollectionDirs(collectionId: string): Promise<void> {
    await (this.hasConfiguredLibrary() ? this.requireLibrary() : this.ensureBaseDir())
    await this.withAccess(async () => {
      await makeFolder(this.getCollectionDir(collectionId))
      await makeFolder(this.getArtifactsDir(collectionId))
      await makeFolder(this.getThumbnailsDir(collectionId))
    })
  }

  /** What somebody has put there meanwhile stays. */
  async removeEmptyCollectionDirs(id: string): Promise<void> {
    for (const path of [this.getArtifactsDir(id), this.getThumbnailsDir(id), this.getCollectionDir(id)]) {
      await this.withAccess(() => rmdir(path)).catch(() => {})
    }
  }

  exists(path: string): Promise<boolean> {
    return this.files.withScopedAccess(path, () => pathExists(path)).catch(() => false)
  }

  /**
   * Where a picture of the library lies by now, for records that name its file. The library may have moved, and a
   * guest's collection has another folder once it belongs to an account. Names of pictures never repeat.
   */
  async currentPathOf(path: string): Promise<string> {
    if (basename(dirname(path)) !== ARTIFACTS || (await this.exists(path))) return path
    const id = basename(dirname(dirname(path)))
    const ids = [id, ...(await this.listCollections().catch(() => []))]
    for (const possible of ids) {
      const place = join(this.getArtifactsDir(possible), basename(path))
      if (await this.exists(place)) return place
    }
    return path
  }

  /** Whether a file is ours to delete: a manifest may name any file of this computer, and a folder be a link to it. */
  async holds(path: string): Promise<boolean> {
    const around = await this.realPath(dirname(path))
    const libraries = await Promise.all([this.getBaseDir(), this.getLegacyBaseDir()].map(this.realPath))
    return libraries.some((library) => library && around && isPathInside(library, around))
  }

  /** Null for a folder that isn't there. */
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
