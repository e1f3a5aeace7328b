import { useEffect, useEffectEvent } from 'react'
import type { WallPanel } from '../../shared/bridge/settings'
import { hostBridge } from '../bridge'
import { useIsNewVisit } from '../window/useIsNewVisit'

/** Makes the host connect a wall's offline TVs at once, when the user opens the wall or adds TVs to it. */
export function useConnectTvsWhenWallOpens(panels: readonly WallPanel[] = []): void {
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
