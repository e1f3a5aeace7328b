import { opendir } from 'node:fs/promises'
import {
  type CollectionState,
  type LocalArtifact,
  LIBRARY_AWAY_MESSAGE,
} from '../../../shared/bridge/library'
import { codedError } from '../../../shared/errorCodes'
import { messageOf } from '../../../shared/messageOf'
import type { AppSettingsService } from '../../storage/appSettingsService'
import type { FileSystemService } from '../../storage/fileSystemService'
import { rewriteArtifactPaths } from '../records/artifactPaths'
import { normalizeCollectionState } from '../records/collectionRecords'
import type { CollectionStates } from '../records/collectionStates'
import type { LibraryRecord, PendingLibraryRebase } from '../records/libraryRecord'
import type { Manifests } from '../records/manifests'
import { collectionsFolder, listFolder, listRelativePaths, type LibraryFolder } from './libraryFolder'
import {
  copyWholeFolder,
  deleteLeftoversBeside,
  moveOrCopyFolder,
  renameAndDeleteFolder,
  type Disks,
} from './moveFolder'
import { isSameFolder } from './saveFolder'

export interface LibraryMoveContext {
  files: FileSystemService
  settings: AppSettingsService
  folder: LibraryFolder
  record: LibraryRecord
  manifests: Manifests
  collections: CollectionStates
  disks: Disks
  isoNow(): string
}

/**
 * What has become of the library's files. After 'copied', the old files still have to be deleted. After 'copied for
 * this computer', they stay, because other computers use them.
 */
type FilesMove = 'moved' | 'copied' | 'copied for this computer'

/**
 * Moves the library to another save folder. `start` moves the files and saves the settings. Then
 * `updatePathsAndDeleteLeftovers` updates the stored paths of all files. If Orvella ends in between, it calls
 * `recoverInterruptedMove` and `updatePathsAndDeleteLeftovers` when it is started again. Call these methods only inside
 * `LibraryRecord.runExclusive`.
 */
export class LibraryMove {
  constructor(private readonly context: LibraryMoveContext) {}

  /**
   * Moves the library's files, or copies them if the new save folder is on another disk. Then calls `saveSettings`,
   * which has to save the new save folder. If anything fails, the library is moved back. If other computers share the
   * library, the old save folder keeps it.
   */
  async start(from: string, to: string, saveSettings: () => Promise<unknown>): Promise<void> {
    await this.writePending({ from, to })
    let result: FilesMove | null = null
    try {
      result = await this.moveFiles(from, to)
      if (result === 'copied') await this.writePending({ from, to, isCopied: true })
      await saveSettings()
    } catch (error) {
      await this.moveBack(from, to, result)
      throw error
    }
  }

  private moveFiles(from: string, to: string): Promise<FilesMove> {
    const { files, folder, disks } = this.context
    const [source, target] = [collectionsFolder(from), collectionsFolder(to)]
    return files.withScopedAccess([from, to], async () => {
      // Opens the folder to check that it can be read. On macOS, the folder exists even if the user doesn't allow
      // Orvella to read it.
      const opened = await opendir(source).catch((cause: unknown) => {
        throw codedError('LIBRARY_AWAY', LIBRARY_AWAY_MESSAGE, { cause })
      })
      await opened.close()
      if ((await listFolder(target)).length > 0)
        throw new Error('The new save folder already has a Collections library.')
      if (!(await folder.hasOtherComputers())) return moveOrCopyFolder(source, target, disks)
      await copyWholeFolder(source, target, disks)
      return 'copied for this computer'
    })
  }

  private async moveBack(from: string, to: string, result: FilesMove | null): Promise<void> {
    const { files, disks } = this.context
    const [source, target] = [collectionsFolder(from), collectionsFolder(to)]
    try {
      if (result)
        await files.withScopedAccess([from, to], () =>
          result === 'moved' ? disks.rename(target, source) : renameAndDeleteFolder(target, disks),
        )
    } catch (error) {
      // The library may still be in the new folder. The record of the move isn't deleted, so that the next start finds
      // the library there.
      console.error('[Library] Could not move the library back:', messageOf(error))
      return
    }
    // If this fails, the next start deletes the record.
    await this.writePending(null).catch((error: unknown) =>
      console.warn('[Library] Could not forget a move:', messageOf(error)),
    )
  }

