import type { Artwork } from '../../../shared/artwork'
import type { WallFraming } from '../../../shared/bridge/scenesAndWalls'
import type { PoolTvKey } from '../../../shared/tvKeys'

/** A picture that lies ready for the wall, as a copy of its own. */
export interface StagedArt {
  id: string
  path: string
  width: number
  height: number
  name: string
  /** Null for a photo that no catalogue knows. */
  source: Artwork
}

/** Handed out TV by TV, one picture across the wall, or the same on each. */
export type Arrangement = 'one' | 'split' | 'same'

export type Framing = Required<WallFraming>

/** Everything about art that is on its way to a wall. Each step below answers a new record. */
export interface WallArt {
  /** In the order of the tray. */
  staged: readonly StagedArt[]
  arrangement: Arrangement
  /** In the order of the tray. */
  picked: readonly string[]
  /** Where a range of picked pieces begins. */
  anchor: string | null
  /** What each TV will get, the first for its screen. In the order in which the TVs got their first piece. */
  queues: ReadonlyMap<PoolTvKey, readonly string[]>
  /** The TV whose art is being framed. */
  selected: PoolTvKey | null
  /** Of a TV's queue, the piece that is being framed. */
  active: ReadonlyMap<PoolTvKey, string>
  /** By `framingKey`; a piece that nobody has moved has none. */
  framings: ReadonlyMap<string, Framing>
  /** Of the picture that goes across the wall. */
  wallFraming: Framing
}

export const centred: Framing = { zoom: 1, cx: 0.5, cy: 0.5 }

export const noArt: WallArt = {
  staged: [],
  arrangement: 'one',
  picked: [],
  anchor: null,
  queues: new Map(),
  selected: null,
  active: new Map(),
  framings: new Map(),
  wallFraming: centred,
}

export const framingKey = (tvKey: PoolTvKey, id: string): string => `${tvKey}|${id}`

export const isMoved = ({ zoom, cx, cy }: Framing): boolean => zoom !== 1 || cx !== 0.5 || cy !== 0.5

type Tray = Pick<WallArt, 'staged' | 'arrangement'>

/** The one picture that all TVs get; null while pictures are handed out TV by TV. */
export const wholeWallPicture = ({ staged, arrangement }: Tray): StagedArt | null =>
  staged.length === 1 && arrangement !== 'one' ? staged[0]! : null

export const isHandedOut = (art: Tray): boolean => art.staged.length > 0 && !wholeWallPicture(art)

export const stagedById = ({ staged }: Pick<WallArt, 'staged'>, id: string | undefined): StagedArt | null =>
  staged.find((piece) => piece.id === id) ?? null

/** The TV whose art can be moved now. */
export const cropTargetOf = (art: WallArt): PoolTvKey | null =>
  isHandedOut(art) && art.selected !== null && art.queues.has(art.selected) ? art.selected : null

/** The piece of a TV's queue that is framed, else the one for its screen. */
export function activePieceOf(art: WallArt, tvKey: PoolTvKey): StagedArt | null {
  const queue = art.queues.get(tvKey) ?? []
  const active = art.selected === tvKey ? art.active.get(tvKey) : undefined
  return stagedById(art, active && queue.includes(active) ? active : queue[0])
}

export const framingOf = (art: WallArt, tvKey: PoolTvKey, id: string): Framing =>
  art.framings.get(framingKey(tvKey, id)) ?? centred

export function frame(art: WallArt, tvKey: PoolTvKey, id: string, framing: Framing | null): WallArt {
  const framings = new Map(art.framings)
  if (framing) framings.set(framingKey(tvKey, id), framing)
  else framings.delete(framingKey(tvKey, id))
  return { ...art, framings }
}

// The tray

export function pick(art: WallArt, id: string, keys: { range: boolean; add: boolean }): WallArt {
  const ids = art.staged.map((piece) => piece.id)
  const from = art.anchor === null ? -1 : ids.indexOf(art.anchor)
  if (keys.range && from >= 0) {
    const to = ids.indexOf(id)
    const range = ids.slice(Math.min(from, to), Math.max(from, to) + 1)
    return pickAll(art, keys.add ? [...art.picked, ...range] : range)
  }
  const isPicked = art.picked.includes(id)
  if (keys.add) {
    const picked = isPicked ? art.picked.filter((one) => one !== id) : [...art.picked, id]
    return { ...pickAll(art, picked), anchor: id }
  }
  return { ...art, picked: isPicked && art.picked.length === 1 ? [] : [id], anchor: id }
}

export function pickAll(art: WallArt, ids: readonly string[]): WallArt {
  const picked = art.staged.flatMap(({ id }) => (ids.includes(id) ? [id] : []))
  const isSame = picked.length === art.picked.length && picked.every((id, index) => id === art.picked[index])
  return isSame ? art : { ...art, picked }
}

export function removeStaged(art: WallArt, id: string): WallArt {
  if (wholeWallPicture(art)) return clearArt(art)
  const without = [...art.queues.keys()].reduce((art, tvKey) => takeOff(art, tvKey, id), art)
  return {
    ...without,
    staged: art.staged.filter((piece) => piece.id !== id),
    picked: art.picked.filter((one) => one !== id),
  }
}

/** The arrangement stays as it was chosen. */
export const clearArt = ({ arrangement, wallFraming }: WallArt): WallArt => ({
  ...noArt,
  arrangement,
  wallFraming,
})

// The TVs' queues

export function takeOff(art: WallArt, tvKey: PoolTvKey, id: string): WallArt {
  const queue = art.queues.get(tvKey)
  if (!queue?.includes(id)) return art
  return frame(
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

/** The TV keeps what it shows. */
export function clearQueue(art: WallArt, tvKey: PoolTvKey): WallArt {
  return {
    ...withQueue(art, tvKey, []),
    framings: new Map([...art.framings].filter(([key]) => !key.startsWith(framingKey(tvKey, '')))),
    selected: art.selected === tvKey ? null : art.selected,
  }
}

export function append(art: WallArt, tvKey: PoolTvKey, ids: readonly string[]): WallArt {
  const queue = art.queues.get(tvKey) ?? []
  const added = ids.filter((id) => !queue.includes(id))
  return added.length > 0 ? withQueue(art, tvKey, [...queue, ...added]) : art
}

/** Takes the piece at one place out and puts it in at another one of the shortened queue; null means the end. */
export function reorder(art: WallArt, tvKey: PoolTvKey, from: number, to: number | null): WallArt {
  const queue = art.queues.get(tvKey) ?? []
  const moved = queue[from]
  if (moved === undefined || from === to) return art
  const others = queue.filter((_, index) => index !== from)
  return withQueue(art, tvKey, others.toSpliced(to ?? others.length, 0, moved))
}

/** Two TVs exchange what they will get, with the framings. */
export function swapQueues(art: WallArt, one: PoolTvKey, other: PoolTvKey): WallArt {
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

function withQueue(art: WallArt, tvKey: PoolTvKey, queue: readonly string[]): WallArt {
  const queues = new Map(art.queues)
  if (queue.length > 0) queues.set(tvKey, queue)
  else queues.delete(tvKey)
  return { ...art, queues }
}
