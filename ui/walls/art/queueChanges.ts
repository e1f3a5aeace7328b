import type { TvKey } from '../../../shared/tvKeys'
import { framingKey, pictureForAllTvs, withPieceFraming, type Framing, type WallArt } from './wallArt'

// Changes of the queues: the pictures that each TV will get.

/**
 * Removes the art of TVs that are no longer on the wall. If only one TV is left, moves the picture for all TVs to this
 * TV's queue, so that it is shown with its mat. A picture that spans a wall has none.
 */
export function adaptArtToWallTvs(art: WallArt, tvKeys: readonly TvKey[]): WallArt {
  const missing = [...art.queues.keys()].filter((tvKey) => !tvKeys.includes(tvKey))
  const kept = missing.reduce(withoutQueueOfTv, art)
  const [tvKey, ...others] = tvKeys
  return tvKey && others.length === 0 && pictureForAllTvs(kept)
    ? addToQueue(kept, tvKey, [kept.staged[0]!.id])
    : kept
}

/** Removes a picture from a TV's queue, and forgets how the user has framed it there. */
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

/**
 * Adds pictures to a TV's queue. Changes the arrangement to "one", so that the tray's only picture isn't sent to all
 * TVs any more. If the user is framing the art of another TV, ends that, so that this TV is no longer drawn faintly.
 */
export function addToQueue(art: WallArt, tvKey: TvKey, ids: readonly string[]): WallArt {
  const queue = art.queues.get(tvKey) ?? []
  const added = ids.filter((id) => !queue.includes(id))
  if (added.length === 0) return art
  const selected = art.selected === tvKey ? tvKey : null
  return { ...withQueue(art, tvKey, [...queue, ...added]), selected }
}

/** Moves a picture within a TV's queue to another index. Null moves it to the end. */
export function reorderQueue(
  art: WallArt,
  tvKey: TvKey,
  fromIndex: number,
  toIndexOrEnd: number | null,
): WallArt {
  const queue = art.queues.get(tvKey) ?? []
  const moved = queue[fromIndex]
  if (moved === undefined || fromIndex === toIndexOrEnd) return art
  const others = queue.filter((_, index) => index !== fromIndex)
  return withQueue(art, tvKey, others.toSpliced(toIndexOrEnd ?? others.length, 0, moved))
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
  // Without "one", all TVs would get this picture as soon as it is the only one in the tray.
  return { ...art, queues, arrangement: 'one' }
}
