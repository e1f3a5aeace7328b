import { isDeepStrictEqual } from 'node:util'
import { OwedRecords } from '../account/owedRecords'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import { filterWallChanges, type WallChanges } from './wallChanges'

const KNOWN_KEY = 'wallCloudSync.knownWallIds'

interface Known {
  /** The user of the last sync. */
  userId: string
  ids: string[]
  /** For each user who was signed in before, by user id: the ids of the walls that this user's account has had. */
  others?: Record<string, string[]>
}

interface Owed extends WallChanges {
  /**
   * The ids of scenes that still have to be deleted on the account, because they were deleted on this computer or no
   * longer belong to a wall.
   */
  deletedScenes: string[]
}

/** Stores on disk which walls each user's account has, and which changes still have to be sent to it. */
export class OwedWalls {
  private readonly records: OwedRecords<Owed>

  constructor(private readonly storage: AtomicStorageService) {
    const nothing = { changed: [], deleted: [], deletedScenes: [] }
    this.records = new OwedRecords<Owed>(storage, 'accountOwedWalls', nothing)
  }

  /**
   * The ids of all walls that the user's account has ever had at a sync. If such a wall is on this computer, but no
   * longer on the account, another device has deleted it.
   */
  wallIdsEverSynced(userId: string): readonly string[] {
    const known = this.storage.view<Known>(KNOWN_KEY, 'object')
    return (known?.userId === userId ? known.ids : known?.others?.[userId]) ?? []
  }

  /**
   * The user of the last sync. Null if there was no sync yet, or if an earlier version of Orvella did the last sync and
   * its user has signed out since.
   */
  lastSyncedUserId(): string | null {
    return this.storage.view<Known>(KNOWN_KEY, 'object')?.userId ?? null
  }

  /**
   * Earlier versions of Orvella stored only the ids of the walls, and not their user. Call this at each start with the
   * user who was signed in last, because these walls are on that user's account.
   */
  addUserToRecordOfEarlierVersion(userId: string): void {
    const ids = this.storage.view<string[]>(KNOWN_KEY, Array.isArray)
    if (ids) void this.storage.atomicWrite(KNOWN_KEY, { userId, ids }, 'object')
  }

  /** Records that the user has synced, and that their account has these walls. */
  storeSyncedUserAndWalls(userId: string, wallIdsOnAccount: readonly string[]): void {
    const last = this.storage.view<Known>(KNOWN_KEY, 'object')
    const { [userId]: _, ...others } = { ...last?.others, ...(last && { [last.userId]: last.ids }) }
    const known = {
      userId,
      ids: [...new Set([...this.wallIdsEverSynced(userId), ...wallIdsOnAccount])],
      others,
    }
    if (!isDeepStrictEqual(known, last)) void this.storage.atomicWrite(KNOWN_KEY, known, 'object')
  }

  owedChanges(userId: string): WallChanges {
    return this.records.read(userId)
  }

  /** Adds changes to those that still have to be sent to the account. */
  addOwedChanges(userId: string, { changed, deleted }: WallChanges): void {
    const without = (ids: readonly string[], others: readonly string[]) =>
      ids.filter((id) => !others.includes(id))
    this.records.change(userId, (owed) => ({
      ...owed,
      changed: [...without(owed.changed, [...changed, ...deleted]), ...changed],
      deleted: [...without(owed.deleted, [...changed, ...deleted]), ...deleted],
    }))
  }

  /**
   * Records that the account has all changes. Another device may still undo a change by accident, if it sends an older
   * version of the wall. Changes for which `isSafeFromAccidentalUndo` returns false are then sent again.
   */
  noteAllOnAccount(userId: string, isSafeFromAccidentalUndo: (wallId: string) => boolean): void {
    const { changed, deleted } = filterWallChanges(
      this.owedChanges(userId),
      (id) => !isSafeFromAccidentalUndo(id),
    )
    this.records.replaceFieldsAfterAnswer(userId, {
      missing: { changed: [], deleted: [] },
      missingOrAtRisk: { changed, deleted },
    })
  }

  owesSceneDeletion(userId: string, sceneId: string): boolean {
    return this.records.read(userId).deletedScenes.includes(sceneId)
  }

  setSceneDeletionOwed(userId: string, sceneId: string, isOwed: boolean): void {
    this.records.change(userId, (owed) => {
      const others = owed.deletedScenes.filter((id) => id !== sceneId)
      return { ...owed, deletedScenes: isOwed ? [...others, sceneId] : others }
    })
  }
}
