import { readFile } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { Scene, SceneItem } from '../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../shared/bridge/settings'
import { messageOf } from '../../shared/messageOf'
import { SerialQueue } from '../../shared/serialQueue'
import type { TvKey } from '../../shared/tvKeys'
import { AccountRefusal, type AccountClient } from '../account/accountClient'
import { AccountList } from '../account/accountList'
import type { RemoteWalls, ScenePayload, ScenePayloadPiece } from '../account/accountPayloads'
import { signedInUserId, SignedOutMeanwhile, assertStillSignedIn } from '../account/signedInUser'
import { hasUnsentEdit, type FindSource } from '../scenes/cloudScene'
import { isOwnOrUnowned } from '../scenes/sceneOwner'
import type { SceneService } from '../scenes/sceneService'
import { replaceTvKeys, createTvKeyTranslator, type ReplaceTvKey } from '../scenes/replaceTvKeys'
import type { AppSettingsService } from '../storage/appSettingsService'
import { idIfSafeFolderName } from '../storage/folderId'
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
import { hasSamePieces } from '../scenes/piecesWithTvs'
import type { RecentSends } from './recentSends'

const RETRY_PAUSES_MS = [1_000, 5_000, 25_000, 125_000]

interface Services {
  cloud: AccountClient
  settings: AppSettingsService
  scenes: SceneService
  recentSends: RecentSends
  automations: { changeReferencedId(kind: 'wall', oldId: string, newId: string): Promise<void> }
  owed: OwedWalls
  /** Returns a function that finds where this computer has got the pieces of a scene from. */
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
 * Keeps the signed-in user's walls and their scenes the same on this computer and on the account. All requests run in
 * one queue. Sends nothing while nobody is signed in.
 */
export class WallCloudSync {
  private readonly queue = new SerialQueue()
  private readonly accountWalls: AccountList<AccountWalls, Wall>
  /**
   * The scenes that were deleted on this computer since Orvella has started, by their ids. Another computer may send
   * such a scene to the account again, because it got no answer the first time. This computer then deletes the scene on
   * the account once more.
   */
  private readonly deletedHere = new Map<string, Scene>()
  /** Called after this service has changed walls or scenes on this computer. */
  onChanged: () => void = () => {}

  constructor(
    private readonly services: Services,
    checkAfterMs?: number,
  ) {
    const check = () => this.push((userId) => this.sendOwedWalls(userId), [])
    this.accountWalls = new AccountList(entriesOf, check, checkAfterMs)
  }

  /** Call after the user has changed their walls; `before` is the old list. */
  pushWallChanges(before: readonly Wall[]): Promise<void> {
    const { cloud, owed, settings } = this.services
    const user = cloud.getSessionUser()
    const changes = wallChangesOf(before, settings.current().walls)
    if (user) owed.addOwedChanges(user.id, changes)
    this.accountWalls.resetRetries()
    this.accountWalls.overruleOtherDevices([...changes.changed, ...changes.deleted])
    // `push` doesn't repeat the request if it fails, because `accountWalls` does.
    return this.push((userId) => this.sendOwedWalls(userId), [])
  }

  async pushScene(sceneId: string): Promise<void> {
    const { cloud, owed, scenes } = this.services
    this.deletedHere.delete(sceneId)
    const user = cloud.getSessionUser()
    if (user) {
      owed.setSceneDeletionOwed(user.id, sceneId, false)
      // Stores the scene's owner before the request, because another user may be signed in when the account answers.
      await scenes.synced.setMissingOwners(user.id, ({ id }) => id === sceneId).catch(warn)
    }
    return this.push((userId) => this.sendScene(userId, sceneId))
  }

  /**
   * Deletes a scene from the signed-in user's account. Does nothing for a scene of another user, because that user's
   * account keeps it.
   */
  async deleteSceneOnAccount(scene: Scene): Promise<void> {
    const { cloud, owed } = this.services
    const { id } = scene
    const user = cloud.getSessionUser()
    if (!user || !isOwnOrUnowned(scene, user.id)) return
    this.deletedHere.set(id, { ...scene, owner: user.id })
    owed.setSceneDeletionOwed(user.id, id, true)
    return this.push((userId) => this.deleteOnAccount(userId, id))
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
    await this.queue.idle()
    await this.accountWalls.settled()
  }

  /**
   * Changes a TV's key in all walls, scenes and recent sends. For example, a TV that was added by its address gets a
   * new key when its device id is known.
   */
  async changeTvKey(from: TvKey, to: TvKey): Promise<void> {
    const { settings, scenes, recentSends } = this.services
    const newKeyOf = (tvKey: TvKey) => (tvKey === from ? to : tvKey)
    const { walls } = settings.current()
    await settings.replaceWalls(
      walls.map((wall) => ({ ...wall, panels: replaceTvKeys(wall.panels, newKeyOf) })),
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
      const isFinal = error instanceof AccountRefusal && error.status >= 400 && error.status < 500
      if (next && !isFinal) void pause(next, null, { ref: false }).then(() => this.push(work, others))
    })
  }

