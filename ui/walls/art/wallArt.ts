import type { Artwork } from '../../../shared/artwork'
import type { CropPct } from '../../../shared/bridge/pictures'
import type { WallPanel } from '../../../shared/bridge/settings'
import type { WallFraming } from '../../../shared/bridge/scenesAndWalls'
import type { TvKey } from '../../../shared/tvKeys'

/** A picture for the next send to the wall, with a copy in a temporary file. */
export interface StagedArt {
  id: string
  path: string
  width: number
  height: number
  name: string
  /** The artwork from which the file at `path` was made. */
  source: Artwork
  /** The part of the file that is shown. Missing if the whole file is shown. */
  part?: CropPct
  /** The same picture without the mat that its file contains. Missing if the file contains no mat. */
  withoutMat?: StagedArt
}

/**
 * "one": the user chooses the TVs for each picture. "split": one picture across the wall. "same": the same picture on
 * each TV.
 */
export type Arrangement = 'one' | 'split' | 'same'

export type Framing = Required<WallFraming>

/** The art for the next send to a wall. Immutable: each change creates a new record. */
export interface WallArt {
  /** The pictures in the tray, in their order. */
  staged: readonly StagedArt[]
  /** Only counts while the tray has a single picture. */
  arrangement: Arrangement
  /** The ids of the selected pictures, in the order of the tray. */
  picked: readonly string[]
  /** A click with Shift selects all pictures from the one with this id to the clicked one. */
  anchor: string | null
  /**
   * The ids of the pictures that each TV will get. A TV will show the first of them. The TVs are in the order in which
   * they got art.
   */
  queues: ReadonlyMap<TvKey, readonly string[]>
  /** The TV that the user has selected, to move and zoom the art on it. */
  selected: TvKey | null
  /**
   * For each TV, the id of the picture in its queue that the user clicked last. While the TV is selected, the user
   * moves and zooms this picture.
   */
  active: ReadonlyMap<TvKey, string>
  /** The framings by `framingKey`. A picture without an entry is centred. */
  framings: ReadonlyMap<string, Framing>
}

export const centred: Framing = { zoom: 1, cx: 0.5, cy: 0.5 }

export const noArt: WallArt = {
  staged: [],
  // At first, a single picture spans the wall, so that the user can send it without choosing TVs.
  arrangement: 'split',
  picked: [],
  anchor: null,
  queues: new Map(),
  selected: null,
  active: new Map(),
  framings: new Map(),
}

/**
 * Returns the key under which `framings` stores how a picture is framed on a TV. `tvKey` is null for the framing that a
 * picture has if it spans the wall.
 */
export const framingKey = (tvKey: TvKey | null, id: string): string => `${tvKey ?? ''}|${id}`

export const isReframed = ({ zoom, cx, cy }: Framing): boolean => zoom !== 1 || cx !== 0.5 || cy !== 0.5

type TrayContents = Pick<WallArt, 'staged' | 'arrangement'>

/**
 * The tray's only picture, if all TVs get it: split across the wall, or the same picture on each TV. Otherwise null. A
 * picture that is split has no mat, because a mat would only be visible at the ends of the wall.
 */
export function pictureForAllTvs({ staged, arrangement }: TrayContents): StagedArt | null {
  const [picture] = staged
  if (!picture || staged.length > 1 || arrangement === 'one') return null
  return (arrangement === 'split' && picture.withoutMat) || picture
}

/**
 * The picture as a TV shows it. If the picture's file was made for the other orientation, the TV shows it without its
 * mat, because parts of the mat would be cut off.
 */
export function withoutMatIfTurned(
  picture: StagedArt,
  { orientation }: Pick<WallPanel, 'orientation'>,
): StagedArt {
  const fits = picture.height > picture.width === (orientation === 'portrait')
  return (!fits && picture.withoutMat) || picture
}

/**
 * Whether the user chooses the art for each TV. False if the tray is empty, or if all TVs get the only picture in the
 * tray.
 */
