import { useEffect } from 'react'
import toast from 'react-hot-toast'
import { signInWantedEvent } from '../account/showSessionEndedMessage'
import { hostBridge } from '../bridge'
import { useGo } from '../window/history/navigation'
import { useStoreActions, useStoreState } from '../appStore'
import { checkForUpdates } from '../updates/checkForUpdates'

/**
 * Carries out "Settings...", "Check for Updates..." and "Log Out" from the application menu. Also opens the sign-in
 * screen when the user clicks "Sign In" in the message that the session has ended.
 */
export function MenuCommandHandler() {
  const go = useGo()
  const isAuthenticated = useStoreState((state) => state.auth.isAuthenticated)
  const logout = useStoreActions((actions) => actions.auth.logout)

  useEffect(() => {
    const { menu, isStoreBuild } = hostBridge
    const logOut = async () => {
      if (!isAuthenticated) return go('/auth')
      try {
        await logout()
        toast.success('Logged out successfully')
        go('/')
      } catch {
        toast.error('Failed to logout')
      }
    }
    const removers = [menu.onOpenSettings(() => go('/settings')), menu.onLogOut(() => void logOut())]
    // A store build never checks for updates, because the store installs them.
    if (!isStoreBuild) removers.push(menu.onCheckForUpdates(() => void checkForUpdates()))
    return () => removers.forEach((remove) => remove())
  }, [go, isAuthenticated, logout])

  useEffect(() => {
    const signIn = () => go('/auth')
    window.addEventListener(signInWantedEvent, signIn)
    return () => window.removeEventListener(signInWantedEvent, signIn)
  }, [go])
  return null
}
