import { useEffect } from 'react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../../shared/artwork'
import { isFramedByUser } from '../../../../shared/artwork/wholePicture'
import type { Wall, WallPanel } from '../../../../shared/bridge/settings'
import { mapConcurrently } from '../../../../shared/mapConcurrently'
import { SerialQueue } from '../../../../shared/serialQueue'
import { useStore } from '../../../appStore'
import { Observable, useObservable } from '../../../parts/observable'
import { everyPlace, unfinishedWork } from '../../../window/history/storedHistory'
import { thumbnailSrc } from '../../../window/imageUrls'
import { useKeptWhilePageIsOpen } from '../../../window/useKeptWhilePageIsOpen'
import { createStagedArt, deleteStagedFiles, withVersionForOtherOrientation } from './createStagedArt'
import { hasOrientationOf, noArt, type StagedArt, type WallArt } from '../wallArt'
import { WallSendProgress } from '../wallSendProgress'
import { addToTrayOrReplacePictureForAllTvs, emptyTrayAfterSend } from './trayChanges'
import { adaptArtToWallTvs } from '../queueChanges'

/**
 * How many pictures are loaded at the same time. One at a time, the user would wait for each museum in turn. All at
 * once, each download would be so slow that the versions for TVs of the other orientation could exceed their time
 * limit.
 */
const piecesAtOnce = 3

/** A picture that is being loaded for the tray. */
export interface Preparing {
  key: string
  thumbnail: string | null
  isDone: boolean
}

export type ChangeArt = (step: (art: WallArt) => WallArt) => void

/** Stores the art of a wall's tray, so that it is still there after the window was closed. */
const storedTrays = {
  get(wallId: string): WallArt {
    const stored = unfinishedWork.get(everyPlace, `wall ${wallId}`) as ReturnType<typeof toJson> | undefined
    if (!stored) return noArt
    const { queues, active, framings } = stored
    return { ...stored, queues: new Map(queues), active: new Map(active), framings: new Map(framings) }
  },
  set(wallId: string, art: WallArt): void {
    if (art.staged.length > 0) unfinishedWork.set(everyPlace, `wall ${wallId}`, toJson(art))
    else unfinishedWork.delete(everyPlace, `wall ${wallId}`)
  },
}

const toJson = (art: WallArt) => ({
  ...art,
  queues: [...art.queues],
  active: [...art.active],
  framings: [...art.framings],
})

/**
 * The art for the next send to a wall. A picture's temporary file is deleted when the picture is no longer in the tray
 * and no send is running.
 */
class WallTray {
  readonly art: Observable<WallArt>
  readonly preparing = new Observable<readonly Preparing[]>([])
  readonly progress = new WallSendProgress()
  private readonly files = new StagedFiles()
  private readonly additions = new SerialQueue()

  constructor(
    private readonly wallId: string,
    private readonly currentPanels: () => readonly WallPanel[],
  ) {
    this.art = new Observable(storedTrays.get(wallId))
    this.files.keepOnly(this.art.get().staged)
  }

  readonly change: ChangeArt = (step) => {
    const before = this.art.get()
    const art = step(before)
    if (art === before) return
    this.art.set(art)
    storedTrays.set(this.wallId, art)
    this.files.keepOnly(art.staged)
  }

  /**
   * Adds artworks to the tray, except those that can't be loaded. Adds them in the order of the calls, because a
   * picture can replace an earlier one, but must not replace a later one that has loaded faster.
   */
  readonly stage = async (artworks: readonly Artwork[]): Promise<void> => {
    const { preparing } = this
    const added = artworks.map((artwork) => ({
      key: crypto.randomUUID(),
      thumbnail: thumbnailSrc(artwork),
      isDone: false,
    }))
    const keys = added.map(({ key }): string => key)
    preparing.set([...preparing.get(), ...added])
    const loading = this.loadArtworks(artworks, keys)
    await this.additions.run(async () => {
      const staged = await loading
      preparing.set(preparing.get().filter(({ key }) => !keys.includes(key)))
      const lost = artworks.length - staged.length
      if (lost > 0) {
        toast.error(lost === 1 ? "One artwork couldn't be loaded." : `${lost} artworks couldn't be loaded.`)
      }
      if (staged.length > 0) this.change((art) => addToTrayOrReplacePictureForAllTvs(art, staged))
    })
  }

