import toast from 'react-hot-toast'
import { useNavigate } from 'react-router'
import { hostBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'
import { useStoreActions } from '../appStore'

/**
 * Returns a function that removes a TV after the user has confirmed. If `hasScreenOpen` says that the TV's screen is
 * open, Home opens instead.
 */
export function useRemoveTv(hasScreenOpen: (tv: WindowTv) => boolean = () => true) {
  const remove = useStoreActions((actions) => actions.tvManagement.removeSelectedTVFromStorage)
  const navigate = useNavigate()

  return async (tv: WindowTv, name: string) => {
    try {
      const isSure = await hostBridge.dialog.confirm({
        title: 'Remove TV',
        message: 'Remove this TV?',
        detail: `"${name}" will be removed from your saved TVs.`,
        buttons: ['Cancel', 'Remove'],
        defaultId: 1,
        cancelId: 0,
      })
      if (!isSure) return
      // Doesn't wait for the removal, because the host only answers after it has told the account, which can take long.
      void remove(tv)
      // Replaces the history entry, so that "Back" doesn't return to the removed TV.
      if (hasScreenOpen(tv)) await navigate('/', { replace: true })
    } catch (error) {
      console.error('Failed to remove TV:', error)
      toast.error('Failed to remove TV')
    }
  }
}
