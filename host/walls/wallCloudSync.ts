import { readFile } from 'node:fs/promises'
import { isDeepStrictEqual } from 'node:util'
import type { Scene, SceneItem } from '../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../shared/bridge/settings'
import { messageOf } from '../../shared/messageOf'
import { SerialQueue } from '../../shared/serialQueue'
import type { PoolTvKey } from '../../shared/tvKeys'
import type { AccountCloudSyncService } from '../account/accountCloudSyncService'
import { AccountRefusal } from '../account/accountRefusal'
import type { RemoteWalls, WallSetupPayload, WallSetupTv } from '../account/records'
import { signedInUser, SignedOutMeanwhile, assertStillSignedIn } from '../account/signedInUser'
import { hasUnsentEdit, isSceneOf, type SceneService } from '../scenes/sceneService'
import type { AppSettingsService } from '../storage/appSettingsService'
import { toFolderId } from '../storage/folderId'
import { normalizeSettings } from '../storage/settingsRecord'
import type { OwedWalls } from './owedWalls'
import { idsOf, layWallChanges, renameTvs, savedKey, wallChangesOf, type NameTv } from './wallChanges'
import type { WallSetupService } from './wallSetupService'

interface Services {
  cloud: AccountCloudSyncService
  settings: AppSettingsService
  scenes: SceneService
  wallSetups: WallSetupService
  owed: OwedWalls
}

interface AccountWalls {
  /** As the account holds them. */
  held: Wall[]
  /** With each TV under the key that it has on this computer. */
  walls: Wall[]
  setups: WallSetupPayload[]
}

/**
 * Keeps the signed-in user's walls and the walls' scenes, which the account calls setups, the same here and on their
 * account. One thing at a time, in the order in which it was asked for. Signed out, nothing happens.
 */
export class WallCloudSync {
  private readonly queue = new SerialQueue()
  /** After walls or scenes here have changed by themselves. */
  onChanged: () => void = () => {}

  constructor(private readonly services: Services) {}

  /** After the user has changed their walls; `before` is the list as it was. */
  pushWalls(before: readonly Wall[]): Promise<void> {
    const { cloud, owed, settings } = this.services
    const user = cloud.getSessionUser()
    if (user) owed.noteWalls(user.id, wallChangesOf(before, settings.current().walls))
    return this.push((userId) => this.sendWalls(userId))
  }

  async pushSetup(sceneId: string): Promise<void> {
    const { cloud, owed, scenes } = this.services
    const user = cloud.getSessionUser()
    if (user) {
      owed.noteScene(user.id, sceneId, false)
      // At once: the next user may be here by the time that the account answers.
      await scenes.claim(user.id, ({ id }) => id === sceneId).catch(warn)
    }
    return this.push((userId) => this.sendScene(userId, sceneId))
  }

  /** What another user's account has stays there, and comes back here with them. */
  async deleteSetup({ id, owner }: Pick<Scene, 'id' | 'owner'>): Promise<void> {
    const { cloud, owed } = this.services
    const user = cloud.getSessionUser()
    if (!user || !isSceneOf({ owner }, user.id)) return
    owed.noteScene(user.id, id, true)
    return this.push((userId) => this.deleteThere(userId, id))
  }

  /** Brings both sides together, and answers how much the account holds. */
  reconcile(): Promise<{ walls: number; setups: number } | null> {
    return this.inTurn(async (userId) => {
      await this.services.scenes.claim(userId, ({ wallId }) => Boolean(wallId))
      const { account, added } = await this.joinWalls(userId)
      await this.joinScenes(userId, account, added)
      return { walls: account.walls.length, setups: account.setups.length }
    })
  }

  /** The account knows a saved TV under another key: it still hangs on its wall, and its scenes still show on it. */
  async followTv(from: PoolTvKey, to: PoolTvKey): Promise<void> {
    const { settings, scenes, wallSetups } = this.services
    const name = (tvKey: PoolTvKey) => (tvKey === from ? to : tvKey)
    const { walls } = settings.current()
    await settings.replaceWalls(walls.map((wall) => ({ ...wall, panels: renameTvs(wall.panels, name) })))
    await scenes.renameTvs(name)
    await wallSetups.renameTvs(name)
    this.onChanged()
  }

  /** Nobody waits for these, and what fails is made up for by the next reconcile. */
  private async push(work: (userId: string) => Promise<unknown>): Promise<void> {
    await this.inTurn(work).catch(warn)
  }

