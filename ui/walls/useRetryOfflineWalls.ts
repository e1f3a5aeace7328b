import { useEffect } from 'react'
import { hostBridge } from '../bridge'

/** When the user opens a wall, the host tries at once to connect to all TVs that are offline. */
export function useRetryOfflineWalls(): void {
  useEffect(() => {
    hostBridge.walls
      .retryOffline()
      .catch((error: unknown) => console.warn('Could not look for offline TVs:', error))
  }, [])
}
