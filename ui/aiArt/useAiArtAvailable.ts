import { useEffect, useState } from 'react'
import { hostBridge } from '../bridge'
import { jsonStorage } from '../window/jsonStorage'
import { RequestFailure } from '../window/requestFailure'
import { useStoreState } from '../appStore'
import { retryWhenOnlineOrAfterDelay } from '../window/retryWhenOnlineOrAfterDelay'
import { aiArtApi, isAiArtNotOfferedError } from './aiArtApi'

const storageKey = 'aiArtAvailable'

/**
 * Whether the account server offers AI art. Always false in builds for an app store. Until the server answers, its last
 * answer stays valid, also after a restart, so that the sidebar doesn't move while it loads. After a failure that says
 * nothing about AI art, the hook asks again until an answer comes.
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
        // The server may offer AI art only to signed-in users. The hook asks again after the sign-in.
        const needsSignIn = !isSignedIn && error instanceof RequestFailure && error.status === 401
        if (needsSignIn || isAiArtNotOfferedError(error)) return storeAnswer(false)
        signal.addEventListener(
          'abort',
          retryWhenOnlineOrAfterDelay(() => void ask()),
        )
      }
    }
    void ask()
    return () => gone.abort()
  }, [isSignedIn])

  return isAvailable
}
