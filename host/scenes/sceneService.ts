import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type {
  Scene,
  SceneItem,
  SceneSaveItem,
  RecentSend,
  SceneItemSource,
} from '../../shared/bridge/scenesAndWalls'
import type { TvKey } from '../../shared/tvKeys'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import { toSceneItem } from './cloudScene'
import { hasSamePieces, isSamePieceOnSameTv, type PieceWithTv } from './piecesWithTvs'
import { withTvKeysReplacedAndUnique, type ReplaceTvKey } from '../tv/withTvKeysReplacedAndUnique'
import { emojiAndColorAfterEdit } from './emojiAndColorAfterEdit'
import { trimAndShortenName, SavedRecords } from './savedRecords'
import { isOwnOrUnowned, ownerAfterEdit } from './sceneOwner'
import { SyncedScenes } from './syncedScenes'
import { ThumbnailFolders } from './thumbnailFolders'

export interface SceneDraft {
  /** The id of the scene to change. Missing for a new scene. */
  id?: string | null
  name?: string | null
  /** Undefined keeps the stored value, and an empty value clears it. This also applies to `emoji` and `color`. */
  wallId?: string | null
  emoji?: string | null
  color?: string | null
  items: readonly SceneSaveItem[]
  /** The id of the signed-in user. */
  userId?: string | null
}

export const SCENE_GONE = 'That scene is gone.'

const latestTime = ({ shownAt, updatedAt, createdAt }: Scene) => shownAt || updatedAt || createdAt || ''

/**
 * The saved scenes: each has a name and a piece for each of its TVs. If a piece's source is known, it is stored too, so
 * that the piece can be sent again after it was deleted from its TV.
 */
export class SceneService {
  private readonly scenes: SavedRecords<Scene>
  private readonly thumbnails: ThumbnailFolders
  /** For the sync of scenes with the account. */
  readonly synced: SyncedScenes

  constructor(
    storage: AtomicStorageService,
    folder: string,
    private readonly now: () => Date = () => new Date(),
  ) {
    this.thumbnails = new ThumbnailFolders(folder)
    this.scenes = new SavedRecords(storage, 'scenes', 'scenes', this.thumbnails)
    this.synced = new SyncedScenes(this.scenes, now)
  }

  /** The last shown scene comes first. If a scene was never shown, the time of its last change counts. */
  scenesOfAllUsers(): Scene[] {
    return this.scenes.read().sort((one, other) => (latestTime(one) < latestTime(other) ? 1 : -1))
  }

  get(id: string): Scene | null {
    return this.scenes.find(id)
  }

  /** Returns the scenes of a wall, or of all walls if `wallId` is missing. Includes those of other users. */
  wallScenesOfAllUsers(wallId?: string): Scene[] {
    return this.scenesOfAllUsers().filter((scene) => scene.wallId && (!wallId || scene.wallId === wallId))
  }

  /** The wall's scene that has exactly these pieces on these TVs, or null. */
  findOnWall(wallId: string, pieces: readonly PieceWithTv[]): Scene | null {
    const ofWall = this.scenes.read().filter((scene) => scene.wallId === wallId)
    return ofWall.find(({ items }) => hasSamePieces(items, pieces)) ?? null
  }

  /**
   * Saves a new or edited scene. It gets a new id if it now belongs to another user. Returns null if no item has both a
   * TV and some art. Throws if the edited scene was deleted.
   */
  save(draft: SceneDraft): Promise<Scene | null> {
    return this.scenes.runExclusively(async (scenes) => {
      const existing = draft.id ? scenes.find(({ id }) => id === draft.id) : undefined
      if (draft.id && !existing) throw new Error(SCENE_GONE)
      const usable = draft.items.filter(({ tvKey, contentId, source }) => tvKey && (contentId || source))
      if (usable.length === 0) return null

      const owner = ownerAfterEdit(existing, usable, draft.userId)
      // The previous owner's account still has the unedited scene under this id, so the edited scene gets a new id.
      const isTakenOver = existing?.cloudSyncedAt !== undefined && owner !== existing.owner
      const id = existing && !isTakenOver ? existing.id : randomUUID()
      const now = this.now().toISOString()
      const items = await Promise.all(
        usable.map((item, index) => this.toStoredItem(id, index, item, existing?.items ?? [])),
      )
      const scene: Scene = {
        createdAt: now,
        shownAt: null,
        ...existing,
        id,
        owner,
        name: trimAndShortenName(draft.name) || existing?.name || 'Scene',
        wallId: (draft.wallId === undefined ? existing?.wallId : draft.wallId) || null,
        ...emojiAndColorAfterEdit(draft, existing),
        updatedAt: now,
        items,
      }
      if (isTakenOver) delete scene.cloudSyncedAt
      await this.writeAndCleanThumbnails(
        existing ? scenes.map((one) => (one === existing ? scene : one)) : [...scenes, scene],
        scene,
        isTakenOver ? undefined : existing,
      )
      if (isTakenOver) await this.thumbnails.removeFolder(existing.id)
      return scene
    })
  }

