import { useEffect } from 'react'
import { hostBridge } from '../bridge'

/** Whoever opens a wall wants its TVs: those that were given up are tried again at once. */
export function useRetryOfflineWalls(): void {
  useEffect(() => {
    hostBridge.walls
      .retryOffline()
      .catch((error: unknown) => console.warn('Could not look for offline TVs:', error))
  }, [])
}
