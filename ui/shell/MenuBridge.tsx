/*
 * While mounted, subscribes to the application menu's commands and turns them into route changes,
 * a logout or an update check; it renders nothing. The effect subscribes again when the sign-in
 * state changes, because the logout handler reads that state from its closure.
 */
import { useEffect } from 'react'
import toast from 'react-hot-toast'
import { useNavigate } from 'react-router'
import { hostBridge } from '../bridge'
import { useStoreActions, useStoreState } from './store/appStore'
import { checkForUpdates } from './updates/checkForUpdates'

/** Answers the commands of the application menu that lead into the window. */
export function MenuBridge() {
  const navigate = useNavigate()
  const isAuthenticated = useStoreState((state) => state.auth.isAuthenticated)
  const logout = useStoreActions((actions) => actions.auth.logout)

  useEffect(() => {
    if (!hostBridge) return
    const { menu, isStoreBuild } = hostBridge
    const logOut = async () => {
      if (!isAuthenticated) return navigate('/auth')
      try {
        await logout()
        toast.success('Logged out successfully')
        await navigate('/')
      } catch {
        toast.error('Failed to logout')
      }
    }
    const removers = [
      menu.onOpenSettings(() => void navigate('/settings')),
      menu.onLogOut(() => void logOut()),
    ]
    // A store updates its applications itself.
    if (!isStoreBuild) removers.push(menu.onCheckForUpdates(() => void checkForUpdates()))
    // Without these removals, each new run of the effect would leave the previous handlers in
    // place, and one menu click would run several.
    return () => removers.forEach((remove) => remove())
  }, [navigate, isAuthenticated, logout])
  return null
}
