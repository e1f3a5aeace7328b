import { useSyncExternalStore } from 'react'
import { sessionStore } from '../../window/account/sessionStore'
import { withWorkUnderWay } from '../../window/workUnderWay'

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
 * Marks a painting as in progress until its answer comes, even if its screen is closed. Only one may run at a time, but
 * the next user doesn't wait for a painting that the previous one has ordered.
 */
export async function withPaintingUnderWay<T>(paint: () => Promise<T>): Promise<T> {
  const { signIn } = sessionStore
  const end = () => set(false)
  set(true)
  signIn.addEventListener('abort', end)
  try {
    return await withWorkUnderWay(paint)
  } finally {
    signIn.removeEventListener('abort', end)
    if (!signIn.aborted) end()
  }
}

export const isPaintingUnderWay = () => isUnderWay
export const usePaintingUnderWay = () => useSyncExternalStore(subscribe, isPaintingUnderWay)
