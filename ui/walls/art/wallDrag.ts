import type { TvKey } from '../../../shared/tvKeys'
import type { WallArt } from './wallArt'
import { addToQueue, reorderQueue, swapQueues, removeFromQueue } from './queueChanges'

/** What the user is dragging on the wall's screen. */
export type WallDragPayload =
  /** A picture from the tray. */
  | { stagedId: string; fromQueue?: undefined }
  /** All selected pictures of the tray. */
  | { stagedIds: readonly string[] }
  /** A picture from a TV's queue. */
  | { stagedId: string; fromQueue: TvKey; stackIndex: number }
  /** The whole queue of a TV. */
  | { fromTvKey: TvKey }

/**
 * Where something is dropped: on the TV, on its queue, or on the picture with this index in the queue. The queue is the
 * list of pictures that will be sent to the TV.
 */
export type DropPlace = 'tv' | 'queue' | number

export interface DropTarget {
  tvKey: TvKey
  place: DropPlace
}

/**
 * What is highlighted in a queue during a drag: the whole queue, or the side of a picture where the dragged picture
 * would be inserted.
 */
export type QueueHighlight = 'queue' | { piece: number; side: 'before' | 'after' }

/** The data type of drags that begin on the wall's screen. Dragged files and texts have other types. */
export const dragType = 'application/x-orvella-wall-art'

/** The art after something was dropped on this TV, its queue, or a picture in its queue. */
export function artAfterDrop(
  art: WallArt,
  targetTvKey: TvKey,
  payload: WallDragPayload,
  place: DropPlace,
): WallArt {
  if ('fromTvKey' in payload) {
    return payload.fromTvKey === targetTvKey ? art : swapQueues(art, payload.fromTvKey, targetTvKey)
  }
  if ('stagedIds' in payload) return addToQueue(art, targetTvKey, payload.stagedIds)
  const { stagedId, fromQueue } = payload
  if (fromQueue === undefined) return addToQueue(art, targetTvKey, [stagedId])
  if (fromQueue === targetTvKey) {
    return place === 'tv'
      ? art
      : reorderQueue(art, targetTvKey, payload.stackIndex, place === 'queue' ? null : place)
  }
  if (art.queues.get(targetTvKey)?.includes(stagedId)) return art
  return addToQueue(removeFromQueue(art, fromQueue, stagedId), targetTvKey, [stagedId])
}

/**
 * What to highlight in a queue. A picture from the same queue is inserted at the pointer. For art from elsewhere, the
 * place within the queue makes no difference, so the whole queue is highlighted.
 */
export function queueHighlight(
  payload: WallDragPayload | null,
  { tvKey, place }: DropTarget,
): QueueHighlight | null {
  if (!payload || place === 'tv') return null
  if ('fromTvKey' in payload) return payload.fromTvKey === tvKey ? null : 'queue'
  if (!('stackIndex' in payload) || payload.fromQueue !== tvKey) return 'queue'
  if (place === 'queue' || place === payload.stackIndex) return null
  return { piece: place, side: place > payload.stackIndex ? 'after' : 'before' }
}

/**
 * Says what a drop on a TV would do. Null if nothing is being dragged, or if the dragged art comes from the same TV.
 */
export function dropHint(art: WallArt, targetTvKey: TvKey, payload: WallDragPayload | null): string | null {
  if (!payload) return null
  if ('fromTvKey' in payload) return payload.fromTvKey === targetTvKey ? null : 'Swap'
  const queue = art.queues.get(targetTvKey)
  if ('stagedIds' in payload) {
    const added = payload.stagedIds.filter((id) => !queue?.includes(id)).length
    return added > 0 ? `Add ${added} here` : 'Already on this TV'
  }
  if (payload.fromQueue === targetTvKey) return null
  if (queue?.includes(payload.stagedId)) return 'Already on this TV'
  if (payload.fromQueue !== undefined) return 'Move here'
  return queue ? 'Add to stack' : 'Drop here'
}
