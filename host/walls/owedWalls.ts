import { isDeepStrictEqual } from 'node:util'
import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'
import type { WallChanges } from './wallChanges'

const KNOWN_KEY = 'wallCloudSync.knownWallIds'
const OWED_KEY = 'accountOwedWalls'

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

const nothing: DeepReadonly<Owed> = { changed: [], deleted: [], deletedScenes: [] }

/** Stores on disk which walls each user's account has, and which changes still have to be sent to it. */
export class OwedWalls {
  constructor(private readonly storage: AtomicStorageService) {}

  /**
   * The ids of all walls that the user's account has ever had at a sync. If such a wall is on this computer, but no
   * longer on the account, another device has deleted it.
   */
  knownWallIds(userId: string): readonly string[] {
    const known = this.storage.view<Known>(KNOWN_KEY, 'object')
    return (known?.userId === userId ? known.ids : known?.others?.[userId]) ?? []
  }

  /**
   * The user of the last sync. Null if there was no sync yet, or if the last sync was done by an earlier version of
   * Orvella, which didn't store the user.
   */
  lastSyncedUser(): string | null {
    return this.storage.view<Known>(KNOWN_KEY, 'object')?.userId ?? null
  }

  /** Records that the user has synced, and that their account has these walls. */
  noteSync(userId: string, wallIds: readonly string[]): void {
    const last = this.storage.view<Known>(KNOWN_KEY, 'object')
    const { [userId]: _, ...others } = { ...last?.others, ...(last && { [last.userId]: last.ids }) }
    const known = { userId, ids: [...new Set([...this.knownWallIds(userId), ...wallIds])], others }
    if (!isDeepStrictEqual(known, last)) void this.storage.atomicWrite(KNOWN_KEY, known, 'object')
  }

  owedChanges(userId: string): WallChanges {
    return this.of(userId)
  }

  /** Adds changes to those that still have to be sent to the account. */
  addOwedChanges(userId: string, { changed, deleted }: WallChanges): void {
    const owed = this.of(userId)
    const without = (ids: readonly string[], others: readonly string[]) =>
      ids.filter((id) => !others.includes(id))
    this.replaceOwedChanges(userId, {
      changed: [...without(owed.changed, [...changed, ...deleted]), ...changed],
      deleted: [...without(owed.deleted, [...changed, ...deleted]), ...deleted],
    })
  }

  replaceOwedChanges(userId: string, { changed, deleted }: WallChanges): void {
    this.write(userId, { ...this.of(userId), changed, deleted })
  }

  owesSceneDeletion(userId: string, sceneId: string): boolean {
    return this.of(userId).deletedScenes.includes(sceneId)
  }

  setSceneDeletionOwed(userId: string, sceneId: string, isOwed: boolean): void {
    const owed = this.of(userId)
    const others = owed.deletedScenes.filter((id) => id !== sceneId)
    this.write(userId, { ...owed, deletedScenes: isOwed ? [...others, sceneId] : others })
  }

  private of(userId: string): DeepReadonly<Owed> {
    return this.all()[userId] ?? nothing
  }

  private write(userId: string, owed: DeepReadonly<Owed>): void {
    const { [userId]: _, ...others } = this.all()
    const isOwed = Object.values(owed).some((ids) => ids.length > 0)
    void this.storage.atomicWrite(OWED_KEY, isOwed ? { ...others, [userId]: owed } : others, 'object')
  }

  private all(): DeepReadonly<Record<string, Owed>> {
    return this.storage.view<Record<string, Owed>>(OWED_KEY, 'object') ?? {}
  }
}
