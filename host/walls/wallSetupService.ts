import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { WallSetup } from '../../shared/bridge/scenesAndWalls'
import { cleanName, SavedRecords } from '../scenes/savedRecords'
import { ThumbnailFolders } from '../scenes/thumbnailFolders'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import { showsSamePieces } from './shownPieces'
import { renameTvs, type NameTv } from './wallChanges'
import { removeQuietly } from './wallPictures'
import { isOnTv, type PieceOnTv, type SendOutcome } from './wallSends'

/** `saved` marks setups that earlier versions kept permanently. `KeptSetups` turns them into scenes. */
export type StoredWallSetup = WallSetup & { saved?: boolean }

export interface WallSend {
  wallId: string | null | undefined
  name: string | null | undefined
  results: readonly SendOutcome[]
}

const MAX_RECENT = 30

const newestFirst = (one: WallSetup, other: WallSetup) => (one.createdAt < other.createdAt ? 1 : -1)

/** The recent sends of each wall, so that they can be shown again without another upload. */
export class WallSetupService {
  private readonly setups: SavedRecords<StoredWallSetup>
  private readonly thumbnails: ThumbnailFolders

  constructor(
    storage: AtomicStorageService,
    folder: string,
    private readonly now: () => Date = () => new Date(),
  ) {
    this.setups = new SavedRecords(storage, 'wallSetups', 'setups')
    this.thumbnails = new ThumbnailFolders(folder)
  }

  /** A wall's recent sends, newest first. */
  list(wallId: string): WallSetup[] {
    return this.setups
      .read()
      .filter((setup) => setup.wallId === wallId && !setup.saved)
      .sort(newestFirst)
  }

  savedSetups(): StoredWallSetup[] {
    return this.setups.read().filter(({ saved }) => saved)
  }

  get(id: string): StoredWallSetup | null {
    return this.setups.find(id)
  }

  /**
   * Saves a send and takes over the files of its thumbnails. If the same send is in the list already, it only moves to
   * the top.
   */
  recordSend({ wallId, name, results }: WallSend): Promise<WallSetup | null> {
    return this.setups.inTurn(async (setups) => {
      const sent = results.filter(isOnTv)
      const now = this.now().toISOString()
      if (!wallId || sent.length === 0) {
        discardThumbnails(results)
        return null
      }
      const isOfWall = (setup: StoredWallSetup) => setup.wallId === wallId && !setup.saved
      const repeated = setups.find((setup) => isOfWall(setup) && showsSamePieces(setup.tvs, sent))
      if (repeated) {
        discardThumbnails(results)
        Object.assign(repeated, { createdAt: now, shownAt: now })
        await this.setups.write(setups)
        return repeated
      }

      const id = randomUUID()
      const setup: WallSetup = {
        id,
        wallId,
        name: cleanName(name) || 'Wall art',
        createdAt: now,
        shownAt: now,
        tvs: await this.keepPieces(id, sent),
      }
      const recent = [...setups.filter(isOfWall), setup].sort(newestFirst)
      const dropped = new Set(recent.slice(MAX_RECENT))
      try {
        await this.setups.write([...setups, setup].filter((one) => !dropped.has(one)))
      } catch (error) {
        await this.thumbnails.remove(id)
        throw error
      }
      for (const { id } of dropped) await this.thumbnails.remove(id)
      return setup
    })
  }

  markShown(id: string): Promise<WallSetup | null> {
    return this.setups.edit(id, (setup) => void (setup.shownAt = this.now().toISOString()))
  }

  rename(id: string, name: string): Promise<WallSetup | null> {
    return this.setups.edit(id, (setup) => void (setup.name = cleanName(name) || setup.name))
  }

  remove(id: string): Promise<boolean> {
    return this.removeWhere((setup) => setup.id === id).then((removed) => removed > 0)
  }

  removeForWall(wallId: string): Promise<number> {
    return this.removeWhere((setup) => setup.wallId === wallId)
  }

  renameTvs(name: NameTv): Promise<void> {
    return this.setups.inTurn(async (setups) => {
      const renamed = setups.map((setup) => ({ ...setup, tvs: renameTvs(setup.tvs, name) }))
      if (!isDeepStrictEqual(renamed, setups)) await this.setups.write(renamed)
    })
  }

  private removeWhere(isGone: (setup: StoredWallSetup) => boolean): Promise<number> {
    return this.setups.inTurn(async (setups) => {
      const gone = setups.filter(isGone)
      if (gone.length === 0) return 0
      await this.setups.write(setups.filter((setup) => !gone.includes(setup)))
      for (const { id } of gone) await this.thumbnails.remove(id)
      return gone.length
    })
  }

  private keepPieces(id: string, sent: readonly PieceOnTv[]): Promise<WallSetup['tvs']> {
    return Promise.all(
      sent.map(async ({ tvKey, contentId, categoryId, version, thumbPath }, place) => {
        const thumb = thumbPath && (await this.thumbnails.move(id, `${place}.jpg`, thumbPath))
        if (!thumb) removeQuietly(thumbPath)
        return { tvKey, contentId, categoryId, version, thumb: thumb || null }
      }),
    )
  }
}

export function discardThumbnails(results: readonly SendOutcome[]): void {
  for (const result of results) if (result.success) removeQuietly(result.thumbPath)
}
