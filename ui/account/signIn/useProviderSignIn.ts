import { useEffect, useRef } from 'react'
import toast from 'react-hot-toast'
import type { SignInProvider } from '../../../shared/bridge/account'
import { hostBridge } from '../../bridge'
import { signInErrorMessage } from '../../window/toUserMessage'
import { useStoreActions } from '../../appStore'

const names = { google: 'Google', apple: 'Apple' }

const showError = (error: unknown, fallback: string) => toast.error(signInErrorMessage(error, fallback))

/**
 * Returns a function that starts a sign-in with Google or Apple. The user continues outside this window, and the host
 * then sends the result. If the user has left the sign-in screen, `AppEffects` handles the result.
 */
export function useProviderSignIn(onSignedIn?: () => void): (provider: SignInProvider) => Promise<void> {
  const complete = useStoreActions((actions) => actions.auth.handleOAuthCallback)
  const latest = useRef(onSignedIn)
  useEffect(() => {
    latest.current = onSignedIn
  })

  useEffect(
    () =>
      hostBridge.auth.onOAuthCallback((result) => {
        const completeSignIn = async () => {
          if (result.error) throw new Error(result.error)
          await complete(result)
          latest.current?.()
        }
        completeSignIn().catch((error: unknown) => {
          console.error('OAuth callback error:', error)
          showError(error, 'Failed to sign in. Please try again.')
        })
      }),
    [complete],
  )

  return async (provider) => {
    try {
      await hostBridge.auth.startOAuth(provider)
    } catch (error) {
      console.error(`${names[provider]} OAuth error:`, error)
      showError(error, `Failed to start ${names[provider]} sign in`)
    }
  }
}
