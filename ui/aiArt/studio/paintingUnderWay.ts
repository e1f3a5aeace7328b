import type { PaintingMode } from '../../../shared/bridge/aiArt'
import type { Orientation } from '../../../shared/bridge/pictures'
import { Observable, useObservable } from '../../parts/observable'
import { sessionStore } from '../../window/account/sessionStore'
import { withPageKeptOpen } from '../../window/withPageKeptOpen'

export interface AiPendingPainting {
  mode: PaintingMode
  startedAt: number
  orientation: Orientation
  styleLabel: string
  subject: string
  previewUrl: string | null
}

const underWay = new Observable<AiPendingPainting | null>(null)

/**
 * Marks a painting as in progress until the server has answered, even if the user closes the screen. Until then, the
 * user can't order another painting. The mark also ends when the user signs out, so that the next user doesn't have to
 * wait.
 */
export async function withPaintingUnderWay<T>(
  painting: AiPendingPainting,
  paint: () => Promise<T>,
): Promise<T> {
  const { sessionSignal } = sessionStore
  const end = () => underWay.set(null)
  underWay.set(painting)
  sessionSignal.addEventListener('abort', end)
  try {
    return await withPageKeptOpen(paint)
  } finally {
    sessionSignal.removeEventListener('abort', end)
    if (!sessionSignal.aborted) end()
  }
}

/** The painting in progress, also if the user has left the screen and come back. Null if there is none. */
export const paintingUnderWay = underWay.get
export const usePaintingUnderWay = () => useObservable(underWay)
export const useIsPaintingUnderWay = () => usePaintingUnderWay() !== null
