import type { CollectionState, TvSyncStatus } from '../../../shared/bridge/library'
import { SerialQueue } from '../../../shared/serialQueue'
import type { AtomicStorageService, DeepReadonly } from '../../storage/atomicStorageService'
import { isObject } from '../../../shared/jsonObject'

const STORAGE_KEY = 'localCollectionsState'
/**
 * Syncs are stored apart from the collections, because a sync writes its status after each picture, and the collections
 * can be large.
 */
const SYNCS_KEY = 'collectionTvSyncs'

/** A move of the library whose file paths aren't all updated yet. `from` and `to` are save folders. */
export interface PendingLibraryRebase {
  from: string
  to: string
  startedAt: string
  /** True if the whole library was copied to another disk. The old library is deleted once all paths are updated. */
  isCopied?: boolean
}

export interface LocalCollectionsState {
  collections: Record<string, CollectionState>
  /** The status of each sync. The outer key is the collection's id, the inner key is the TV's key. */
  tvSync: Record<string, Record<string, TvSyncStatus>>
  pendingLibraryRebase?: PendingLibraryRebase
  /** The save folder, if it was on this computer's own disk when the library was last seen in it. Otherwise missing. */
  folderOnOwnDisk?: string
}

export type StoredCollection = DeepReadonly<CollectionState>

/**
 * This computer's stored data about all collections. Change it only inside `runExclusive`, and never modify the object
 * that `readState` returns, because it contains the stored objects themselves.
 */
export class LibraryRecord {
  private readonly queue = new SerialQueue()

  constructor(private readonly storage: AtomicStorageService) {}

  readState(): DeepReadonly<LocalCollectionsState> {
    const stored = this.storage.view<LocalCollectionsState>(STORAGE_KEY)
    const {
      collections,
      tvSync: earlierSyncs,
      pendingLibraryRebase,
      folderOnOwnDisk,
    } = isObject(stored) ? stored : {}
    const tvSync = this.storage.view<LocalCollectionsState['tvSync']>(SYNCS_KEY) ?? earlierSyncs
    return {
      collections: isObject(collections) ? collections : {},
      tvSync: isObject(tvSync) ? tvSync : {},
      ...(isObject(pendingLibraryRebase) && { pendingLibraryRebase }),
      ...(folderOnOwnDisk && { folderOnOwnDisk }),
    }
  }

  /**
   * The entry of one collection, or null. Also works for an id like "constructor", which every object has as a member.
   */
  readCollection(collectionId: string): StoredCollection | null {
    return ownPropertyOrNull(this.readState().collections, collectionId)
  }

  /** Never change the state after this call, because `readState` returns the same object. */
  writeState({ tvSync, ...state }: DeepReadonly<LocalCollectionsState>): Promise<boolean> {
    return this.storage.atomicWriteAllWithoutCopy({ [STORAGE_KEY]: state, [SYNCS_KEY]: tvSync })
  }

  async writeStateOrThrow(state: DeepReadonly<LocalCollectionsState>): Promise<void> {
    throwUnlessSaved(await this.writeState(state))
  }

  async writeSyncsOrThrow(tvSync: DeepReadonly<LocalCollectionsState>['tvSync']): Promise<void> {
    throwUnlessSaved(await this.storage.atomicWrite(SYNCS_KEY, tvSync, isObject))
  }

  /**
   * Runs one task after another. A task must not call `runExclusive` again: the inner task would wait forever for the
   * end of the outer task.
   */
  runExclusive<T>(task: () => Promise<T>): Promise<T> {
    return this.queue.run(task)
  }
}

function throwUnlessSaved(isSaved: boolean): void {
  if (!isSaved) throw new Error("Orvella couldn't save your collection changes. Try again.")
}

export const ownPropertyOrNull = <T>(record: Readonly<Record<string, T>>, key: string): T | null =>
  Object.hasOwn(record, key) ? (record[key] ?? null) : null