  /** Returns the artworks that could be loaded. `keys` are their keys in `preparing`. */
  private async loadArtworks(artworks: readonly Artwork[], keys: readonly string[]): Promise<StagedArt[]> {
    const { preparing } = this
    // Whether the piece also needs the version for TVs of the other orientation. A single picture that the user hasn't
    // framed always does: it can span the wall, which then shows the whole picture.
    const needsOther = (piece: StagedArt) =>
      (artworks.length === 1 && !isFramedByUser(piece.source)) ||
      !this.currentPanels().every((panel) => hasOrientationOf(piece, panel))
    const pieces = await mapConcurrently(piecesAtOnce, [...artworks.entries()], async ([index, artwork]) => {
      const staged = await createStagedArt(artwork)
      const piece =
        staged && needsOther(staged) ? await withVersionForOtherOrientation(staged, artwork) : staged
      preparing.set(preparing.get().map((one) => (one.key === keys[index] ? { ...one, isDone: true } : one)))
      return piece
    })
    return pieces.filter((piece) => piece !== null)
  }

  readonly clearAfterSend = (sent: WallArt): void => this.change((art) => emptyTrayAfterSend(art, sent))

  /** Runs a send, and keeps the temporary files until the send has ended. */
  readonly keepFilesWhileSending = <T>(send: () => Promise<T>): Promise<T> =>
    this.files.keepFilesWhileSending(send)
}

/**
 * The art for the next send to this wall. It stays in the wall's tray when the user opens another screen or closes the
 * window. Art for TVs that aren't in `panels` is removed.
 */
export function useWallTray({ id, panels }: Wall) {
  const store = useStore()
  const trays = useKeptWhilePageIsOpen("walls' trays", () => new Map<string, WallTray>())
  const tray =
    trays.get(id) ??
    new WallTray(id, () => store.getState().walls.items.find((wall) => wall.id === id)?.panels ?? [])
  trays.set(id, tray)

  // Empties the trays of walls that were deleted, or that belong to a user who has signed out.
  useEffect(() => {
    const walls = store.getState().walls.items
    for (const [wallId, tray] of trays) {
      if (walls.some(({ id }) => id === wallId)) continue
      tray.change(() => noArt)
      tray.progress.stopListening()
      trays.delete(wallId)
    }
  }, [store, trays])
  const { change, stage, progress, clearAfterSend, keepFilesWhileSending } = tray
  const [art, preparing] = [useObservable(tray.art), useObservable(tray.preparing)]
  const { staged } = art
  useEffect(() => {
    const tvKeys = panels.map(({ tvKey }) => tvKey)
    change((art) => adaptArtToWallTvs(art, tvKeys))
  }, [change, panels, staged])
  return { art, preparing, progress, change, stage, clearAfterSend, keepFilesWhileSending }
}

export type OpenWallTray = ReturnType<typeof useWallTray>

/**
 * Deletes the temporary files of pictures that have left the tray. Waits until no send is running, because a send may
 * still need them.
 */
class StagedFiles {
  private held: readonly StagedArt[] = []
  private unwanted: StagedArt[] = []
  private sends = 0

  keepOnly(staged: readonly StagedArt[]): void {
    this.unwanted.push(...this.held.filter((piece) => !staged.includes(piece)))
    this.held = staged
    this.deleteUnwanted()
  }

  keepFilesWhileSending = async <T>(send: () => Promise<T>): Promise<T> => {
    this.sends++
    try {
      return await send()
    } finally {
      this.sends--
      this.deleteUnwanted()
    }
  }

  private deleteUnwanted(): void {
    if (this.sends === 0) deleteStagedFiles(this.unwanted.splice(0))
  }
}
