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

/** A painting goes on, and is paid for, when its screen is left. No other one may be ordered until its answer comes. */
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
