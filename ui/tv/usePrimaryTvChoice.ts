import { useState } from 'react'
import toast from 'react-hot-toast'
import type { TvKey } from '../../shared/tvKeys'
import { hostBridge } from '../bridge'
import { useStoreActions, useStoreState } from '../appStore'

/**
 * The key of the primary TV, whose art is shown on Home, and a function that chooses another one. The window shows the
 * new choice at once, and the old one again if the host can't save it.
 */
export function usePrimaryTvChoice() {
  const primaryKey = useStoreState((state) => state.primaryTvKey.value)
  const setPrimaryKey = useStoreActions((actions) => actions.primaryTvKey.set)
  const [savingKey, setSavingKey] = useState<TvKey | null>(null)

  const savePrimary = async (tvKey: TvKey | null, logText = 'Failed to persist primary TV:') => {
    setPrimaryKey(tvKey)
    setSavingKey(tvKey)
    try {
      await hostBridge.settings.updateTvPreferences({ primaryTvKey: tvKey })
    } catch (error) {
      console.error(logText, error)
      setPrimaryKey(primaryKey)
      toast.error('Failed to save primary TV')
    }
    setSavingKey(null)
  }

  return { primaryKey, savingKey, savePrimary }
}
