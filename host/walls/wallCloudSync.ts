import { setTimeout as pause } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { Scene } from '../../shared/bridge/scenesAndWalls'
import type { SessionUser, Wall } from '../../shared/bridge/settings'
import { messageOf } from '../../shared/messageOf'
import { SerialQueue } from '../../shared/serialQueue'
import type { TvKey } from '../../shared/tvKeys'
import { AccountRefusal, type AccountClient } from '../account/accountClient'
import { AccountList } from '../account/accountList'
import type { RemoteWalls, ScenePayload } from '../account/accountPayloads'
import { userIdIfHasToken, SignedOutMeanwhile, assertStillSignedIn } from '../account/signedInUser'
import type { FindSource } from '../scenes/cloudScene'
import { isOwnOrUnowned } from '../scenes/sceneOwner'
import type { SceneService } from '../scenes/sceneService'
import {
  withTvKeysReplacedAndUnique,
  createTvKeyTranslator,
  type ReplaceTvKey,
} from '../tv/withTvKeysReplacedAndUnique'
import type { AppSettingsService } from '../storage/appSettingsService'
import { normalizeSettings } from '../storage/settingsRecord'
import type { OwedWalls } from './owedWalls'
import {
  idsOf,
  applyWallChanges,
  mapDuplicateWallsToAccount,
  wallChangesOf,
  filterWallChanges,
  type WallChanges,
} from './wallChanges'
import type { RecentSends } from './recentSends'
import { includesWallOfScene, WallSceneSync } from './wallSceneSync'

const RETRY_PAUSES_MS = [1_000, 5_000, 25_000, 125_000]

interface Services {
  cloud: AccountClient
  settings: AppSettingsService
  scenes: SceneService
  recentSends: RecentSends
  automations: { changeReferencedId(kind: 'wall', oldId: string, newId: string): Promise<void> }
  owed: OwedWalls
  /** Returns a function that finds the original picture of a piece, if this computer has sent the piece. */
  readSources(): Promise<FindSource>
}

interface AccountWalls {
  /** The walls as the account stores them. */
  asStored: Wall[]
  /** The same walls, with the keys that the TVs have on this computer. */
  walls: Wall[]
  scenes: ScenePayload[]
}

interface SentWalls {
  account: AccountWalls
  /** What the user has changed since the walls were sent. */
  meanwhile: WallChanges
  /**
   * Scenes that the account has deleted together with their walls. These walls are on the account again, so their
   * scenes have to be sent again too.
   */
  lostScenes: Scene[]
  /**
   * Walls that weren't sent, because their TVs hang on another wall. Maps the id of each of these walls to the id of
   * the other wall.
   */
  duplicates: Map<string, string>
}

/**
 * Keeps the signed-in user's walls and their scenes the same on this computer and on the account. Runs all requests in
 * one queue, also those of `WallSceneSync`. Sends nothing while no user is signed in.
 */
export class WallCloudSync {
  private readonly queue = new SerialQueue()
  private readonly accountWalls: AccountList<AccountWalls, Wall>
  private readonly sceneSync: WallSceneSync
  /** Called after this service has changed walls or scenes on this computer. */
  onChanged: () => void = () => {}

  constructor(
    private readonly services: Services,
    checkAfterMs?: number,
  ) {
    const check = () => this.push((userId) => this.sendOwedWalls(userId), [])
    this.accountWalls = new AccountList(entriesOf, check, checkAfterMs)
    this.sceneSync = new WallSceneSync(services, {
      sendWall: (userId, wallId) => this.sendOwedWalls(userId, wallId),
      onChanged: () => this.onChanged(),
    })
  }

  /**
   * Earlier versions of Orvella didn't store whose account the synced walls are on. Call this at the start, before
   * another user can sign in, so that these walls are recorded as those of the last user.
   */
  assignOldWallsToLastUser(user: SessionUser | null): void {
    if (user) this.services.owed.addUserToRecordOfEarlierVersion(user.id)
  }

  /** Sends the differences between `before` and this computer's present walls to the account. */
  pushWallChanges(before: readonly Wall[]): Promise<void> {
    const { cloud, owed, settings } = this.services
    const user = cloud.getSessionUser()
    const changes = wallChangesOf(before, settings.current().walls)
    if (user) owed.addOwedChanges(user.id, changes)
    this.accountWalls.resetRetries()
    this.accountWalls.overruleOtherDevices([...changes.changed, ...changes.deleted])
    // With `[]`, `push` doesn't repeat a failed request, because `accountWalls` does.
    return this.push((userId) => this.sendOwedWalls(userId), [])
  }

