import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { hostBridge } from '../bridge'
import { checkForUpdates } from './checkForUpdates'

/** Answers the commands of the application menu that lead into the window. */
export function MenuBridge() {
  const navigate = useNavigate()
  useEffect(() => {
    if (!hostBridge) return
    const { menu, isStoreBuild } = hostBridge
    const removers = [
      menu.onOpenSettings(() => void navigate('/settings')),
      menu.onLogOut(() => void navigate('/auth')),
    ]
    // A store updates its applications itself.
    if (!isStoreBuild) removers.push(menu.onCheckForUpdates(() => void checkForUpdates()))
    return () => removers.forEach((remove) => remove())
  }, [navigate])
  return null
}
