import { useEffect, useRef, useState } from 'react'
import { Info } from 'lucide-react'
import toast from 'react-hot-toast'
import { syncOutcomeMessage } from '../../../collections/sync/syncTexts'
import { useStore, useStoreActions } from '../../../appStore'
import { startCollectionSync } from '../../../collections/sync/startCollectionSync'
import type { ActiveSync } from '../../../collections/sync/activeSync'

/**
 * Shows a message when a sync ends, and returns a function that continues a stopped one. There is no message for a sync
 * that had already stopped when the window opened; only its card shows that.
 */
export function useSyncMessagesAndResume(sync: ActiveSync | null) {
  const store = useStore()
  const { setActive } = useStoreActions((actions) => actions.collectionSync)
  const last = useRef<ActiveSync | null>(null)
  const [isResuming, setResuming] = useState(false)

  useEffect(() => {
    const before = last.current
    last.current = sync
    if (!sync || sync.state === 'syncing') return
    // If a stopped sync can't be continued, its old record becomes the active one again. The user has already got the
    // message for it.
    if (before?.state === 'syncing' && before.resumed !== sync) announce(sync)
    if (sync.state === 'cancelled' || sync.state === 'aborted') setActive(sync.resumed ?? null)
  }, [sync, setActive])

  const resume = async (stopped: ActiveSync) => {
    setResuming(true)
    await startCollectionSync(
      { collectionId: stopped.collectionId, tvKey: stopped.tvKey, resumed: stopped },
      store,
    )
    setResuming(false)
  }
  return { resume, isResuming }
}

function announce(sync: ActiveSync): void {
  const outcome = syncOutcomeMessage(sync)
  if (!outcome) return
  const { type, message } = outcome
  const duration = type === 'error' ? 8000 : 5000
  if (type === 'info') toast(message, { duration, icon: <Info /> })
  else toast[type](message, { duration })
}