export const isArtChosenPerTv = (art: TrayContents): boolean =>
  art.staged.length > 0 && !pictureForAllTvs(art)

export const findStagedArt = (
  { staged }: Pick<WallArt, 'staged'>,
  id: string | undefined,
): StagedArt | null => staged.find((piece) => piece.id === id) ?? null

/** The selected TV, if it has art of its own that the user can move. Otherwise null. */
export const tvBeingFramed = (art: WallArt): TvKey | null =>
  isArtChosenPerTv(art) && art.selected !== null && art.queues.has(art.selected) ? art.selected : null

/** The picture that is being framed on a TV. If there is none, the picture that the TV will show. */
export function pieceBeingFramedOrFirst(art: WallArt, tvKey: TvKey): StagedArt | null {
  const queue = art.queues.get(tvKey) ?? []
  const active = art.selected === tvKey ? art.active.get(tvKey) : undefined
  return findStagedArt(art, active && queue.includes(active) ? active : queue[0])
}

export const framingOf = (art: WallArt, tvKey: TvKey | null, id: string): Framing =>
  art.framings.get(framingKey(tvKey, id)) ?? centred

export function withPieceFraming(
  art: WallArt,
  tvKey: TvKey | null,
  id: string,
  framing: Framing | null,
): WallArt {
  const framings = new Map(art.framings)
  if (framing) framings.set(framingKey(tvKey, id), framing)
  else framings.delete(framingKey(tvKey, id))
  return { ...art, framings }
}

// Functions for the tray: the pictures that the user has chosen for the next send to the wall.

export function selectInTray(art: WallArt, id: string, keys: { range: boolean; add: boolean }): WallArt {
  const ids = art.staged.map((piece) => piece.id)
  const from = art.anchor === null ? -1 : ids.indexOf(art.anchor)
  if (keys.range && from >= 0) {
    const to = ids.indexOf(id)
    const range = ids.slice(Math.min(from, to), Math.max(from, to) + 1)
    return withSelection(art, keys.add ? [...art.picked, ...range] : range)
  }
  const isPicked = art.picked.includes(id)
  if (keys.add) {
    const picked = isPicked ? art.picked.filter((one) => one !== id) : [...art.picked, id]
    return { ...withSelection(art, picked), anchor: id }
  }
  return { ...art, picked: isPicked && art.picked.length === 1 ? [] : [id], anchor: id }
}

export function withSelection(art: WallArt, ids: readonly string[]): WallArt {
  const picked = art.staged.flatMap(({ id }) => (ids.includes(id) ? [id] : []))
  const isSame = picked.length === art.picked.length && picked.every((id, index) => id === art.picked[index])
  return isSame ? art : { ...art, picked }
}

/**
 * Adds pictures to the tray. A picture that spans the wall is replaced if the user has only looked at it, and stays if
 * the user has framed it.
 */
export function addToTray(art: WallArt, added: readonly StagedArt[]): WallArt {
  const picture = art.arrangement === 'split' && pictureForAllTvs(art)
  const isOnlyTried = picture && !art.framings.has(framingKey(null, picture.id))
  return isOnlyTried ? { ...noArt, staged: added } : { ...art, staged: [...art.staged, ...added] }
}

export function removeFromTray(art: WallArt, id: string): WallArt {
  if (pictureForAllTvs(art)) return noArt
  const without = [...art.queues.keys()].reduce((art, tvKey) => removeFromQueue(art, tvKey, id), art)
  return {
    ...without,
    staged: art.staged.filter((piece) => piece.id !== id),
    picked: art.picked.filter((one) => one !== id),
  }
}

/**
 * Removes all art after a send, including pictures that no TV got. If the user has changed the TVs' art during the
 * send, removes only what was sent.
 */
