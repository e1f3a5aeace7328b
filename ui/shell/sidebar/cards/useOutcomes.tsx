import { useCallback, useEffect, useRef, useState } from 'react'
import { Info } from 'lucide-react'
import toast from 'react-hot-toast'
import { syncOutcomeMessage } from '../../../collections/sync/syncTexts'
import { useStore, useStoreActions } from '../../../window/store/appStore'
import type { ActiveSync } from '../../../collections/sync/collectionSync'
import { toUserMessage } from '../../../window/toUserMessage'

const keyOf = ({ collectionId, tvKey, state, finishedAt, updatedAt }: ActiveSync) =>
  [collectionId || 'collection', tvKey || 'tv', state, finishedAt || updatedAt || 'done'].join(':')

/** Tells how each sync has ended, once, and answers how to go on with one that has stopped. */
export function useOutcomes(sync: ActiveSync | null) {
  const { getState } = useStore()
  const { setActive, clear } = useStoreActions((actions) => actions.collectionSync)
  const apply = useStoreActions((actions) => actions.userCollections.applyCollectionToTv)
  const announced = useRef(new Set<string>())
  const [isResuming, setResuming] = useState(false)
  /** How the run that was resumed last has ended. */
  const end = useRef<string | null>(null)

  const announce = useCallback((record: ActiveSync) => {
    if (!record.state || record.state === 'syncing') return
    const key = keyOf(record)
    if (announced.current.has(key)) return
    announced.current.add(key)
    end.current = record.state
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
    if (sync.state === 'cancelled' || sync.state === 'aborted') clear()
  }, [sync, announce, clear])

  const resume = async (stopped: ActiveSync) => {
    setResuming(true)
    end.current = null
    setActive({
      ...stopped,
      state: 'syncing',
      phase: 'prepare',
      currentItem: 0,
      failedCount: 0,
      lastError: null,
      finishedAt: null,
      updatedAt: Date.now(),
    })
    try {
      await apply({ collectionId: stopped.collectionId, resume: true })
    } catch (error) {
      console.error('Failed to resume collection sync:', error)
      // The host may have told the end already, and then that is the last word on this run.
      const latest = getState().collectionSync.active
      if (latest) announce(latest)
      if (end.current !== null && end.current !== 'aborted') return
      const again = { ...stopped, updatedAt: Date.now() }
      announced.current.add(keyOf(again))
      setActive(again)
      if (end.current === null) toast.error(toUserMessage(error, 'Failed to resume collection sync'))
    } finally {
      setResuming(false)
    }
  }
  return { resume, isResuming }
}
