import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { useStoreState } from '../appStore'

/** Sends a signed-out user to the sign-in screen, which returns to `returnTo` afterwards. */
export function useRedirectToSignIn(returnTo: string): void {
  const { isAuthenticated, hasResolvedSession } = useStoreState((state) => state.auth)
  const navigate = useNavigate()
  const isSignedOut = hasResolvedSession && !isAuthenticated
  useEffect(() => {
    if (isSignedOut) void navigate('/auth', { replace: true, state: { returnTo } })
  }, [isSignedOut, navigate, returnTo])
}