export function artAfterSend(art: WallArt, sent: WallArt): WallArt {
  if (art.staged === sent.staged && art.queues === sent.queues) return noArt
  const sentTo = isArtChosenPerTv(sent) ? sent.queues : new Map<TvKey, readonly string[]>()
  const without = [...sentTo].reduce(
    (art, [tvKey, ids]) => ids.reduce((art, id) => removeFromQueue(art, tvKey, id), art),
    art,
  )
  const isSent = ({ id }: StagedArt) =>
    id === pictureForAllTvs(sent)?.id || [...sentTo.values()].some((ids) => ids.includes(id))
  const isWaiting = ({ id }: StagedArt) => [...without.queues.values()].some((ids) => ids.includes(id))
  const staged = without.staged.filter((piece) => !isSent(piece) || isWaiting(piece))
  return withSelection({ ...without, staged }, without.picked)
}

// Functions for the queues: the pictures that each TV will get.

/**
 * Removes the art of TVs that are no longer on the wall. If only one TV is left, the picture for all TVs moves to its
 * queue, because a picture that spans a wall has no mat.
 */
export function keepArtOnlyFor(art: WallArt, tvKeys: readonly TvKey[]): WallArt {
  const missing = [...art.queues.keys()].filter((tvKey) => !tvKeys.includes(tvKey))
  const kept = missing.reduce(withoutQueueOfTv, art)
  const [tvKey, ...others] = tvKeys
  return tvKey && others.length === 0 && pictureForAllTvs(kept)
    ? addToQueue(kept, tvKey, [kept.staged[0]!.id])
    : kept
}

export function removeFromQueue(art: WallArt, tvKey: TvKey, id: string): WallArt {
  const queue = art.queues.get(tvKey)
  if (!queue?.includes(id)) return art
  return withPieceFraming(
    withQueue(
      art,
      tvKey,
      queue.filter((one) => one !== id),
    ),
    tvKey,
    id,
    null,
  )
}

/** Removes all pictures that a TV was to get, so that it keeps what it shows now. */
export function withoutQueueOfTv(art: WallArt, tvKey: TvKey): WallArt {
  return {
    ...withQueue(art, tvKey, []),
    framings: new Map([...art.framings].filter(([key]) => !key.startsWith(framingKey(tvKey, '')))),
    selected: art.selected === tvKey ? null : art.selected,
  }
}

export function addToQueue(art: WallArt, tvKey: TvKey, ids: readonly string[]): WallArt {
  const queue = art.queues.get(tvKey) ?? []
  const added = ids.filter((id) => !queue.includes(id))
  return added.length > 0 ? withQueue(art, tvKey, [...queue, ...added]) : art
}

/** Moves a picture within a TV's queue. `to` is the picture's new index; null moves it to the end. */
export function reorderQueue(art: WallArt, tvKey: TvKey, from: number, to: number | null): WallArt {
  const queue = art.queues.get(tvKey) ?? []
  const moved = queue[from]
  if (moved === undefined || from === to) return art
  const others = queue.filter((_, index) => index !== from)
  return withQueue(art, tvKey, others.toSpliced(to ?? others.length, 0, moved))
}

/** Exchanges the queues of two TVs, including the framings of their pictures. */
export function swapQueues(art: WallArt, one: TvKey, other: TvKey): WallArt {
  const swapped = withQueue(
    withQueue(art, one, art.queues.get(other) ?? []),
    other,
    art.queues.get(one) ?? [],
  )
  const [ofOne, ofOther] = [framingKey(one, ''), framingKey(other, '')]
  const framings = [...art.framings].map(([key, framing]): [string, Framing] => {
    if (key.startsWith(ofOne)) return [ofOther + key.slice(ofOne.length), framing]
    if (key.startsWith(ofOther)) return [ofOne + key.slice(ofOther.length), framing]
    return [key, framing]
  })
  return { ...swapped, framings: new Map(framings), active: new Map() }
}

function withQueue(art: WallArt, tvKey: TvKey, queue: readonly string[]): WallArt {
  const queues = new Map(art.queues)
  if (queue.length === 0) {
    queues.delete(tvKey)
    return { ...art, queues }
  }
  queues.set(tvKey, queue)
  // With "one", the picture stays with its TV when it is the last one in the tray. Otherwise, it would then span the
  // wall.
  return { ...art, queues, arrangement: 'one' }
}