  /** Sends a saved scene to the account. Never rejects: a failed request is repeated in the background. */
  async pushScene(sceneId: string): Promise<void> {
    await this.sceneSync.cancelDeletionAndSetOwner(sceneId)
    return this.push((userId) => this.sceneSync.sendScene(userId, sceneId))
  }

  /**
   * Deletes a scene from the signed-in user's account. Does nothing for a scene of another user, because that user's
   * account keeps it.
   */
  async deleteSceneOnAccount(scene: Scene): Promise<void> {
    if (!this.sceneSync.oweDeletionUnlessOfOtherUser(scene)) return
    return this.push((userId) => this.sceneSync.deleteOnAccount(userId, scene.id))
  }

  /**
   * Syncs in both directions. Returns how many walls and scenes the account has. Null if nobody is signed in, or if the
   * user signs out meanwhile.
   */
  reconcile(): Promise<{ walls: number; scenes: number } | null> {
    return this.runWhileSignedIn((userId) => this.syncBothWays(userId))
  }

  /** Resolves when all requested syncs and the checks after them have ended. */
  async settled(): Promise<void> {
    await this.queue.waitForTasksQueuedSoFar()
    await this.accountWalls.waitForLastCheck()
  }

  /**
   * Changes a TV's key in all walls, scenes and recent sends on this computer. For example, a TV that was added by its
   * address gets a new key when its device id is known.
   */
  async changeTvKey(from: TvKey, to: TvKey): Promise<void> {
    const { settings, scenes, recentSends } = this.services
    const newKeyOf = (tvKey: TvKey) => (tvKey === from ? to : tvKey)
    const { walls } = settings.current()
    await settings.replaceWalls(
      walls.map((wall) => ({ ...wall, panels: withTvKeysReplacedAndUnique(wall.panels, newKeyOf) })),
    )
    await scenes.replaceTvKeys(newKeyOf)
    await recentSends.replaceTvKeys(newKeyOf)
    this.onChanged()
  }

  /**
   * Sends changes to the account. A failed request is logged, and repeated after each of the `pauses`, unless the
   * account has refused it. The next `reconcile` sends what the account still lacks.
   */
  private async push(work: (userId: string) => Promise<unknown>, pauses = RETRY_PAUSES_MS): Promise<void> {
    await this.runWhileSignedIn(work).catch((error: unknown) => {
      warn(error)
      const [next, ...others] = pauses
      const isFinal = error instanceof AccountRefusal && error.isFinal
      if (next && !isFinal) void pause(next, null, { ref: false }).then(() => this.push(work, others))
    })
  }

  private async runWhileSignedIn<T>(work: (userId: string) => Promise<T>): Promise<T | null> {
    const { cloud, scenes, owed } = this.services
    const userId = userIdIfHasToken(cloud)
    if (!userId) return null
    return this.queue
      .run(async () => {
        assertStillSignedIn(cloud, userId)
        const lastUser = owed.lastSyncedUserId()
        // Earlier versions stored no owners of scenes, so synced scenes without an owner belong to the user of the last
        // sync.
        if (lastUser)
          await scenes.synced.setMissingOwners(lastUser, ({ cloudSyncedAt }) => Boolean(cloudSyncedAt))
        else await scenes.synced.markNotUploaded(({ owner }) => !owner)
        if (lastUser !== userId) owed.storeSyncedUserAndWalls(userId, [])
        return work(userId)
      })
      .catch((error: unknown) => {
        if (error instanceof SignedOutMeanwhile) return null
        throw error
      })
  }

