import { useEffect, useRef, useState } from 'react'
import { Info } from 'lucide-react'
import toast from 'react-hot-toast'
import { syncOutcomeMessage } from '../../../collections/sync/syncOutcomeMessage'
import { useStore, useStoreActions } from '../../../appStore'
import { runCollectionSyncOrShowError } from '../../../collections/sync/runCollectionSyncOrShowError'
import type { ActiveSync } from '../../../collections/sync/activeSync'

/**
 * Shows a message when a sync ends, and returns a function that continues a stopped sync. Also removes the card of a
 * cancelled sync. If a sync had already stopped when the window opened, no message is shown, only the card.
 */
export function useSyncMessagesAndResume(sync: ActiveSync | null): {
  resume(stopped: ActiveSync): Promise<void>
  isResuming: boolean
} {
  const store = useStore()
  const { setActive } = useStoreActions((actions) => actions.collectionSync)
  const last = useRef<ActiveSync | null>(null)
  const [isResuming, setResuming] = useState(false)

  useEffect(() => {
    const before = last.current
    last.current = sync
    if (!sync || sync.state === 'syncing') return
    // If "Resume Sync" fails, the card shows the stopped sync again. No message is shown then, because this sync ended
    // earlier.
    if (before?.state === 'syncing' && before.resumed !== sync) showOutcomeMessage(sync)
    if (sync.state === 'cancelled' || sync.state === 'aborted') setActive(sync.resumed ?? null)
  }, [sync, setActive])

  const resume = async (stopped: ActiveSync) => {
    setResuming(true)
    await runCollectionSyncOrShowError(
      { collectionId: stopped.collectionId, tvKey: stopped.tvKey, resumed: stopped },
      store,
    )
    setResuming(false)
  }
  return { resume, isResuming }
}

/** The id of all messages about this sync, so that the message about its end replaces "Stopping sync…". */
export const syncMessageId = ({ collectionId, tvKey }: ActiveSync) => `sync ${collectionId} ${tvKey}`

function showOutcomeMessage(sync: ActiveSync): void {
  const outcome = syncOutcomeMessage(sync)
  if (!outcome) return
  const { type, message } = outcome
  const options = {
    id: syncMessageId(sync),
    duration: type === 'error' ? 8000 : 5000,
    icon: type === 'info' ? <Info /> : undefined,
  }
  if (type === 'info') toast(message, options)
  else toast[type](message, options)
}
