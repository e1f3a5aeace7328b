import { useSyncExternalStore } from 'react'
import type { PaintingMode } from '../../../shared/bridge/aiArt'
import type { Orientation } from '../../../shared/bridge/pictures'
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

let underWay: AiPendingPainting | null = null
const listeners = new Set<() => void>()

function set(painting: AiPendingPainting | null): void {
  underWay = painting
  listeners.forEach((listener) => listener())
}

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/**
 * Marks a painting as in progress until the server has answered, even if the user closes the screen. Until then, the
 * user can't order another painting. The mark also ends when the user signs out, so that the next user doesn't have to
 * wait.
 */
export async function runPaintingRequest<T>(
  painting: AiPendingPainting,
  paint: () => Promise<T>,
): Promise<T> {
  const { sessionSignal } = sessionStore
  const end = () => set(null)
  set(painting)
  sessionSignal.addEventListener('abort', end)
  try {
    return await withPageKeptOpen(paint)
  } finally {
    sessionSignal.removeEventListener('abort', end)
    if (!sessionSignal.aborted) end()
  }
}

/** The painting in progress, also if the user has left the screen and come back. Null if there is none. */
export const paintingUnderWay = () => underWay
export const usePaintingUnderWay = () => useSyncExternalStore(subscribe, paintingUnderWay)
export const useIsPaintingUnderWay = () => usePaintingUnderWay() !== null
