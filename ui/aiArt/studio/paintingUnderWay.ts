import { useSyncExternalStore } from 'react'
import { sessionStore } from '../../window/account/sessionStore'
import { withPageKeptOpen } from '../../window/withPageKeptOpen'

let isUnderWay = false
const listeners = new Set<() => void>()

function set(now: boolean): void {
  isUnderWay = now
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
export async function runPaintingRequest<T>(paint: () => Promise<T>): Promise<T> {
  const { sessionSignal } = sessionStore
  const end = () => set(false)
  set(true)
  sessionSignal.addEventListener('abort', end)
  try {
    return await withPageKeptOpen(paint)
  } finally {
    sessionSignal.removeEventListener('abort', end)
    if (!sessionSignal.aborted) end()
  }
}

export const isPaintingUnderWay = () => isUnderWay
export const useIsPaintingUnderWay = () => useSyncExternalStore(subscribe, isPaintingUnderWay)
