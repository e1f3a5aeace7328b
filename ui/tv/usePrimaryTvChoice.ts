import { useState } from 'react'
import toast from 'react-hot-toast'
import type { TvKey } from '../../shared/tvKeys'
import { hostBridge } from '../bridge'
import { useStoreActions, useStoreState } from '../appStore'

/** The primary TV, whose art is shown on Home. A new choice is shown at once, and undone if the host can't save it. */
export function usePrimaryTvChoice() {
  const primaryKey = useStoreState((state) => state.primaryTvKey.value)
  const setPrimaryKey = useStoreActions((actions) => actions.primaryTvKey.set)
  const [savingKey, setSavingKey] = useState<TvKey | null>(null)

  const savePrimary = async (tvKey: TvKey | null, failure = 'Failed to persist primary TV:') => {
    setPrimaryKey(tvKey)
    setSavingKey(tvKey)
    try {
      await hostBridge.settings.updateTvPreferences({ primaryTvKey: tvKey })
    } catch (error) {
      console.error(failure, error)
      setPrimaryKey(primaryKey)
      toast.error('Failed to save primary TV')
    }
    setSavingKey(null)
  }

  return { primaryKey, savingKey, savePrimary }
}