  private async runWhileSignedIn<T>(work: (userId: string) => Promise<T>): Promise<T | null> {
    const { cloud, scenes, owed } = this.services
    const userId = signedInUserId(cloud)
    if (!userId) return null
    return this.queue
      .run(async () => {
        assertStillSignedIn(cloud, userId)
        const lastUser = owed.lastSyncedUser()
        // Earlier versions stored no owners of scenes, so synced scenes without an owner belong to the user of the last
        // sync.
        if (lastUser)
          await scenes.synced.setMissingOwners(lastUser, ({ cloudSyncedAt }) => Boolean(cloudSyncedAt))
        else await scenes.synced.markNotUploaded(({ owner }) => !owner)
        if (lastUser !== userId) owed.noteSync(userId, [])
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
          scenes.wallScenes().some((one) => isOwnOrUnowned(one, userId) && one.cloudSyncedAt)),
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
        lostScenes = await scenes.synced.markNotUploaded((scene) => isLost(scene) && hasWall(walls, scene))
        assertStillSignedIn(cloud, userId)
        return this.toAccountWalls(userId, await cloud.replaceWalls(walls))
      },
    })
    const meanwhile = wallChangesOf(asked, settings.current().walls)
    owed.noteAnswered(userId, (id) => this.accountWalls.isConfirmed(id))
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
    owed.noteSync(userId, idsOf(account.walls))
    if (duplicates.size > 0) return void (await this.syncBothWays(userId))
    for (const scene of lostScenes) {
      if (hasWall(account.walls, scene)) await this.sendScene(userId, scene.id).catch(logIfRefused)
    }
  }

  private async syncBothWays(userId: string): Promise<{ walls: number; scenes: number }> {
    await this.services.scenes.synced.setMissingOwners(userId, ({ wallId }) => Boolean(wallId))
    const account = await this.syncWalls(userId)
    await this.syncScenes(userId, account)
    return { walls: account.walls.length, scenes: account.scenes.length }
  }

  /** Adds this computer's new walls and changes to the account's walls, and stores the result on both sides. */
  private async syncWalls(userId: string): Promise<AccountWalls> {
    const { automations, owed, scenes, settings, recentSends } = this.services
    const known = owed.knownWallIds(userId)
    const { account, meanwhile, duplicates } = await this.sendWalls(userId, (id) => !known.includes(id))
    for (const [from, to] of duplicates) {
      await scenes.moveToWall(from, to, userId)
      await automations.changeReferencedId('wall', from, to)
    }
    const { walls } = settings.current()
    const stored = applyWallChanges(meanwhile, walls, account.walls)
    owed.noteSync(userId, idsOf(account.walls))
    if (!isDeepStrictEqual(stored, walls)) {
      await settings.replaceWalls(stored)
      const gone = idsOf(walls).filter((id) => !idsOf(stored).includes(id))
      for (const id of gone) await recentSends.removeForWall(id)
      this.onChanged()
    }
    return account
  }

  private async syncScenes(userId: string, account: AccountWalls): Promise<void> {
    const { cloud, scenes, readSources } = this.services
    let hasChanged = false
    const noteChange = () => (hasChanged = true)
    try {
      for (const scene of scenes.wallScenes().filter((one) => isOwnOrUnowned(one, userId))) {
        assertStillSignedIn(cloud, userId)
        await this.syncStoredScene(userId, account, scene, noteChange)
      }
      const findSource = await readSources()
      for (const remote of account.scenes)
        await this.syncAccountScene(userId, account, remote, findSource, noteChange)
    } finally {
      if (hasChanged) this.onChanged()
    }
  }

  /** Sends a scene that the account lacks, or removes it here if another device has deleted it or its wall. */
  private async syncStoredScene(
    userId: string,
    account: AccountWalls,
    scene: Scene,
    noteChange: () => void,
  ): Promise<void> {
    const { scenes, settings } = this.services
    const { id } = scene
    const isWallGone = !hasWall(settings.current().walls, scene)
    const isOnAccount = account.scenes.some((remote) => remote.id === id)
    if (!isWallGone && (isOnAccount || !hasWall(account.walls, scene))) return
    if (await scenes.synced.removeDeletedElsewhere(id, isWallGone)) noteChange()
    else await this.sendScene(userId, id).catch(logIfRefused)
  }

  /**
   * Stores a scene of the account on this computer. If the user has deleted the scene here, or has removed it from its
   * wall, deletes it on the account instead.
   */
  private async syncAccountScene(
    userId: string,
    account: AccountWalls,
    remote: ScenePayload,
    findSource: FindSource,
    noteChange: () => void,
  ): Promise<void> {
    const { cloud, scenes, owed } = this.services
    const pieces = remote.tvs ?? []
    if (!idIfSafeFolderName(remote.id) || !idsOf(account.walls).includes(remote.wallId)) return
    // Skips a scene without pieces. Such scenes are never sent, so the answer is incomplete.
    if (pieces.length === 0) return
    // Skips scenes of other users, because earlier versions also sent them to this account.
    if (!isOwnOrUnowned(scenes.get(remote.id) ?? {}, userId)) return
    assertStillSignedIn(cloud, userId)
    const tvs = replaceTvKeys(pieces, this.createLocalKeyTranslator())
    const deleted = this.deletedHere.get(remote.id)
    // True if a scene that was deleted here is on the account again. It is then deleted once more. If its name or art is
    // different, another computer has changed it, so it stays.
    const isBack =
      deleted?.owner === userId && deleted.name === remote.name && hasSamePieces(sentItems(deleted), tvs)
    const isDeleted = () => isBack || owed.owesSceneDeletion(userId, remote.id)
    const scene = isDeleted()
      ? null
      : await scenes.synced.putFromCloud({ ...remote, tvs, owner: userId }, findSource)
    if (scene) noteChange()
    // The user may have deleted the scene while it was being stored.
    if (scene && isDeleted()) await scenes.remove(remote.id)
    else if (!scene) await this.deleteOnAccount(userId, remote.id).catch(logIfRefused)
    else if (hasUnsentEdit(scene) || !isDeepStrictEqual(tvs, pieces)) {
      await this.sendScene(userId, remote.id).catch(logIfRefused)
    }
  }

  private async sendScene(userId: string, sceneId: string): Promise<void> {
    const { cloud, scenes } = this.services
    const sentAt = new Date().toISOString()
    const scene = scenes.get(sceneId)
    const payload = scene && isOwnOrUnowned(scene, userId) && (await asPayload(scene))
    if (!payload || payload.tvs.length === 0) return
    const send = () => {
      assertStillSignedIn(cloud, userId)
      return cloud.saveScene(payload)
    }
    const stored = await send().catch(async (error: unknown) => {
      if (!/foreign key|wall/i.test(messageOf(error))) throw error
      // Sends the scene's wall first, because the account may not have it yet.
      await this.sendOwedWalls(userId, payload.wallId)
      return send()
    })
    assertStillSignedIn(cloud, userId)
    // An answer without pieces doesn't come from the account, but perhaps from the login page of a hotel's network. The
    // next `reconcile` sends the scene again.
    if (!Array.isArray(stored?.tvs)) return warn(new Error("The account didn't confirm a scene"))
    await scenes.synced.markSynced(sceneId, stored.tvs, sentAt)
  }

  private async deleteOnAccount(userId: string, sceneId: string): Promise<void> {
    const { cloud, owed } = this.services
    assertStillSignedIn(cloud, userId)
    await cloud.deleteScene(sceneId)
    owed.setSceneDeletionOwed(userId, sceneId, false)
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
      walls: asStored.map((wall) => ({ ...wall, panels: replaceTvKeys(wall.panels, toLocalKey) })),
      scenes,
    }
  }

  /** Returns a function that gives the key that a TV has on this computer. */
  private createLocalKeyTranslator(): ReplaceTvKey {
    return createTvKeyTranslator(this.services.settings.current().tv.selectedTVs)
  }
}