  /**
   * If a move was interrupted and the library is already complete in the new save folder, changes the settings to this
   * folder. Otherwise, the library stays in the old save folder.
   */
  async recoverInterruptedMove(): Promise<void> {
    const { folder, files, settings } = this.context
    const pending = this.readPending()
    if (!pending) return
    const { from, to, isCopied } = pending
    const [here, there] = await files.withScopedAccess([from, to], () =>
      Promise.all([listRelativePaths(collectionsFolder(from)), listRelativePaths(collectionsFolder(to))]),
    )
    const copies = new Set(there)
    const isWhole = isCopied && there.length > 0 && here.every((path) => copies.has(path))
    // The new folder lacks files of the old library. So the move is recorded again without `isCopied`, and the old
    // library isn't deleted.
    if (isCopied && !isWhole) await this.writePending({ from, to })
    if (!isSameFolder(from, folder.saveFolderPath)) return
    if (there.length === 0 || (here.length > 0 && !isWhole)) return
    folder.saveFolderPath = to
    await settings.throwingIfNotSaved().updateLibraryPreferences({ saveFolderPath: to })
  }

  /** Updates all stored paths if the library has moved, and deletes what the move has left on the disks. */
  async updatePathsAndDeleteLeftovers(): Promise<void> {
    const pending = this.readPending()
    if (!pending) return
    const { folder, disks } = this.context
    const { from, to, isCopied } = pending
    if (isSameFolder(to, folder.saveFolderPath)) {
      await this.updatePaths(collectionsFolder(from), folder.getBaseDir())
      // The old library is deleted last, when all stored paths lead to the new library.
      if (isCopied) await folder.withAccess(() => renameAndDeleteFolder(collectionsFolder(from), disks), from)
    } else await folder.withAccess(() => deleteLeftoversBeside(collectionsFolder(to)), to).catch(() => {})
    await this.writePending(null)
  }

  private async updatePaths(from: string, to: string): Promise<void> {
    const { folder, record, manifests, collections, isoNow } = this.context
    const state = record.readState()
    const changed: Record<string, CollectionState> = {}
    const ids = await folder.listCollectionIds()
    for (const id of ids) {
      const manifest = await manifests.readManifest(id)
      const localArtifacts = manifest && withNewPaths(manifest.localArtifacts, from, to)
      if (!localArtifacts) continue
      const moved = await collections.combineWithManifest(id, { ...manifest, localArtifacts })
      changed[id] = { ...moved, updatedAt: isoNow() }
      await manifests.writeManifestFromState(changed[id])
    }
    const seen = new Set(ids)
    for (const [id, stored] of Object.entries(state.collections)) {
      if (seen.has(id)) continue
      const known = normalizeCollectionState(stored, id)
      const localArtifacts = withNewPaths(known.localArtifacts, from, to)
      if (localArtifacts) changed[id] = { ...known, localArtifacts, updatedAt: isoNow() }
    }
    if (Object.keys(changed).length === 0) return
    await record.writeStateOrThrow({ ...state, collections: { ...state.collections, ...changed } })
  }

  private readPending(): PendingLibraryRebase | null {
    const { from, to, startedAt = '', isCopied } = this.context.record.readState().pendingLibraryRebase ?? {}
    return from && to ? { from, to, startedAt, isCopied: isCopied === true } : null
  }

  /** Records the move that isn't finished yet. Null deletes the record. */
  private async writePending(move: Omit<PendingLibraryRebase, 'startedAt'> | null): Promise<void> {
    const { record, isoNow } = this.context
    const { pendingLibraryRebase: _before, ...state } = record.readState()
    await record.writeStateOrThrow(
      move ? { ...state, pendingLibraryRebase: { ...move, startedAt: isoNow() } } : state,
    )
  }
}

/** Returns the files' entries with their new paths. Null if no path has changed. */
function withNewPaths(artifacts: LocalArtifact[], from: string, to: string): LocalArtifact[] | null {
  const list = rewriteArtifactPaths(artifacts, from, to)
  return list.some((artifact, i) => artifact !== artifacts[i]) ? list : null
}
