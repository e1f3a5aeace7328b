import { useEffect, useEffectEvent } from 'react'
import type { WallPanel } from '../../shared/bridge/settings'
import { hostBridge } from '../bridge'
import { useIsNewVisit } from '../window/useIsNewVisit'

/** When the user opens a wall or adds TVs to it, the host tries at once to connect those of its TVs that are offline. */
export function useRetryOfflineTvs(panels: readonly WallPanel[] = []): void {
  const wakes = useIsNewVisit()
  const retry = useEffectEvent((tvKeys: string[]) => {
    hostBridge.walls
      .retryOffline(tvKeys, { wakes })
      .catch((error: unknown) => console.warn('Could not look for offline TVs:', error))
  })
  const tvKeys = JSON.stringify(panels.map(({ tvKey }) => tvKey))
  useEffect(() => {
    if (tvKeys !== '[]') retry(JSON.parse(tvKeys) as string[])
  }, [tvKeys])
}