  private async inTurn<T>(work: (userId: string) => Promise<T>): Promise<T | null> {
    const { cloud, scenes, owed } = this.services
    const userId = signedInUser(cloud)
    if (!userId) return null
    return this.queue
      .run(async () => {
        assertStillSignedIn(cloud, userId)
        const lastUser = owed.lastUser()
        // Earlier versions kept no owners.
        if (lastUser) await scenes.claim(lastUser, ({ cloudSyncedAt }) => Boolean(cloudSyncedAt))
        else await scenes.forgetAccount()
        // Another account has deleted nothing: all walls here are new to it.
        if (lastUser !== userId) owed.setKnown(userId, [])
        return work(userId)
      })
      .catch((error: unknown) => {
        if (error instanceof SignedOutMeanwhile) return null
        throw error
      })
  }

  /** A phone may have changed the account's list: only what has changed here is laid over it. */
  private async sendWalls(userId: string, needed?: string): Promise<void> {
    const { owed, settings } = this.services
    const isOwed = () => Object.values(owed.walls(userId)).some((ids) => ids.length > 0)
    if (!needed && !isOwed()) return
    const account = await this.read(userId)
    const { walls } = settings.current()
    const next = layWallChanges(owed.walls(userId), walls, account.walls)
    const missing = walls.filter(({ id }) => id === needed && !idsOf(next).includes(id))
    const answer = await this.replace(userId, account, [...next, ...missing])
    // One that was deleted elsewhere stays known, or the next reconcile would take it for a new one.
    owed.setKnown(userId, [...(owed.known(userId) ?? []), ...idsOf(answer.walls)])
    owed.setWalls(userId, wallChangesOf(walls, settings.current().walls))
  }

  /** The account's walls hold, with those that are new here and whatever else its user has changed here. */
  private async joinWalls(userId: string): Promise<{ account: AccountWalls; added: string[] }> {
    const { owed, settings, wallSetups } = this.services
    const before = await this.read(userId)
    const asked = settings.current().walls
    const seen = [...(owed.known(userId) ?? []), ...idsOf(before.walls)]
    const unseen = asked.filter(({ id }) => !seen.includes(id))
    const next = layWallChanges(owed.walls(userId), asked, [...before.walls, ...unseen])
    const account = await this.replace(userId, before, next)

    const { walls } = settings.current()
    const meanwhile = wallChangesOf(asked, walls)
    const stored = layWallChanges(meanwhile, walls, account.walls)
    owed.setKnown(userId, idsOf(account.walls))
    owed.setWalls(userId, meanwhile)
    if (!isDeepStrictEqual(stored, walls)) {
      await settings.replaceWalls(stored)
      const gone = idsOf(walls).filter((id) => !idsOf(stored).includes(id))
      for (const id of gone) await wallSetups.removeForWall(id)
      this.onChanged()
    }
    return { account, added: idsOf(next).filter((id) => !idsOf(before.walls).includes(id)) }
  }

  /** `added` are walls that the account has only just got: it can't have lost their scenes. */
  private async joinScenes(userId: string, account: AccountWalls, added: readonly string[]): Promise<void> {
    const { cloud, scenes, settings, owed } = this.services
    const here = { removed: 0, put: 0 }
    try {
      for (const scene of scenes.wallScenes().filter((one) => isSceneOf(one, userId))) {
        assertStillSignedIn(cloud, userId)
        const { id, wallId, items } = scene
        const isEdited = hasUnsentEdit(scene)
        const isItsWall = (wall: Wall) => wall.id === wallId
        if (!settings.current().walls.some(isItsWall)) {
          // What was edited here and never sent outlives its wall.
          await (isEdited ? scenes.save({ id, wallId: null, items }) : scenes.remove(id))
          here.removed += 1
        } else if (account.setups.some((setup) => setup.id === id) || !account.walls.some(isItsWall)) {
          continue
        } else if (scene.cloudSyncedAt && !isEdited && !added.some((wall) => wall === wallId)) {
          await scenes.remove(id)
          here.removed += 1
        } else await this.sendScene(userId, id).catch(passOverRefusal)
      }

      for (const setup of account.setups) {
        const pieces = setup.tvs ?? []
        if (!toFolderId(setup.id) || !idsOf(account.walls).includes(setup.wallId)) continue
        // None is ever sent without a piece: the answer has left them out.
        if (pieces.length === 0) continue
        // Earlier versions sent one user's scenes to the next one's account, too.
        if (!isSceneOf(scenes.get(setup.id) ?? {}, userId)) continue
        assertStillSignedIn(cloud, userId)
        const isDeleted = () => owed.isDeleted(userId, setup.id)
        const tvs = renameTvs(pieces, this.nameHere())
        const scene = isDeleted() ? null : await scenes.putFromCloud({ ...setup, tvs, owner: userId })
        if (scene) here.put += 1
        // It may have been deleted here in this very moment.
        if (scene && isDeleted()) await scenes.remove(setup.id)
        else if (!scene) await this.deleteThere(userId, setup.id).catch(passOverRefusal)
        else if (hasUnsentEdit(scene) || !isDeepStrictEqual(tvs, pieces)) {
          await this.sendScene(userId, setup.id).catch(passOverRefusal)
        }
      }
    } finally {
      if (here.removed + here.put > 0) this.onChanged()
    }
  }

