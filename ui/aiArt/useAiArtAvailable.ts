import { useEffect, useState } from 'react'
import { hostBridge } from '../bridge'
import { RequestFailure } from '../window/requestFailure'
import { useStoreState } from '../appStore'
import { retryWhenOnlineOrAfterDelay } from '../window/retryWhenOnlineOrAfterDelay'
import { aiArtApi } from './aiArtApi'

/**
 * Whether the account server offers AI art. Always false in builds for an app store. While the server is asked again,
 * the last answer stays valid. If the server can't be reached, the hook repeats the question until an answer comes.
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
          signal.addEventListener(
            'abort',
            retryWhenOnlineOrAfterDelay(() => void ask()),
          )
        } else setAvailable(false)
      }
    }
    void ask()
    return () => gone.abort()
  }, [isSignedIn])

  return isAvailable
}
