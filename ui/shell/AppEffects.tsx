import { useEffect } from 'react'
import toast from 'react-hot-toast'
import { showSessionEndedMessage } from '../account/showSessionEndedMessage'
import { useProviderSignIn } from '../account/signIn/useProviderSignIn'
import { hostBridge } from '../bridge'
import { useSendChangesToRunningSync } from '../collections/sync/useSendChangesToRunningSync'
import { authService } from '../window/account/authService'
import { useStoreActions, useStoreState } from '../appStore'
import { retryWhenOnlineOrAfterDelay } from '../window/retryWhenOnlineOrAfterDelay'
import { useAccountRefreshOnReturn } from './useAccountRefreshOnReturn'
import { useConnectTvsOnReturn } from './useConnectTvsOnReturn'
import { useMessagesFromHost } from './useMessagesFromHost'
import { useSessionRefresh } from '../window/account/useSessionRefresh'

/** Keeps the TVs, walls, collections and the user in the store up to date with the host and the account. */
export function AppEffects() {
  useTvAndWallUpdates()
  useSession()
  useCollectionUpdates()
  useMessagesFromHost()
  useAccountRefreshOnReturn()
  useConnectTvsOnReturn()
  return null
}

function useTvAndWallUpdates() {
  const loadTvs = useStoreActions((actions) => actions.tvManagement.loadSelectedTVs)
  const loadWalls = useStoreActions((actions) => actions.walls.load)
  useEffect(() => {
    void loadTvs()
    void loadWalls()
  }, [loadTvs, loadWalls])
  useEffect(() => hostBridge.settings.onTvsChanged(() => void loadTvs()), [loadTvs])
  // Loads the walls again when a sync with the account has changed them.
  useEffect(() => hostBridge.walls.onSynced(() => void loadWalls()), [loadWalls])

  // Loads the TVs again after a sign-in, because the host then adds the TVs of the user's account.
  const { hasResolvedSession, user } = useStoreState((state) => state.auth)
  const userId = user?.id
  useEffect(() => {
    if (hasResolvedSession) void loadTvs()
  }, [hasResolvedSession, userId, loadTvs])
}

/** Restores the user's session and keeps it alive. If the account ends the session, the user is told so. */
function useSession() {
  const { isAuthenticated, user, endedUser } = useStoreState((state) => state.auth)
  const { loadUser, reloadUser, endSession, logout, resyncHostSession } = useStoreActions(
    (actions) => actions.auth,
  )
  useEffect(() => void loadUser(), [loadUser])

  useEffect(() => {
    const authToken = isAuthenticated && authService.getToken()
    if (!authToken) return
    hostBridge.installation
      .identify({ authToken, eventType: 'login' })
      .catch((error: unknown) => console.error('Installation identify failed:', error))
  }, [isAuthenticated])

  useSessionRefresh(user?.id, authService)
  useEffect(() => {
    const onRefreshed = () => void resyncHostSession()
    window.addEventListener('auth:session-refreshed', onRefreshed)
    return () => window.removeEventListener('auth:session-refreshed', onRefreshed)
  }, [resyncHostSession])

  useEffect(() => {
    const onExpired = () => void endSession()
    window.addEventListener('auth:session-expired', onExpired)
    return () => window.removeEventListener('auth:session-expired', onExpired)
  }, [endSession])
  useEffect(() => {
    if (endedUser) return showSessionEndedMessage(endedUser, () => void logout())
  }, [endedUser, logout])

  // Completes a sign-in with Google or Apple if the user has left the sign-in screen in the meantime.
  useProviderSignIn(() => toast.success('Signed in successfully!'))

  // Loads the user again when the window gets the focus: users confirm their email address in a browser and then
  // return.
  const isEmailUnconfirmed = user !== null && user.email_confirmed_at == null
  useEffect(() => {
    if (!isEmailUnconfirmed) return
    const onFocus = () => void reloadUser()
    window.addEventListener('focus', onFocus)
    return () => window.removeEventListener('focus', onFocus)
  }, [isEmailUnconfirmed, reloadUser])
}

function useCollectionUpdates() {
  const updateFromProgress = useStoreActions((actions) => actions.collectionSync.updateFromProgress)
  useEffect(() => hostBridge.collections.onTvSyncProgress(updateFromProgress), [updateFromProgress])
  useSendChangesToRunningSync()

  useEffect(
    () => hostBridge.library.onAccessMissing(({ message }) => toast.error(message, { id: 'library-access' })),
    [],
  )

  const loadCollections = useStoreActions((actions) => actions.userCollections.loadUserCollections)
  const lastLoadFailureAt = useStoreState((state) => state.userCollections.lastLoadFailureAt)
  useEffect(() => {
    if (lastLoadFailureAt !== null)
      return retryWhenOnlineOrAfterDelay(() => void loadCollections({ force: true }))
  }, [lastLoadFailureAt, loadCollections])
}