  create(name: string, items: readonly SceneSaveItem[], wallId: string | null = null): Promise<Scene | null> {
    return this.save({ name, items, wallId })
  }

  /**
   * Copies a scene. Without a `name`, the copy gets an unused name such as "Evening copy". The copy keeps the owner of
   * the original, because it contains that user's pictures.
   */
  duplicate(id: string, name?: string | null): Promise<Scene> {
    return this.scenes.runExclusively(async (scenes) => {
      const source = scenes.find((scene) => scene.id === id)
      if (!source) throw new Error(SCENE_GONE)
      const copyId = randomUUID()
      const now = this.now().toISOString()
      const { cloudSyncedAt: _neverSent, ...copied } = source
      const copy: Scene = {
        ...copied,
        id: copyId,
        name: trimAndShortenName(name) || unusedCopyName(source.name, scenes),
        createdAt: now,
        updatedAt: now,
        shownAt: null,
        items: await Promise.all(
          source.items.map(async (item, index) => ({
            ...item,
            thumb: item.thumb && (await this.thumbnails.copy(copyId, index, item.thumb)),
            // An item that came from the account has no thumbnail file here, only the thumbnail's address.
            thumbUrl: item.thumb ? null : item.thumbUrl,
          })),
        ),
      }
      await this.writeAndCleanThumbnails([...scenes, copy], copy)
      return copy
    })
  }

  /** Returns the scene, or null if it doesn't exist. An empty name changes nothing. */
  rename(id: string, name: string): Promise<Scene | null> {
    return this.scenes.edit(id, (scene) => {
      const renamed = trimAndShortenName(name)
      if (!renamed) return false
      Object.assign(scene, { name: renamed, updatedAt: this.now().toISOString() })
    })
  }

  remove(id: string): Promise<boolean> {
    return this.scenes.removeWhere((scene) => scene.id === id).then((removed) => removed > 0)
  }

  /** Removes a wall's scenes. Scenes of other users are kept, because their accounts still have the wall. */
  removeForWall(wallId: string, userId?: string): Promise<number> {
    return this.scenes.removeWhere((scene) => scene.wallId === wallId && isOwnOrUnowned(scene, userId))
  }

  markShown(id: string): Promise<Scene | null> {
    return this.scenes.edit(id, (scene) => void (scene.shownAt = this.now().toISOString()))
  }

  /**
   * Stores the id that a piece has got on its TV when it was sent there, so that the next showing needs no upload.
   * `sent` is the item whose art was sent. If the scene has other art for the TV by now, nothing is changed.
   */
  storePieceId(
    id: string,
    tvKey: TvKey,
    { contentId, ...piece }: Partial<Pick<SceneItem, 'contentId' | 'categoryId' | 'version'>>,
    sent?: SceneItem,
  ): Promise<Scene | null> {
    return this.scenes
      .edit(id, (scene) => {
        const item = scene.items.find((one) => one.tvKey === tvKey)
        if (!item || (sent && !hasSameArt(item, sent))) return false
        if (contentId) item.contentId = contentId
        if ('categoryId' in piece) item.categoryId = piece.categoryId || null
        if ('version' in piece) item.version = piece.version || null
        // Adding only a piece's date doesn't count as an edit, because an edited scene replaces the account's version,
        // even if that is newer.
        if (contentId) scene.updatedAt = this.now().toISOString()
      })
      .then((scene) => (scene?.items.some((item) => item.tvKey === tvKey) ? scene : null))
  }

  /**
   * The paths of this computer's photos that scenes show. These files must be kept, because a photo that a TV has lost
   * is sent again.
   */
  photosInScenes(): string[] {
    return this.scenes
      .read()
      .flatMap(({ items }) => items)
      .flatMap(({ source }) => (source?.kind === 'local' ? source.localPath : []))
  }

  replaceTvKeys(newKeyOf: ReplaceTvKey): Promise<void> {
    return this.scenes.runExclusively(async (scenes) => {
      const renamed = scenes.map((scene) => ({
        ...scene,
        items: withTvKeysReplacedAndUnique(scene.items, newKeyOf),
      }))
      if (!isDeepStrictEqual(renamed, scenes)) await this.scenes.replaceAll(renamed)
    })
  }

