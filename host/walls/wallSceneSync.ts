import { readFile } from 'node:fs/promises'
import { isDeepStrictEqual } from 'node:util'
import type { Scene, SceneItem } from '../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../shared/bridge/settings'
import { messageOf } from '../../shared/messageOf'
import { AccountRefusal, type AccountClient } from '../account/accountClient'
import type { ScenePayload, ScenePayloadPiece } from '../account/accountPayloads'
import { assertStillSignedIn } from '../account/signedInUser'
import { hasUnsentEdit, type FindSource } from '../scenes/cloudScene'
import { hasSamePieces } from '../scenes/piecesWithTvs'
import { createTvKeyTranslator, withTvKeysReplacedAndUnique } from '../tv/withTvKeysReplacedAndUnique'
import { isOwnOrUnowned } from '../scenes/sceneOwner'
import type { SceneService } from '../scenes/sceneService'
import type { AppSettingsService } from '../storage/appSettingsService'
import { idIfSafeFolderName } from '../storage/idIfSafeFolderName'
import type { OwedWalls } from './owedWalls'
import { idsOf } from './wallChanges'

interface Services {
  cloud: AccountClient
  settings: AppSettingsService
  scenes: SceneService
  owed: OwedWalls
  /** Returns a function that finds the original picture of a piece, if this computer has sent the piece. */
  readSources(): Promise<FindSource>
}

interface AccountScenes {
  walls: readonly Wall[]
  scenes: readonly ScenePayload[]
}

interface WallSync {
  /** Adds a wall to the account if the account lacks it. */
  sendWall(userId: string, wallId: string): Promise<void>
  /** `WallSceneSync` calls this after a sync has changed scenes on this computer. */
  onChanged(): void
}

/**
 * Keeps the scenes of walls the same on this computer and on the account. `WallCloudSync` runs its requests in one
 * queue with those for walls.
 */
export class WallSceneSync {
  /**
   * The scenes that were deleted on this computer since Orvella started, by their ids. Another computer may send
   * such a scene to the account again, because it got no answer the first time. This computer then deletes the scene on
   * the account once more.
   */
  private readonly deletedHere = new Map<string, Scene>()

  constructor(
    private readonly services: Services,
    private readonly walls: WallSync,
  ) {}

  /**
   * If the scene still has to be deleted on the account, cancels this deletion. If the scene has no owner, the
   * signed-in user becomes its owner.
   */
  async cancelDeletionAndSetOwner(sceneId: string): Promise<void> {
    const { cloud, owed, scenes } = this.services
    this.deletedHere.delete(sceneId)
    const user = cloud.getSessionUser()
    if (!user) return
    owed.setSceneDeletionOwed(user.id, sceneId, false)
    // Stores the scene's owner before the request, because another user may be signed in when the account answers.
    await scenes.synced.setMissingOwners(user.id, ({ id }) => id === sceneId).catch(warn)
  }

  /**
   * Records that a scene that the user has deleted must be deleted on the signed-in user's account too.
   * Returns false and records nothing if nobody is signed in, or if the scene belongs to another user.
   */
  oweDeletionUnlessOfOtherUser(scene: Scene): boolean {
    const { cloud, owed } = this.services
    const user = cloud.getSessionUser()
    if (!user || !isOwnOrUnowned(scene, user.id)) return false
    this.deletedHere.set(scene.id, { ...scene, owner: user.id })
    owed.setSceneDeletionOwed(user.id, scene.id, true)
    return true
  }

  /** Sends scenes that the account has deleted together with their walls, if these walls are on the account again. */
  async sendLostScenes(userId: string, lost: readonly Scene[], accountWalls: readonly Wall[]): Promise<void> {
    for (const scene of lost) {
      if (includesWallOfScene(accountWalls, scene)) await this.sendScene(userId, scene.id).catch(logIfRefused)
    }
  }

  /** Syncs all scenes of walls in both directions. `account` is what the account has now. */
  async syncBothWays(userId: string, account: AccountScenes): Promise<void> {
    const { cloud, scenes, readSources } = this.services
    let hasChanged = false
    const noteChange = () => (hasChanged = true)
    try {
      for (const scene of scenes.wallScenesOfAllUsers().filter((one) => isOwnOrUnowned(one, userId))) {
        assertStillSignedIn(cloud, userId)
        await this.syncStoredScene(userId, account, scene, noteChange)
      }
      const findSource = await readSources()
      for (const remote of account.scenes)
        await this.syncAccountScene(userId, account, remote, findSource, noteChange)
    } finally {
      if (hasChanged) this.walls.onChanged()
    }
  }

  /** Sends a scene that the account lacks, or removes it here if another device has deleted it or its wall. */
  private async syncStoredScene(
    userId: string,
    account: AccountScenes,
    scene: Scene,
    noteChange: () => void,
  ): Promise<void> {
    const { scenes, settings } = this.services
    const { id } = scene
    const isWallGone = !includesWallOfScene(settings.current().walls, scene)
    const isOnAccount = account.scenes.some((remote) => remote.id === id)
    if (!isWallGone && (isOnAccount || !includesWallOfScene(account.walls, scene))) return
    if (await scenes.synced.deleteOrDetachUnlessEdited(id, isWallGone)) noteChange()
    else await this.sendScene(userId, id).catch(logIfRefused)
  }

  /**
   * Stores a scene of the account on this computer. If the user has deleted the scene here, or has removed it from its
   * wall, deletes it on the account instead.
   */
  private async syncAccountScene(
    userId: string,
    account: AccountScenes,
    remote: ScenePayload,
    findSource: FindSource,
    noteChange: () => void,
  ): Promise<void> {
    const { cloud, scenes, settings, owed } = this.services
    const pieces = remote.tvs ?? []
    if (!idIfSafeFolderName(remote.id) || !idsOf(account.walls).includes(remote.wallId)) return
    // Skips a scene without pieces. Such scenes are never sent, so the answer is incomplete.
    if (pieces.length === 0) return
    // Skips scenes of other users, because earlier versions also sent them to this account.
    if (!isOwnOrUnowned(scenes.get(remote.id) ?? {}, userId)) return
    assertStillSignedIn(cloud, userId)
    const tvs = withTvKeysReplacedAndUnique(pieces, createTvKeyTranslator(settings.current().tv.selectedTVs))
    const deleted = this.deletedHere.get(remote.id)
    // True if a scene that was deleted here is on the account again. It is then deleted once more. If its name or art
    // is different, another computer has changed it, so it stays.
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

  /**
   * Sends a scene to the user's account, and its wall if the account lacks it. Does nothing if the scene belongs to
   * another user, has no wall, or has no piece that is on a TV.
   */
  async sendScene(userId: string, sceneId: string): Promise<void> {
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
      await this.walls.sendWall(userId, payload.wallId)
      return send()
    })
    assertStillSignedIn(cloud, userId)
    // An answer without pieces doesn't come from the account, but perhaps from the login page of a hotel's network. The
    // next `reconcile` sends the scene again.
    if (!Array.isArray(stored?.tvs)) return warn(new Error("The account didn't confirm a scene"))
    await scenes.synced.markSynced(sceneId, stored.tvs, sentAt)
  }

  async deleteOnAccount(userId: string, sceneId: string): Promise<void> {
    const { cloud, owed } = this.services
    assertStillSignedIn(cloud, userId)
    await cloud.deleteScene(sceneId)
    owed.setSceneDeletionOwed(userId, sceneId, false)
  }
}

export const includesWallOfScene = (walls: readonly Wall[], { wallId }: Scene) =>
  walls.some(({ id }) => id === wallId)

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
