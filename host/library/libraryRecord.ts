import type { CollectionState, TvSyncStatus } from '../../shared/bridge/library'
import { SerialQueue } from '../../shared/serialQueue'
import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'
import { isObject } from '../../shared/jsonObject'

const STORAGE_KEY = 'localCollectionsState'

/** A move of the library that has begun and whose paths aren't all rewritten. Both are save folders. */
export interface PendingLibraryRebase {
  from: string
  to: string
  startedAt: string
  /** The library lies on another disk as a whole copy, and the old one may go. */
  isCopied?: boolean
}

export interface LocalCollectionsState {
  collections: Record<string, CollectionState>
  /** By collection, then by the host's key of the TV. */
  tvSync: Record<string, Record<string, TvSyncStatus>>
  pendingLibraryRebase?: PendingLibraryRebase
}

export type StoredCollection = DeepReadonly<CollectionState>

/**
 * What this computer remembers of all collections. It is one value of the store: whoever changes it does so inside
 * `runExclusive`, and never changes what `readState` has answered, since the store holds that very object.
 */
export class LibraryRecord {
  private readonly queue = new SerialQueue()

  constructor(private readonly storage: AtomicStorageService) {}

  readState(): DeepReadonly<LocalCollectionsState> {
    const stored = this.storage.view<LocalCollectionsState>(STORAGE_KEY)
    const { collections, tvSync, pendingLibraryRebase } = isObject(stored) ? stored : {}
    return {
      collections: isObject(collections) ? collections : {},
      tvSync: isObject(tvSync) ? tvSync : {},
      ...(isObject(pendingLibraryRebase) && { pendingLibraryRebase }),
    }
  }

  /** The entry of one collection, whatever its id is called. */
  readCollection(collectionId: string): StoredCollection | null {
    return ownMember(this.readState().collections, collectionId)
  }

  writeState(state: DeepReadonly<LocalCollectionsState>): Promise<boolean> {
    return this.storage.atomicWrite(STORAGE_KEY, state, isObject)
  }

  async writeStateOrThrow(state: DeepReadonly<LocalCollectionsState>): Promise<void> {
    if (!(await this.writeState(state))) {
      throw new Error("Orvella couldn't save your collection changes. Try again.")
    }
  }

  /** A task must not queue another one: it would wait for itself. */
  runExclusive<T>(task: () => Promise<T>): Promise<T> {
    return this.queue.run(task)
  }
}

export const ownMember = <T>(record: Readonly<Record<string, T>>, key: string): T | null =>
  Object.hasOwn(record, key) ? (record[key] ?? null) : null
