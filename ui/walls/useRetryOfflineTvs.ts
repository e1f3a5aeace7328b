import { useEffect } from 'react'
import type { WallPanel } from '../../shared/bridge/settings'
import { hostBridge } from '../bridge'

/** When the user opens a wall or adds TVs to it, the host tries at once to connect those of its TVs that are offline. */
export function useRetryOfflineTvs(panels: readonly WallPanel[] = []): void {
  const tvKeys = JSON.stringify(panels.map(({ tvKey }) => tvKey))
  useEffect(() => {
    if (tvKeys === '[]') return
    hostBridge.walls
      .retryOffline(JSON.parse(tvKeys) as string[])
      .catch((error: unknown) => console.warn('Could not look for offline TVs:', error))
  }, [tvKeys])
}