const entriesOf = ({ walls }: AccountWalls) => new Map(walls.map((wall) => [wall.id, wall]))

const hasWall = (walls: readonly Wall[], { wallId }: Scene) => walls.some(({ id }) => id === wallId)

const warn = (error: unknown): void => console.warn(`[WallSync] ${messageOf(error)}`)

/** Logs that the account has refused a scene, so that the other scenes are still sent. Other errors are thrown. */
function logIfRefused(error: unknown): void {
  if (!(error instanceof AccountRefusal)) throw error
  warn(error)
}

type SentItem = SceneItem & { contentId: string }

/** Leaves out items whose art was never sent to the TV. */
const sentItems = ({ items }: Scene): SentItem[] =>
  items.filter((item): item is SentItem => Boolean(item.contentId))

async function asPayload(scene: Scene): Promise<ScenePayload | null> {
  const { id, wallId, name, createdAt, shownAt } = scene
  if (!wallId) return null
  const tvs = await Promise.all(sentItems(scene).map(asPiece))
  return { id, wallId, name, tvs, createdAt, shownAt }
}

async function asPiece(item: SentItem): Promise<ScenePayloadPiece> {
  const { tvKey, contentId, categoryId, version, thumb, thumbUrl } = item
  const thumbBase64 = !thumbUrl && thumb ? await readFile(thumb, 'base64').catch(() => null) : null
  return {
    tvKey,
    contentId,
    categoryId,
    version: version || undefined,
    ...(thumbUrl ? { thumbUrl } : thumbBase64 && { thumbBase64 }),
  }
}
