import { useEffect, useRef } from 'react'
import type { WallPanel } from '../../shared/bridge/settings'
import { hostBridge } from '../bridge'
import { useIsNewNavigation } from '../window/history/useIsNewNavigation'

/**
 * Makes the host connect a wall's offline TVs at once, when the user opens the wall and when TVs are added to it. Only
 * opening the wall wakes TVs: if TVs are added later, the user may have done that on another computer.
 */
export function useConnectTvsOfOpenWall(panels: readonly WallPanel[] = []): void {
  const mayWake = useRef(useIsNewNavigation())
  const tvKeys = JSON.stringify(panels.map(({ tvKey }) => tvKey))
  useEffect(() => {
    if (tvKeys === '[]') return
    hostBridge.walls
      .retryOffline(JSON.parse(tvKeys) as string[], { wakes: mayWake.current })
      .catch((error: unknown) => console.warn('Could not look for offline TVs:', error))
    mayWake.current = false
  }, [tvKeys])
}
