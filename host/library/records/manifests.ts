import { rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { MANIFEST_LOCKED_MESSAGE, type CollectionState } from '../../../shared/bridge/library'
import { codedError, hasCode } from '../../../shared/errorCodes'
import { messageOf } from '../../../shared/messageOf'
import { readTextWithRetries } from '../../../platform/busyFiles'
import { replaceFile } from '../../storage/replaceFile'
import { fromManifestOrThrow, needsCollectionFolder, toManifest } from './collectionRecords'
import type { LibraryFolder } from '../location/libraryFolder'

export const MANIFEST_FILE_NAME = 'manifest.json'

/**
 * Reads and writes each collection's `manifest.json`. This file is in the collection's folder, so users can copy a
 * library as a folder.
 */
export class Manifests {
  /** The ids of collections whose manifest has no valid content. */
  private readonly damaged = new Set<string>()

  constructor(
    private readonly folder: LibraryFolder,
    private readonly now: () => number,
  ) {}

  /** Whether the manifest had no valid content when it was last read, so that its list of files isn't known. */
  wasDamagedWhenLastRead = (collectionId: string) => this.damaged.has(collectionId)

  /**
   * Reads a collection from its manifest, without checking the paths in it. Null if there is no save folder, or if the
   * manifest is missing or damaged. Throws if another program has locked it, or if a NAS or a cloud folder can't
   * deliver it at the moment: another computer may have added pictures to it, so it must not be replaced.
   */
  async readManifest(collectionId: string): Promise<CollectionState | null> {
    if (!this.folder.hasConfiguredLibrary()) return null
    let text: string
    try {
      text = await this.folder.withAccess(() => readTextWithRetries(this.pathOf(collectionId)))
    } catch (cause) {
      if (hasCode(cause, 'ENOENT')) return null
      console.warn(`Failed to read manifest for ${collectionId}:`, messageOf(cause))
      throw codedError('LIBRARY_AWAY', MANIFEST_LOCKED_MESSAGE, { cause })
    }
    try {
      const state = fromManifestOrThrow(JSON.parse(text), collectionId)
      this.damaged.delete(collectionId)
      return state
    } catch (error) {
      console.warn(`The manifest of ${collectionId} is damaged:`, messageOf(error))
      this.damaged.add(collectionId)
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
      await this.setDamagedAside(collectionId)
      await this.removeManifest(collectionId)
    } catch (error) {
      console.warn(`Could not remove stale manifest for ${collectionId}:`, messageOf(error))
    }
  }

  /** Does nothing if the user has chosen no save folder. */
  async writeManifestFromState(state: CollectionState): Promise<void> {
    const { collectionId } = state
    if (!this.folder.hasConfiguredLibrary()) return
    await this.folder.ensureCollectionDirs(collectionId)
    await this.setDamagedAside(collectionId)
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

  /**
   * False if macOS has moved the manifest to iCloud, and has left a placeholder to free disk space. Throws if it isn't
   * known whether the manifest exists.
   */
  async isMissing(collectionId: string): Promise<boolean> {
    const path = this.pathOf(collectionId)
    const placeholder = join(dirname(path), `.${MANIFEST_FILE_NAME}.icloud`)
    return (await this.folder.isMissing(path)) && this.folder.isMissing(placeholder)
  }

  private pathOf(collectionId: string): string {
    return join(this.folder.getCollectionDir(collectionId), MANIFEST_FILE_NAME)
  }

  /** Renames a damaged manifest instead of overwriting it, because it may still be possible to repair it. */
  private async setDamagedAside(collectionId: string): Promise<void> {
    if (!this.damaged.delete(collectionId)) return
    const path = this.pathOf(collectionId)
    await this.folder
      .withAccess(() => rename(path, `${path}.damaged-${this.now()}`))
      .catch((error: unknown) => {
        if (!hasCode(error, 'ENOENT')) throw error
      })
  }
}
