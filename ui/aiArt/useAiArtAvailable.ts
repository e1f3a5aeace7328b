import { useEffect, useState } from 'react'
import { hostBridge } from '../bridge'
import { RequestFailure } from '../window/requestFailure'
import { useStoreState } from '../window/store/appStore'
import { aiArtApi } from './aiArtApi'

/**
 * Whether the account server paints. What is known stays while it is asked again. Without an answer nobody knows: then
 * it is asked once more as soon as the window is online.
 */
export function useAiArtAvailable(): boolean {
  const isSignedIn = useStoreState((state) => state.auth.isAuthenticated)
  const [isAvailable, setAvailable] = useState(false)

  useEffect(() => {
    if (hostBridge?.isStoreBuild) return
    const gone = new AbortController()
    const { signal } = gone
    const ask = async () => {
      try {
        await aiArtApi.getOptions()
        if (!signal.aborted) setAvailable(true)
      } catch (error) {
        if (signal.aborted) return
        if (error instanceof RequestFailure && error.status === null) {
          window.addEventListener('online', () => void ask(), { once: true, signal })
        } else setAvailable(false)
      }
    }
    void ask()
    return () => gone.abort()
  }, [isSignedIn])

  return isAvailable
}
