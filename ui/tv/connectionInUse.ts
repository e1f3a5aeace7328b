import { useSyncExternalStore } from 'react'

let works = 0
const listeners = new Set<() => void>()

function changeBy(difference: number): void {
  works += difference
  for (const listener of [...listeners]) listener()
}

/**
 * Marks the main TV connection as needed by this page for as long as the work runs, on failure too. Open TV
 * screens leave the connection alone meanwhile. Wrap everything from the choice of the TV to the last upload or
 * show, `ensureTvConnected` and the preparing in between included.
 */
export async function withConnectionInUse<T>(work: () => Promise<T>): Promise<T> {
  changeBy(1)
  try {
    return await work()
  } finally {
    changeBy(-1)
  }
}

export const isConnectionInUse = () => works > 0

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** As `isConnectionInUse`, for components. */
export const useConnectionInUse = () => useSyncExternalStore(subscribe, isConnectionInUse)
