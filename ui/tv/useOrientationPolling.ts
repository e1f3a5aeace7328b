import { useEffect } from 'react'
import type { TvKey } from '../../shared/tvKeys'
import { hostBridge } from '../bridge'

const askEveryMs = 3000

/**
 * While the component is visible, the host asks these TVs for their orientation every few seconds. So the window soon
 * shows that a TV was turned on its mount. TVs that aren't connected are skipped.
 */
export function useOrientationPolling(tvKeys: readonly TvKey[]): void {
  const keys = JSON.stringify(tvKeys)
  useEffect(() => {
    if (keys === '[]') return
    const ask = () => {
      if (!document.hidden) hostBridge.walls.updateOrientations(JSON.parse(keys) as TvKey[]).catch(() => {})
    }
    ask()
    const timer = window.setInterval(ask, askEveryMs)
    document.addEventListener('visibilitychange', ask)
    return () => {
      window.clearInterval(timer)
      document.removeEventListener('visibilitychange', ask)
    }
  }, [keys])
}
