import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { useStoreState } from '../window/store/appStore'

/** Leads to the sign-in, and from there back here. */
export function useSignInFirst(returnTo: string): void {
  const { isAuthenticated, hasResolvedSession } = useStoreState((state) => state.auth)
  const navigate = useNavigate()
  const isSignedOut = hasResolvedSession && !isAuthenticated
  useEffect(() => {
    if (isSignedOut) void navigate('/auth', { replace: true, state: { returnTo } })
  }, [isSignedOut, navigate, returnTo])
}
