import { useEffect, useState } from 'react'
import { hostBridge } from '../bridge'
import { jsonStorage } from '../window/jsonStorage'
import { RequestFailure } from '../window/requestFailure'
import { useStoreState } from '../appStore'
import { retryWhenOnlineOrAfterDelay } from '../window/retryWhenOnlineOrAfterDelay'
import { aiArtApi } from './aiArtApi'

const storageKey = 'aiArtAvailable'

/** True if the server can't be reached or has failed, so that it is unknown whether it offers AI art. */
const isServerDown = (error: unknown) =>
  error instanceof RequestFailure && (error.status === null || error.status >= 500)

/**
 * Whether the account server offers AI art. Always false in builds for an app store. Until the server answers, its last
 * answer stays valid, also after a restart, so that the sidebar doesn't move while it loads. If the server can't be
 * reached or fails, the hook repeats the question until an answer comes.
 */
export function useAiArtAvailable(): boolean {
  const isSignedIn = useStoreState((state) => state.auth.isAuthenticated)
  const [isAvailable, setAvailable] = useState(
    () => !hostBridge.isStoreBuild && jsonStorage.get<boolean>(storageKey, false),
  )

  useEffect(() => {
    if (hostBridge.isStoreBuild) return
    const gone = new AbortController()
    const { signal } = gone
    const storeAnswer = (answer: boolean) => {
      setAvailable(answer)
      jsonStorage.set(storageKey, answer)
    }
    const ask = async () => {
      try {
        await aiArtApi.getOptions()
        if (!signal.aborted) storeAnswer(true)
      } catch (error) {
        if (signal.aborted) return
        if (isServerDown(error)) {
          signal.addEventListener(
            'abort',
            retryWhenOnlineOrAfterDelay(() => void ask()),
          )
        } else storeAnswer(false)
      }
    }
    void ask()
    return () => gone.abort()
  }, [isSignedIn])

  return isAvailable
}
