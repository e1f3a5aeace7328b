import { useEffect } from 'react'
import { hostBridge } from '../bridge'
import { useStoreActions, useStoreState } from './store/appStore'

/** Keeps the store in step with the host for as long as the window lives. */
export function AppEffects() {
  const loadTvs = useStoreActions((actions) => actions.tvManagement.loadSelectedTVs)
  const loadWalls = useStoreActions((actions) => actions.walls.load)
  const { setUser, setResolvedSession } = useStoreActions((actions) => actions.auth)
  const hasResolvedSession = useStoreState((state) => state.auth.hasResolvedSession)
  const userId = useStoreState((state) => state.auth.user?.id)

  useEffect(() => {
    void loadTvs()
    void loadWalls()
    // The account has changed this computer's walls.
    return hostBridge?.walls.onSynced(() => void loadWalls())
  }, [loadTvs, loadWalls])

  // The host merges the TVs of whoever signs in with its own.
  useEffect(() => {
    if (hasResolvedSession) void loadTvs()
  }, [hasResolvedSession, userId, loadTvs])

  // The server has refused to renew the session, and its tokens are gone already.
  useEffect(() => {
    const onExpired = () => {
      console.log('Session expired - clearing auth state')
      hostBridge?.auth
        .clearSessionUser()
        .catch((error: unknown) => console.error('Failed to clear main-process auth session:', error))
      setUser(null)
      setResolvedSession(true)
    }
    window.addEventListener('auth:session-expired', onExpired)
    return () => window.removeEventListener('auth:session-expired', onExpired)
  }, [setUser, setResolvedSession])

  return null
}