  /**
   * Makes a scene from a wall's recent send. The scene gets the send's id, because the account may already have the
   * send as a scene with this id. If this computer already has a scene with this id, only the scene's name changes.
   * `sourceOf` returns where a piece came from.
   */
  createFromRecentSend(
    send: RecentSend & { cloudSyncedAt?: string },
    name?: string | null,
    sourceOf: (piece: RecentSend['tvs'][number]) => SceneItemSource | null = () => null,
  ): Promise<Scene | null> {
    return this.scenes.runExclusively(async (scenes) => {
      const { id, wallId, createdAt, shownAt, cloudSyncedAt } = send
      if (!id || !wallId) return null
      const now = this.now().toISOString()
      const existing = scenes.find((scene) => scene.id === id)
      if (existing) {
        const renamed = trimAndShortenName(name)
        if (!renamed) return existing
        Object.assign(existing, { name: renamed, updatedAt: now })
        await this.scenes.replaceAll(scenes)
        return existing
      }
      const pieces = (send.tvs ?? []).filter(({ tvKey, contentId }) => tvKey && contentId)
      if (pieces.length === 0) return null
      const scene: Scene = {
        id,
        name: trimAndShortenName(name) || trimAndShortenName(send.name) || 'Wall art',
        wallId,
        emoji: null,
        color: null,
        createdAt: createdAt || now,
        updatedAt: now,
        shownAt: shownAt || null,
        ...(cloudSyncedAt && { cloudSyncedAt }),
        items: await Promise.all(
          pieces.map(async ({ thumb, ...piece }, index) => ({
            ...toSceneItem(piece),
            source: sourceOf({ ...piece, thumb }),
            thumb: thumb && (await this.thumbnails.copy(id, index, thumb, '.jpg')),
          })),
        ),
      }
      await this.writeAndCleanThumbnails([...scenes, scene], scene)
      return scene
    })
  }

  /** Moves a wall's scenes to another wall, except those of other users. */
  moveScenesToWall(fromWallId: string, toWallId: string, userId: string): Promise<void> {
    return this.scenes.runExclusively(async (scenes) => {
      const moved = scenes.filter((scene) => scene.wallId === fromWallId && isOwnOrUnowned(scene, userId))
      for (const scene of moved)
        Object.assign(scene, { wallId: toWallId, updatedAt: this.now().toISOString() })
      if (moved.length > 0) await this.scenes.replaceAll(scenes)
    })
  }

  private async toStoredItem(
    id: string,
    index: number,
    item: SceneSaveItem,
    before: readonly SceneItem[],
  ): Promise<SceneItem> {
    const { tvKey, tvName, thumbData, thumb, source } = item
    // If the scene was shown while the user was editing it, the art may be on the TV already. The id of the piece is
    // then taken from the stored scene.
    const sent = item.contentId ? null : before.find((one) => one.tvKey === tvKey && hasSameSource(one, item))
    const { contentId, categoryId, version, thumbUrl } = sent ?? item
    const known = before.find((one) => contentId && isSamePieceOnSameTv(one, { tvKey, contentId, version }))
    return {
      tvKey,
      tvName: tvName || null,
      contentId: contentId || null,
      categoryId: (contentId && categoryId) || null,
      version: (contentId && version) || null,
      thumb: thumbData
        ? await this.thumbnails.write(id, index, thumbData)
        : thumb
          ? await this.thumbnails.copyIfElsewhere(id, index, thumb)
          : null,
      // A new thumbnail has to be uploaded, so the address of the old one is dropped.
      thumbUrl: contentId && !thumbData ? (known ? known.thumbUrl : thumbUrl) || null : null,
      source: source ?? null,
    }
  }

  /** Saves the scenes, then deletes unused thumbnails: the scene's old ones, or its new ones if saving has failed. */
  private async writeAndCleanThumbnails(
    scenes: readonly Scene[],
    scene: Scene,
    existing?: Scene,
  ): Promise<void> {
    const former = existing?.items.map(({ thumb }) => thumb) ?? []
    const current = scene.items.map(({ thumb }) => thumb)
    try {
      await this.scenes.replaceAll(scenes)
    } catch (error) {
      if (existing) await this.thumbnails.deleteFiles(current.filter((thumb) => !former.includes(thumb)))
      else await this.thumbnails.removeFolder(scene.id)
      throw error
    }
    await this.thumbnails.removeAllExcept(scene.id, current)
  }
}

const hasSameSource = (one: Pick<SceneSaveItem, 'source'>, other: Pick<SceneSaveItem, 'source'>): boolean =>
  isDeepStrictEqual(one.source, other.source)

const hasSameArt = (one: SceneItem, other: SceneItem): boolean =>
  one.contentId === other.contentId && hasSameSource(one, other)

/** Returns an unused name for a copy: first "Evening copy", then "Evening copy 2". */
function unusedCopyName(name: string, scenes: readonly Scene[]): string {
  const nameOf = (turn: number) => trimAndShortenName(turn === 1 ? `${name} copy` : `${name} copy ${turn}`)
  let turn = 1
  while (scenes.some((scene) => scene.name === nameOf(turn)) && turn < 1000) turn++
  return nameOf(turn)
}
