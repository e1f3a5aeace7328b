import { useEffect } from 'react'
import { hostBridge } from '../bridge'
import { refreshOnReturnUntilDone } from './refreshOnReturnUntilDone'

/**
 * Connects offline TVs when the page is loaded, and when the user returns to the window, because the TVs may have been
 * switched on in the meantime. The host itself tries this only every few minutes. TVs that are off stay off.
 */
export function useConnectTvsOnReturn(): void {
  useEffect(() => {
    const connect = async () => {
      await hostBridge.walls.retryOffline()
      return true
    }
    connect().catch(() => {})
    return refreshOnReturnUntilDone(connect)
  }, [])
}
