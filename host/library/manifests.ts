import { readFile, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { CollectionState } from '../../shared/bridge/library'
import { messageOf } from '../../shared/messageOf'
import { replaceFile } from '../storage/replaceFile'
import { fromManifest, needsCollectionFolder, toManifest } from './collectionRecords'
import type { LibraryFolder } from './location/libraryFolder'

export const MANIFEST_FILE_NAME = 'manifest.json'

/**
 * Reads and writes each collection's `manifest.json`. This file is in the collection's folder, so users can copy a
 * library as a folder.
 */
export class Manifests {
  /** The ids of collections whose manifest exists but couldn't be read. */
  private readonly unreadable = new Set<string>()

  constructor(
    private readonly folder: LibraryFolder,
    private readonly now: () => number,
  ) {}

  /** Whether the last attempt to read a manifest has failed, so that its list of files isn't known. */
  isUnreadable = (collectionId: string) => this.unreadable.has(collectionId)

  /**
   * Reads a collection from its manifest, without checking the paths in it. Null if there is no save folder, or if the
   * manifest is missing or can't be read.
   */
  async readManifest(collectionId: string): Promise<CollectionState | null> {
    if (!this.folder.hasConfiguredLibrary()) return null
    try {
      const text = await this.folder.withAccess(() => readFile(this.pathOf(collectionId), 'utf8'))
      const state = fromManifest(JSON.parse(text), collectionId)
      this.unreadable.delete(collectionId)
      return state
    } catch (error) {
      if (isMissing(error)) return null
      console.warn(`Failed to read manifest for ${collectionId}:`, messageOf(error))
      this.unreadable.add(collectionId)
      return null
    }
  }

  /**
   * Writes the manifest, or deletes it if the collection needs none: an outdated manifest would bring back deleted
   * pictures.
   */
  async syncManifestWithState(state: CollectionState): Promise<void> {
    if (needsCollectionFolder(state)) return this.writeManifestFromState(state)
    const { collectionId } = state
    try {
      await this.setUnreadableAside(collectionId)
      await this.removeManifest(collectionId)
    } catch (error) {
      console.warn(`Could not remove stale manifest for ${collectionId}:`, messageOf(error))
    }
  }

  async writeManifestFromState(state: CollectionState): Promise<void> {
    const { collectionId } = state
    if (!this.folder.hasConfiguredLibrary()) return
    await this.folder.ensureCollectionDirs(collectionId)
    await this.setUnreadableAside(collectionId)
    await this.folder.withAccess(() => this.writeInto(this.folder.getCollectionDir(collectionId), state))
  }

  writeInto(collectionDir: string, state: CollectionState): Promise<void> {
    const manifest = toManifest(state, new Date(this.now()).toISOString())
    return replaceFile(join(collectionDir, MANIFEST_FILE_NAME), JSON.stringify(manifest, null, 2))
  }

  async removeManifest(collectionId: string): Promise<void> {
    const path = this.pathOf(collectionId)
    if (!this.folder.hasConfiguredLibrary() || !(await this.folder.contains(path))) return
    await this.folder.withAccess(() => rm(path, { force: true }))
  }

  private pathOf(collectionId: string): string {
    return join(this.folder.getCollectionDir(collectionId), MANIFEST_FILE_NAME)
  }

  /** Renames a damaged manifest instead of overwriting it, because it may still be possible to repair it. */
  private async setUnreadableAside(collectionId: string): Promise<void> {
    if (!this.unreadable.delete(collectionId)) return
    const path = this.pathOf(collectionId)
    await this.folder
      .withAccess(() => rename(path, `${path}.damaged-${this.now()}`))
      .catch((error: unknown) => {
        if (!isMissing(error)) throw error
      })
  }
}

const isMissing = (error: unknown): boolean => (error as NodeJS.ErrnoException).code === 'ENOENT'
