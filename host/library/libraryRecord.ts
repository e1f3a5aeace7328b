import type { CollectionState, TvSyncStatus } from '../../shared/bridge/library'
import { SerialQueue } from '../../shared/serialQueue'
import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'
import { isObject } from '../../shared/jsonObject'

const STORAGE_KEY = 'localCollectionsState'
/** Apart from the collections: a sync writes it for each picture, and they can hold thousands of files. */
const SYNCS_KEY = 'collectionTvSyncs'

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
 * What this computer remembers of all collections. Whoever changes it does so inside `runExclusive`, and never changes what `readState` has answered, since the store holds that very object.
 */
export class LibraryRecord {
  private readonly queue = new SerialQueue()

  constructor(private readonly storage: AtomicStorageService) {}

  readState(): DeepReadonly<LocalCollectionsState> {
    const stored = this.storage.view<LocalCollectionsState>(STORAGE_KEY)
    const { collections, tvSync: earlierSyncs, pendingLibraryRebase } = isObject(stored) ? stored : {}
    const tvSync = this.storage.view<LocalCollectionsState['tvSync']>(SYNCS_KEY) ?? earlierSyncs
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

  writeState({ tvSync, ...state }: DeepReadonly<LocalCollectionsState>): Promise<boolean> {
    return this.storage.atomicWriteAll({ [STORAGE_KEY]: state, [SYNCS_KEY]: tvSync })
  }

  async writeStateOrThrow(state: DeepReadonly<LocalCollectionsState>): Promise<void> {
    requireSaved(await this.writeState(state))
  }

  async writeSyncsOrThrow(tvSync: DeepReadonly<LocalCollectionsState>['tvSync']): Promise<void> {
    requireSaved(await this.storage.atomicWrite(SYNCS_KEY, tvSync, isObject))
  }

  /** A task must not queue another one: it would wait for itself. */
  runExclusive<T>(task: () => Promise<T>): Promise<T> {
    return this.queue.run(task)
  }
}

function requireSaved(isSaved: boolean): void {
  if (!isSaved) throw new Error("Orvella couldn't save your collection changes. Try again.")
}

export const ownMember = <T>(record: Readonly<Record<string, T>>, key: string): T | null =>
  Object.hasOwn(record, key) ? (record[key] ?? null) : null
