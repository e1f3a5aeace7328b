import { useEffect } from 'react'
import { hostBridge } from '../bridge'
import { useTvReportedOrientation } from '../tv/useTvReportedOrientation'
import { authService } from '../window/account/authService'
import { useStoreActions, useStoreState } from '../window/store/appStore'
import { useSessionRefresh } from './useSessionRefresh'

/** Keeps the store in sync with the host while the window exists. */
export function AppEffects() {
  const loadTvs = useStoreActions((actions) => actions.tvManagement.loadSelectedTVs)
  const loadWalls = useStoreActions((actions) => actions.walls.load)
  const { loadUser, setUser, forgetUser, resyncHostSession } = useStoreActions((actions) => actions.auth)
  const updateFromProgress = useStoreActions((actions) => actions.collectionSync.updateFromProgress)
  const { hasResolvedSession, isAuthenticated, user } = useStoreState((state) => state.auth)
  const userId = user?.id

  useEffect(() => {
    void loadTvs()
    void loadWalls()
    void loadUser()
  }, [loadTvs, loadWalls, loadUser])

  useEffect(() => {
    // Loads the walls again when a sync with the account has changed them.
    return hostBridge?.walls.onSynced(() => void loadWalls())
  }, [loadWalls])

  useEffect(() => hostBridge?.collections.onTvSyncProgress(updateFromProgress), [updateFromProgress])

  useEffect(() => hostBridge?.settings.onTvsChanged(() => void loadTvs()), [loadTvs])

  // Loads the TVs again after a sign-in, because the host then adds the TVs of the user's account.
  useEffect(() => {
    if (hasResolvedSession) void loadTvs()
  }, [hasResolvedSession, userId, loadTvs])

  useEffect(() => {
    const authToken = isAuthenticated && authService.getToken()
    if (!authToken) return
    hostBridge?.installation
      .identify({ authToken, eventType: 'login' })
      .catch((error: unknown) => console.error('Installation identify failed:', error))
  }, [isAuthenticated])

  useSessionRefresh(userId, authService)
  useEffect(() => {
    const onRefreshed = () => void resyncHostSession()
    window.addEventListener('auth:session-refreshed', onRefreshed)
    return () => window.removeEventListener('auth:session-refreshed', onRefreshed)
  }, [resyncHostSession])
  useTvReportedOrientation()

  // Signs the user out when the server refuses to renew the session. The tokens have already been deleted.
  useEffect(() => {
    const onExpired = () => {
      console.log('Session expired - clearing auth state')
      // Removes the user from the window at once, without waiting for the host.
      setUser(null)
      void forgetUser()
    }
    window.addEventListener('auth:session-expired', onExpired)
    return () => window.removeEventListener('auth:session-expired', onExpired)
  }, [setUser, forgetUser])

  return null
}
