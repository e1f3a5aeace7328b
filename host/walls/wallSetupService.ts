import { randomUUID } from 'node:crypto'
import { copyFile, mkdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { WallSetup } from '../../shared/bridge/scenesAndWalls'
import { isObject } from '../../shared/jsonObject'
import { SerialQueue } from '../../shared/serialQueue'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import { showsSamePieces } from './shownPieces'
import { removeQuietly } from './wallPictures'
import { isOnTv, type PieceOnTv, type SendOutcome } from './wallSends'

/** Earlier versions kept setups here for good. They become scenes. */
export type StoredWallSetup = WallSetup & { saved?: boolean }

export interface WallSend {
  wallId: string | null | undefined
  name: string | null | undefined
  results: readonly SendOutcome[]
}

const KEY = 'wallSetups'
const MAX_RECENT = 30
const LONGEST_NAME = 120
export const NOT_SAVED = "Orvella couldn't save your scenes. Try again."

const holdsSetups = (value: unknown) => isObject(value) && Array.isArray(value.setups)
const cleanName = (name: unknown) => (typeof name === 'string' ? name.trim().slice(0, LONGEST_NAME) : '')
const newestFirst = (one: WallSetup, other: WallSetup) => (one.createdAt < other.createdAt ? 1 : -1)

/** What each wall has lately been sent, so that it can be put back without sending anything again. */
export class WallSetupService {
  private readonly changes = new SerialQueue()

  constructor(
    private readonly storage: AtomicStorageService,
    /** Holds a folder with small pictures for each setup. */
    private readonly folder: string,
    private readonly now: () => Date = () => new Date(),
  ) {}

  /** A wall's recent sends, newest first. */
  list(wallId: string): WallSetup[] {
    return this.read()
      .filter((setup) => setup.wallId === wallId && !setup.saved)
      .sort(newestFirst)
  }

  savedSetups(): StoredWallSetup[] {
    return this.read().filter(({ saved }) => saved)
  }

  get(id: string): StoredWallSetup | null {
    return this.read().find((setup) => setup.id === id) ?? null
  }

  /** Takes over the thumbnails' files. The same send again moves up and keeps the thumbnails that it had. */
  recordSend({ wallId, name, results }: WallSend): Promise<WallSetup | null> {
    return this.changes.run(async () => {
      const sent = results.filter(isOnTv)
      const now = this.now().toISOString()
      if (!wallId || sent.length === 0) {
        discardThumbnails(results)
        return null
      }
      const setups = this.read()
      const isOfWall = (setup: StoredWallSetup) => setup.wallId === wallId && !setup.saved
      const repeated = setups.find((setup) => isOfWall(setup) && showsSamePieces(setup.tvs, sent))
      if (repeated) {
        discardThumbnails(results)
        Object.assign(repeated, { createdAt: now, shownAt: now })
        await this.write(setups)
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
        await this.write([...setups, setup].filter((one) => !dropped.has(one)))
      } catch (error) {
        await this.removeFolder(id)
        throw error
      }
      for (const { id } of dropped) await this.removeFolder(id)
      return setup
    })
  }

  markShown(id: string): Promise<WallSetup | null> {
    return this.edit(id, (setup) => void (setup.shownAt = this.now().toISOString()))
  }

  rename(id: string, name: string): Promise<WallSetup | null> {
    return this.edit(id, (setup) => void (setup.name = cleanName(name) || setup.name))
  }

  remove(id: string): Promise<boolean> {
    return this.removeWhere((setup) => setup.id === id).then((removed) => removed > 0)
  }

  removeForWall(wallId: string): Promise<number> {
    return this.removeWhere((setup) => setup.wallId === wallId)
  }

  private edit(id: string, change: (setup: StoredWallSetup) => void): Promise<WallSetup | null> {
    return this.changes.run(async () => {
      const setups = this.read()
      const setup = setups.find((one) => one.id === id)
      if (!setup) return null
      change(setup)
      await this.write(setups)
      return setup
    })
  }

  private removeWhere(isGone: (setup: StoredWallSetup) => boolean): Promise<number> {
    return this.changes.run(async () => {
      const setups = this.read()
      const gone = setups.filter(isGone)
      if (gone.length === 0) return 0
      await this.write(setups.filter((setup) => !gone.includes(setup)))
      for (const { id } of gone) await this.removeFolder(id)
      return gone.length
    })
  }

  private async keepPieces(id: string, sent: readonly PieceOnTv[]): Promise<WallSetup['tvs']> {
    const folder = join(this.folder, id)
    const hasFolder = await mkdir(folder, { recursive: true }).then(
      () => true,
      () => false,
    )
    return Promise.all(
      sent.map(async ({ tvKey, contentId, categoryId, version, thumbPath }, index) => {
        const thumb = join(folder, `${index}.jpg`)
        const isKept = thumbPath && hasFolder && (await moveFile(thumbPath, thumb))
        if (!isKept) removeQuietly(thumbPath)
        return { tvKey, contentId, categoryId, version, thumb: isKept ? thumb : null }
      }),
    )
  }

  /** An id that is no plain name could lead anywhere. */
  private async removeFolder(id: string): Promise<void> {
    if (/^[\da-f-]+$/i.test(id)) {
      await rm(join(this.folder, id), { recursive: true, force: true }).catch(() => {})
    }
  }

  /** Copies, which their reader may change. */
  private read(): StoredWallSetup[] {
    const stored = this.storage.view<{ setups: StoredWallSetup[] }>(KEY, holdsSetups)
    return structuredClone((stored?.setups ?? []).filter(isObject)) as unknown as StoredWallSetup[]
  }

  private async write(setups: StoredWallSetup[]): Promise<void> {
    if (!(await this.storage.atomicWrite(KEY, { setups }, holdsSetups))) throw new Error(NOT_SAVED)
  }
}

export function discardThumbnails(results: readonly SendOutcome[]): void {
  for (const result of results) if (result.success) removeQuietly(result.thumbPath)
}

/** The temp folder may lie on another disk. */
async function moveFile(from: string, to: string): Promise<boolean> {
  try {
    await rename(from, to).catch(() => copyFile(from, to))
    removeQuietly(from)
    return true
  } catch {
    return false
  }
}
