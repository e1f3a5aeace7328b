import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { RecentSend } from '../../shared/bridge/scenesAndWalls'
import { trimAndShortenName, SavedRecords } from '../scenes/savedRecords'
import { ThumbnailFolders } from '../scenes/thumbnailFolders'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import { hasSamePieces } from '../scenes/piecesWithTvs'
import { withTvKeysReplacedAndUnique, type ReplaceTvKey } from '../tv/withTvKeysReplacedAndUnique'
import { deleteFileQuietly } from './wallThumbnails'
import { deleteThumbnails, hasPieceId, type SentToTvWithId, type SendOutcome } from './wallSends'

/** `saved` marks sends that earlier versions kept permanently. `OldSavedSends` turns them into scenes. */
export type StoredRecentSend = RecentSend & { saved?: boolean }

export interface SendToRecord {
  wallId: string | null | undefined
  name: string | null | undefined
  results: readonly SendOutcome[]
}

const MAX_RECENT = 30

const newestFirst = (one: RecentSend, other: RecentSend) => (one.createdAt < other.createdAt ? 1 : -1)

/** The last sends of each wall (up to `MAX_RECENT`), so that they can be shown again without another upload. */
export class RecentSends {
  private readonly sends: SavedRecords<StoredRecentSend>
  private readonly thumbnails: ThumbnailFolders

  constructor(
    storage: AtomicStorageService,
    folder: string,
    private readonly now: () => Date = () => new Date(),
  ) {
    this.thumbnails = new ThumbnailFolders(folder)
    // The stored key and the folder keep the name that earlier versions gave to recent sends: setups.
    this.sends = new SavedRecords(storage, 'wallSetups', 'setups', this.thumbnails)
  }

  /** A wall's recent sends, newest first. */
  list(wallId: string): RecentSend[] {
    return this.sends
      .read()
      .filter((send) => send.wallId === wallId && !send.saved)
      .sort(newestFirst)
  }

  /** Only earlier versions of Orvella let the user save a send. */
  sendsSavedByUser(): StoredRecentSend[] {
    return this.sends.read().filter(({ saved }) => saved)
  }

  get(id: string): StoredRecentSend | null {
    return this.sends.find(id)
  }

  /**
   * Saves a send, and moves or deletes the files of its thumbnails. If the wall already has a recent send with the same
   * pieces, that send only moves to the top of the list. Null if there is no wall, or if no TV has reported the id of
   * its new piece.
   */
  recordSend({ wallId, name, results }: SendToRecord): Promise<RecentSend | null> {
    return this.sends.runExclusively(async (sends) => {
      const sent = results.filter(hasPieceId)
      const now = this.now().toISOString()
      if (!wallId || sent.length === 0) {
        deleteThumbnails(results)
        return null
      }
      const isOfWall = (send: StoredRecentSend) => send.wallId === wallId && !send.saved
      const repeated = sends.find((send) => isOfWall(send) && hasSamePieces(send.tvs, sent))
      if (repeated) {
        deleteThumbnails(results)
        Object.assign(repeated, { createdAt: now, shownAt: now })
        await this.sends.replaceAll(sends)
        return repeated
      }

      const id = randomUUID()
      const send: RecentSend = {
        id,
        wallId,
        name: trimAndShortenName(name) || 'Wall art',
        createdAt: now,
        shownAt: now,
        tvs: await this.moveThumbnailsAndListTvs(id, sent),
      }
      const recent = [...sends.filter(isOfWall), send].sort(newestFirst)
      const dropped = new Set(recent.slice(MAX_RECENT))
      try {
        await this.sends.replaceAll([...sends, send].filter((one) => !dropped.has(one)))
      } catch (error) {
        await this.thumbnails.removeFolder(id)
        throw error
      }
      for (const { id } of dropped) await this.thumbnails.removeFolder(id)
      return send
    })
  }

  markShown(id: string): Promise<RecentSend | null> {
    return this.sends.edit(id, (send) => void (send.shownAt = this.now().toISOString()))
  }

  /** Returns the send, or null if it doesn't exist. An empty name changes nothing. */
  rename(id: string, name: string): Promise<RecentSend | null> {
    return this.sends.edit(id, (send) => void (send.name = trimAndShortenName(name) || send.name))
  }

  remove(id: string): Promise<boolean> {
    return this.sends.removeWhere((send) => send.id === id).then((removed) => removed > 0)
  }

  removeForWall(wallId: string): Promise<number> {
    return this.sends.removeWhere((send) => send.wallId === wallId)
  }

  replaceTvKeys(newKeyOf: ReplaceTvKey): Promise<void> {
    return this.sends.runExclusively(async (sends) => {
      const renamed = sends.map((send) => ({ ...send, tvs: withTvKeysReplacedAndUnique(send.tvs, newKeyOf) }))
      if (!isDeepStrictEqual(renamed, sends)) await this.sends.replaceAll(renamed)
    })
  }

  private moveThumbnailsAndListTvs(id: string, sent: readonly SentToTvWithId[]): Promise<RecentSend['tvs']> {
    return Promise.all(
      sent.map(async ({ tvKey, contentId, categoryId, version, thumbPath }, index) => {
        const thumb = thumbPath && (await this.thumbnails.move(id, `${index}.jpg`, thumbPath))
        if (!thumb) deleteFileQuietly(thumbPath)
        return { tvKey, contentId, categoryId, version, thumb: thumb || null }
      }),
    )
  }
}
