import { useSyncExternalStore } from 'react'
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

/** Marks a painting as in progress until its answer comes, even if its screen is closed. Only one may run at a time. */
export async function withPaintingUnderWay<T>(paint: () => Promise<T>): Promise<T> {
  set(true)
  try {
    return await withWorkUnderWay(paint)
  } finally {
    set(false)
  }
}

export const isPaintingUnderWay = () => isUnderWay
export const usePaintingUnderWay = () => useSyncExternalStore(subscribe, isPaintingUnderWay)
