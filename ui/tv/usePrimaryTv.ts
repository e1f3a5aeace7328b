import { useState } from 'react'
import toast from 'react-hot-toast'
import { hostBridge } from '../bridge'
import { useStoreActions, useStoreState } from '../window/store/appStore'

/** The TV that Home opens. A new choice shows at once, and is undone if the host can't save it. */
export function usePrimaryTv() {
  const primaryIp = useStoreState((state) => state.primaryTvIp.value)
  const setPrimaryIp = useStoreActions((actions) => actions.primaryTvIp.set)
  const [savingIp, setSavingIp] = useState<string | null>(null)

  const savePrimary = async (ip: string | null, failure = 'Failed to persist primary TV:') => {
    setPrimaryIp(ip)
    setSavingIp(ip)
    try {
      await hostBridge.settings.updateTvPreferences({ primaryTvIp: ip })
    } catch (error) {
      console.error(failure, error)
      setPrimaryIp(primaryIp)
      toast.error('Failed to save primary TV')
    }
    setSavingIp(null)
  }

  return { primaryIp, savingIp, savePrimary }
}
