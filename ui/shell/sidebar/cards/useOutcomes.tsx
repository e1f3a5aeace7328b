import { useCallback, useEffect, useRef, useState } from 'react'
import { Info } from 'lucide-react'
import toast from 'react-hot-toast'
import { syncOutcomeMessage } from '../../../collections/sync/syncTexts'
import { useStore, useStoreActions } from '../../../window/store/appStore'
import { startSync } from '../../../collections/sync/startSync'
import type { ActiveSync } from '../../../collections/sync/collectionSync'

const keyOf = ({ collectionId, tvKey, state, finishedAt, updatedAt }: ActiveSync) =>
  [collectionId || 'collection', tvKey || 'tv', state, finishedAt || updatedAt || 'done'].join(':')

/** Tells how each sync has ended, once, and answers how to go on with one that has stopped. */
export function useOutcomes(sync: ActiveSync | null) {
  const store = useStore()
  const { setActive } = useStoreActions((actions) => actions.collectionSync)
  const announced = useRef(new Set<string>())
  const [isResuming, setResuming] = useState(false)

  const announce = useCallback((record: ActiveSync) => {
    if (!record.state || record.state === 'syncing') return
    const key = keyOf(record)
    if (announced.current.has(key)) return
    announced.current.add(key)
    const outcome = syncOutcomeMessage(record)
    if (!outcome) return
    const options = {
      id: `collection-sync-outcome:${key}`,
      duration: outcome.type === 'error' ? 8000 : 5000,
    }
    if (outcome.type === 'info') toast(outcome.message, { ...options, icon: <Info /> })
    else toast[outcome.type](outcome.message, options)
  }, [])

  useEffect(() => {
    if (!sync) return
    announce(sync)
    if (sync.state === 'cancelled' || sync.state === 'aborted') setActive(sync.resumed ?? null)
  }, [sync, announce, setActive])

  const resume = async (stopped: ActiveSync) => {
    setResuming(true)
    await startSync({ collectionId: stopped.collectionId, resumed: stopped }, store)
    setResuming(false)
  }
  return { resume, isResuming }
}
