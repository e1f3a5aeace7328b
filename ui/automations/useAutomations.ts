import { useCallback, useEffect, useState } from 'react'
import toast from 'react-hot-toast'
import type { Automation } from '../../shared/bridge/automations'
import { hostBridge } from '../bridge'
import { useStoreState } from '../appStore'

/**
 * The list of automations. It is loaded again after each sign-in and sign-out, because each account has its own
 * automations.
 */
export function useAutomations() {
  const hasResolvedSession = useStoreState((state) => state.auth.hasResolvedSession)
  const isAuthenticated = useStoreState((state) => state.auth.isAuthenticated)
  const [automations, setAutomations] = useState<Automation[]>([])
  const [isLoading, setLoading] = useState(true)
  const reload = useCallback(async () => {
    try {
      const list = await hostBridge.scheduler.getSchedules()
      setAutomations(Array.isArray(list) ? list : [])
    } catch (error) {
      console.error('Failed to load automations:', error)
      toast.error('Failed to load automations')
    }
    setLoading(false)
  }, [])
  useEffect(() => {
    if (!hasResolvedSession) return
    void reload()
    const stops = [
      hostBridge.scheduler.onChanged(() => void reload()),
      // Automations contain the names of scenes, so the list is loaded again after each change of a scene.
      hostBridge.scenes.onChanged(() => void reload()),
    ]
    return () => stops.forEach((stop) => stop())
  }, [hasResolvedSession, isAuthenticated, reload])
  return { automations, isLoading, reload }
}