  /**
   * Applies only this computer's changes to the account's walls, because other devices change them too. The changes
   * stay owed until a later check finds them on the account. A wall that the account lacks is also sent if `isNew`
   * returns true for it.
   */
  private async sendWalls(userId: string, isNew: (wallId: string) => boolean): Promise<SentWalls> {
    const { cloud, owed, scenes, settings } = this.services
    let asked: Wall[] = []
    let duplicates = new Map<string, string>()
    let lostScenes: Scene[] = []
    const account = await this.accountWalls.editOnAccount(userId, {
      read: async () => {
        assertStillSignedIn(cloud, userId)
        return this.toAccountWalls(userId, await cloud.getWalls({ requireList: true }))
      },
      deletesAll: (account) =>
        (account.walls.length === 0 && settings.current().walls.length > 0) ||
        (account.scenes.length === 0 &&
          scenes.wallScenesOfAllUsers().some((one) => isOwnOrUnowned(one, userId) && one.cloudSyncedAt)),
      edit: (account) => {
        asked = settings.current().walls
        const missing = idsOf(asked).filter((id) => !idsOf(account.walls).includes(id) && isNew(id))
        if (missing.length > 0) owed.addOwedChanges(userId, { changed: missing, deleted: [] })
        this.accountWalls.overruleOtherDevices(missing)
        const isNewer = (id: string) => this.accountWalls.isChangedByOthers(id, entriesOf(account).get(id))
        const changes = filterWallChanges(owed.owedChanges(userId), (id) => !isNewer(id))
        const all = applyWallChanges(changes, asked, account.walls)
        duplicates = mapDuplicateWallsToAccount(all, account.walls)
        const walls = all.filter(({ id }) => !duplicates.has(id))
        return isDeepStrictEqual(walls, account.asStored) ? null : { ...account, walls }
      },
      write: async ({ walls }, account) => {
        // If another device has deleted a wall, the account has deleted the wall's scenes too.
        const isLost = (scene: Scene) =>
          isOwnOrUnowned(scene, userId) && !idsOf(account.walls).includes(scene.wallId!)
        lostScenes = await scenes.synced.markNotUploaded(
          (scene) => isLost(scene) && includesWallOfScene(walls, scene),
        )
        assertStillSignedIn(cloud, userId)
        return this.toAccountWalls(userId, await cloud.replaceWalls(walls))
      },
    })
    const meanwhile = wallChangesOf(asked, settings.current().walls)
    owed.noteAllOnAccount(userId, (id) => this.accountWalls.isSafeFromAccidentalUndo(id))
    owed.addOwedChanges(userId, meanwhile)
    return { account, meanwhile, lostScenes, duplicates }
  }

  /**
   * Sends the user's changes. This computer's walls stay as they are, unless some of them turn out to be duplicates.
   * `needed` is the id of a wall that is added if the account lacks it.
   */
  private async sendOwedWalls(userId: string, needed?: string): Promise<void> {
    const { owed } = this.services
    if (!needed && !Object.values(owed.owedChanges(userId)).some((ids) => ids.length > 0)) return
    const { account, lostScenes, duplicates } = await this.sendWalls(userId, (id) => id === needed)
    owed.storeSyncedUserAndWalls(userId, idsOf(account.walls))
    if (duplicates.size > 0) return void (await this.syncBothWays(userId))
    await this.sceneSync.sendLostScenes(userId, lostScenes, account.walls)
  }

  private async syncBothWays(userId: string): Promise<{ walls: number; scenes: number }> {
    await this.services.scenes.synced.setMissingOwners(userId, ({ wallId }) => Boolean(wallId))
    const account = await this.syncWalls(userId)
    await this.sceneSync.syncBothWays(userId, account)
    return { walls: account.walls.length, scenes: account.scenes.length }
  }

  /** Adds this computer's new walls and changes to the account's walls, and stores the result on both sides. */
  private async syncWalls(userId: string): Promise<AccountWalls> {
    const { automations, owed, scenes, settings, recentSends } = this.services
    const known = owed.wallIdsEverSynced(userId)
    const { account, meanwhile, duplicates } = await this.sendWalls(userId, (id) => !known.includes(id))
    for (const [from, to] of duplicates) {
      await scenes.moveScenesToWall(from, to, userId)
      await automations.changeReferencedId('wall', from, to)
    }
    const { walls } = settings.current()
    const stored = applyWallChanges(meanwhile, walls, account.walls)
    owed.storeSyncedUserAndWalls(userId, idsOf(account.walls))
    if (!isDeepStrictEqual(stored, walls)) {
      await settings.replaceWalls(stored)
      const gone = idsOf(walls).filter((id) => !idsOf(stored).includes(id))
      for (const id of gone) await recentSends.removeForWall(id)
      this.onChanged()
    }
    return account
  }

  private toAccountWalls(userId: string, { walls, scenes }: RemoteWalls): AccountWalls {
    assertStillSignedIn(this.services.cloud, userId)
    // Fields that are missing in the answer keep their local values.
    const here = this.services.settings.current().walls
    const whole = walls.map((wall) => ({ ...here.find(({ id }) => id === wall.id), ...wall }))
    const asStored = normalizeSettings({ walls: whole }).walls
    const toLocalKey = this.createLocalKeyTranslator()
    return {
      asStored,
      walls: asStored.map((wall) => ({
        ...wall,
        panels: withTvKeysReplacedAndUnique(wall.panels, toLocalKey),
      })),
      scenes,
    }
  }

  /** Returns a function that gives the key that a TV has on this computer. */
  private createLocalKeyTranslator(): ReplaceTvKey {
    return createTvKeyTranslator(this.services.settings.current().tv.selectedTVs)
  }
}

const entriesOf = ({ walls }: AccountWalls) => new Map(walls.map((wall) => [wall.id, wall]))

const warn = (error: unknown): void => console.warn(`[WallSync] ${messageOf(error)}`)
