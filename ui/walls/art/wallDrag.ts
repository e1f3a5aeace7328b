import type { PoolTvKey } from '../../../shared/tvKeys'
import { append, reorder, swapQueues, takeOff, type WallArt } from './wallArt'

/** What is being dragged on the wall's screen. */
export type WallDragPayload =
  /** A piece of the tray. */
  | { stagedId: string; fromQueue?: undefined }
  /** The picked pieces of the tray. */
  | { stagedIds: readonly string[] }
  /** A piece out of a TV's queue. */
  | { stagedId: string; fromQueue: PoolTvKey; stackIndex: number }
  /** All that a TV was to get. */
  | { fromTvKey: PoolTvKey }

/** Where it is let go: on the TV itself, on its queue, or on a piece of it. */
export type DropPlace = 'tv' | 'queue' | number

export interface DropTarget {
  tvKey: PoolTvKey
  place: DropPlace
}

/** What a queue marks during a drag: all of itself, or the side of a piece where the dragged one will be. */
export type QueueMark = 'queue' | { piece: number; side: 'before' | 'after' }

/** Another screen's drag, a file or a text never has it. */
export const dragType = 'application/x-orvella-wall-art'

export function drop(art: WallArt, tvKey: PoolTvKey, payload: WallDragPayload, place: DropPlace): WallArt {
  if ('fromTvKey' in payload) {
    return payload.fromTvKey === tvKey ? art : swapQueues(art, payload.fromTvKey, tvKey)
  }
  if ('stagedIds' in payload) return append(art, tvKey, payload.stagedIds)
  const { stagedId, fromQueue } = payload
  if (fromQueue === undefined) return append(art, tvKey, [stagedId])
  if (fromQueue === tvKey) {
    return place === 'tv' ? art : reorder(art, tvKey, payload.stackIndex, place === 'queue' ? null : place)
  }
  if (art.queues.get(tvKey)?.includes(stagedId)) return art
  return append(takeOff(art, fromQueue, stagedId), tvKey, [stagedId])
}

/** Only a piece of the same queue takes the place under the pointer. Others go to the end. */
export function queueMark(payload: WallDragPayload | null, { tvKey, place }: DropTarget): QueueMark | null {
  if (!payload || place === 'tv') return null
  if ('fromTvKey' in payload) return payload.fromTvKey === tvKey ? null : 'queue'
  if (!('stackIndex' in payload) || payload.fromQueue !== tvKey) return 'queue'
  if (place === 'queue' || place === payload.stackIndex) return null
  return { piece: place, side: place > payload.stackIndex ? 'after' : 'before' }
}

/** What letting go over a TV would do; null where it would do nothing worth saying. */
export function dropHint(art: WallArt, tvKey: PoolTvKey, payload: WallDragPayload | null): string | null {
  if (!payload) return null
  if ('fromTvKey' in payload) return payload.fromTvKey === tvKey ? null : 'Swap'
  const queue = art.queues.get(tvKey)
  if ('stagedIds' in payload) {
    const added = payload.stagedIds.filter((id) => !queue?.includes(id)).length
    return added > 0 ? `Add ${added} here` : 'Already on this TV'
  }
  if (payload.fromQueue === tvKey) return null
  if (queue?.includes(payload.stagedId)) return 'Already on this TV'
  if (payload.fromQueue !== undefined) return 'Move here'
  return queue ? 'Add to stack' : 'Drop here'
}