  private async sendScene(userId: string, sceneId: string): Promise<void> {
    const { cloud, scenes } = this.services
    const sentAt = new Date().toISOString()
    const scene = scenes.get(sceneId)
    const setup = scene && isSceneOf(scene, userId) && (await asPayload(scene))
    if (!setup || setup.tvs.length === 0) return
    const send = () => {
      assertStillSignedIn(cloud, userId)
      return cloud.saveWallSetup(setup)
    }
    const stored = await send().catch(async (error: unknown) => {
      if (!/foreign key|wall/i.test(messageOf(error))) throw error
      // Its wall may not have got there yet.
      await this.sendWalls(userId, setup.wallId)
      return send()
    })
    assertStillSignedIn(cloud, userId)
    // Something else has answered, such as a hotel's page: the next reconcile sends it again.
    if (!Array.isArray(stored?.tvs)) return warn(new Error("The account didn't confirm a scene"))
    await scenes.markSynced(sceneId, stored.tvs, sentAt)
  }

  /** Somebody else may have deleted it first. */
  private async deleteThere(userId: string, sceneId: string): Promise<void> {
    const { cloud, owed } = this.services
    assertStillSignedIn(cloud, userId)
    await cloud.deleteWallSetup(sceneId).catch((error: unknown) => {
      if (!(error instanceof AccountRefusal && error.status === 404)) throw error
    })
    owed.noteScene(userId, sceneId, false)
  }

  private async read(userId: string): Promise<AccountWalls> {
    return this.asHere(userId, await this.services.cloud.getWalls({ requireList: true }))
  }

  private async replace(userId: string, account: AccountWalls, walls: Wall[]): Promise<AccountWalls> {
    if (isDeepStrictEqual(walls, account.held)) return account
    return this.asHere(userId, await this.services.cloud.replaceWalls(walls))
  }

  private asHere(userId: string, { walls, setups }: RemoteWalls): AccountWalls {
    assertStillSignedIn(this.services.cloud, userId)
    // What an answer leaves out of a wall stays as it is here.
    const here = this.services.settings.current().walls
    const whole = walls.map((wall) => ({ ...here.find(({ id }) => id === wall.id), ...wall }))
    const held = normalizeSettings({ walls: whole }).walls
    const name = this.nameHere()
    return { held, walls: held.map((wall) => ({ ...wall, panels: renameTvs(wall.panels, name) })), setups }
  }

  private nameHere(): NameTv {
    return savedKey(this.services.settings.current().tv.selectedTVs)
  }
}

const warn = (error: unknown): void => console.warn(`[WallSync] ${messageOf(error)}`)

/** One scene that the account won't have must not keep the others from it. */
function passOverRefusal(error: unknown): void {
  if (!(error instanceof AccountRefusal)) throw error
  warn(error)
}

/** Pieces that their TVs don't have yet wait here. */
async function asPayload({ items, ...scene }: Scene): Promise<WallSetupPayload | null> {
  const { id, wallId, name, createdAt, shownAt } = scene
  if (!wallId) return null
  const tvs = await Promise.all(
    items.flatMap((item) => (item.contentId ? asPiece(item, item.contentId) : [])),
  )
  return { id, wallId, name, tvs, createdAt, shownAt }
}

async function asPiece(
  { tvKey, categoryId, version, thumb, thumbUrl }: SceneItem,
  contentId: string,
): Promise<WallSetupTv> {
  const thumbBase64 = !thumbUrl && thumb ? await readFile(thumb, 'base64').catch(() => null) : null
  return {
    tvKey,
    contentId,
    categoryId,
    version: version || undefined,
    ...(thumbUrl ? { thumbUrl } : thumbBase64 && { thumbBase64 }),
  }
}
