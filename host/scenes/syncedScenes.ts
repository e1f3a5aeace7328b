import type { Scene } from '../../shared/bridge/scenesAndWalls'
import {
  mergeWithStoredScene,
  hasUnsentEdit,
  type CloudPiece,
  type CloudScene,
  type FindSource,
} from './cloudScene'
import { isSamePieceOnSameTv } from './piecesWithTvs'
import type { SavedRecords } from './savedRecords'

/**
 * Changes the saved scenes when they are synced with an account: records what the account has, and stores what comes
 * from it. `WallCloudSync` sends the requests.
 */
export class SyncedScenes {
  constructor(
    private readonly scenes: SavedRecords<Scene>,
    private readonly now: () => Date,
  ) {}

  /**
   * Records that the account has the scene as it was at `sentAt`. `pieces` have the addresses of the uploaded
   * thumbnails.
   */
  markSynced(id: string, pieces: readonly CloudPiece[], sentAt: string): Promise<Scene | null> {
    return this.scenes.edit(id, (scene) => {
      for (const item of scene.items) {
        const kept = pieces.find((piece) => isSamePieceOnSameTv(piece, item))
        if (kept) item.thumbUrl = kept.thumbUrl || item.thumbUrl || null
      }
      scene.cloudSyncedAt = sentAt
    })
  }

  /** Makes the user the owner of all scenes that have no owner yet and for which `isIncluded` returns true. */
  setMissingOwners(userId: string, isIncluded: (scene: Scene) => boolean): Promise<void> {
    return this.scenes.runExclusively(async (scenes) => {
      const claimed = scenes.filter((scene) => !scene.owner && isIncluded(scene))
      for (const scene of claimed) scene.owner = userId
      if (claimed.length > 0) await this.scenes.replaceAll(scenes)
    })
  }

  /**
   * Marks scenes as not uploaded and returns them. The next sync then uploads the scenes and their thumbnails again.
   * Needed if the account has lost the scenes, or if it isn't known which account has them.
   */
  markNotUploaded(isIncluded: (scene: Scene) => boolean): Promise<Scene[]> {
    return this.scenes.runExclusively(async (scenes) => {
      const known = scenes.filter((scene) => scene.cloudSyncedAt && isIncluded(scene))
      for (const scene of known) {
        delete scene.cloudSyncedAt
        for (const item of scene.items) if (item.thumb) item.thumbUrl = null
      }
      if (known.length > 0) await this.scenes.replaceAll(scenes)
      return known
    })
  }

  /**
   * Removes a scene that another device has deleted from the account, alone or with its wall. A scene with edits that
   * the account never got is kept. If its wall is gone, it becomes a scene without a wall. Returns whether anything has
   * changed.
   */
  deleteOrDetachUnlessEdited(id: string, isWallGone: boolean): Promise<boolean> {
    return this.scenes.runExclusively(async (scenes) => {
      const scene = scenes.find((one) => one.id === id)
      if (!scene) return false
      if (scene.cloudSyncedAt && !hasUnsentEdit(scene)) {
        await this.scenes.saveAllExcept(scenes, (one) => one === scene)
        return true
      }
      if (!isWallGone) return false
      scene.wallId = null
      delete scene.cloudSyncedAt
      await this.scenes.replaceAll(scenes)
      return true
    })
  }

  /**
   * Stores a wall's scene that comes from the account. A stored scene with unsent edits keeps them. Returns the stored
   * scene, or null if the user has removed the scene from its wall.
   */
  putFromCloud(remote: CloudScene, findSource: FindSource = () => null): Promise<Scene | null> {
    return this.scenes.runExclusively(async (scenes) => {
      const stored = scenes.find(({ id }) => id === remote.id)
      // A synced scene without a wall was removed from its wall by the user, so it isn't stored again. (A scene whose
      // wall was deleted has no `cloudSyncedAt`.)
      if (stored && !stored.wallId && stored.cloudSyncedAt) return null
      if (stored && hasUnsentEdit(stored)) {
        if (!stored.wallId) {
          stored.wallId = remote.wallId
          await this.scenes.replaceAll(scenes)
        }
        return stored
      }
      const scene = mergeWithStoredScene(remote, stored, this.now().toISOString(), findSource)
      await this.scenes.replaceAll(
        stored ? scenes.map((one) => (one === stored ? scene : one)) : [...scenes, scene],
      )
      return scene
    })
  }
}
