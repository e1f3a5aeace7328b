import { useEffect, useRef, useState } from 'react'
import { tvKeyOf } from '../../../../shared/tvKeys'
import { useStore, useStoreActions, useStoreState } from '../../../appStore'
import { canUseCollections } from '../../../collections/pickableCollections'
import type { ActiveSync } from '../../../collections/sync/activeSync'
import { syncProcessedCount } from '../../../collections/sync/syncTexts'

/** How long the card of a finished sync stays visible, including the time in which it fades out. */
const finishedCardMs = 2600

/**
 * When the window opens or a user signs in, shows the card of a sync that is running, was interrupted or has failed.
 * Removes the card when the sync is finished, or when its collection, TV or user is gone.
 */
export function useRestoreAndRemoveSyncCard(sync: ActiveSync | null): void {
  const removedCards = useRemovalOfFinishedSync(sync?.state)
  useRestoredSync(removedCards)
  useRemovalOfStoppedSync(sync)
}

/**
 * Shows a sync that has begun earlier: the running sync, or else one that was interrupted or has failed. Looks for one
 * when the window opens, when a user signs in, and after each removed card, because no other sync is shown then.
 */
function useRestoredSync(removedCards: number) {
  const isAllowed = useStoreState((state) => canUseCollections(state) && state.userCollections.hasLoaded)
  const { getState } = useStore()
  const setActive = useStoreActions((actions) => actions.collectionSync.setActive)
  const getActiveTvSyncs = useStoreActions((actions) => actions.userCollections.getActiveTvSyncs)
  useEffect(() => {
    const isSyncShown = () => Boolean(getState().collectionSync.active?.collectionId)
    if (!isAllowed || isSyncShown()) return
    let isCurrent = true
    void getActiveTvSyncs().then((syncs) => {
      // The host also reports the stopped syncs of other users of this computer. Only those of the user's own
      // collections are shown.
      const own = new Set(getState().userCollections.collections.map(({ id }) => String(id)))
      const stopped = syncs.filter(({ collectionId }) => own.has(String(collectionId)))
      const found = syncs.find(({ isRunning }) => isRunning) ?? stopped[0]
      if (!found || !isCurrent || isSyncShown()) return
      setActive({
        ...found,
        phase: found.state === 'syncing' ? 'upload' : null,
        currentItem: syncProcessedCount(found),
        updatedAt: Date.now(),
      })
    })
    return () => {
      isCurrent = false
    }
  }, [isAllowed, removedCards, getState, setActive, getActiveTvSyncs])
}

/** Removes the card of a stopped sync when its user signs out, its collection is deleted or its TV is removed. */
function useRemovalOfStoppedSync(sync: ActiveSync | null) {
  const { collectionId, tvKey } = sync ?? {}
  const isAllowed = useStoreState(canUseCollections)
  const hasCollection = useStoreState(({ userCollections }) =>
    userCollections.collections.some(({ id }) => String(id) === String(collectionId)),
  )
  const hasTv = useStoreState(({ tvManagement }) =>
    tvManagement.selectedTVs.some((tv) => tvKeyOf(tv) === tvKey),
  )
  useClearOnceGone(sync, hasCollection)
  useClearOnceGone(sync, hasTv)
  const clear = useStoreActions((actions) => actions.collectionSync.clear)
  const isStopped = sync !== null && sync.state !== 'syncing'
  useEffect(() => {
    if (isStopped && !isAllowed) clear()
  }, [isStopped, isAllowed, clear])
}

/**
 * `isThere` says whether the sync's collection or TV still exists. When it changes to false, the card of a stopped sync
 * disappears. The card of a running sync stays, so that the user can stop the sync.
 */
function useClearOnceGone(sync: ActiveSync | null, isThere: boolean) {
  const clear = useStoreActions((actions) => actions.collectionSync.clear)
  const name = `${sync?.collectionId} ${sync?.tvKey}`
  const state = sync?.state
  const lastThere = useRef('')
  useEffect(() => {
    if (isThere) lastThere.current = name
    else if (lastThere.current === name && state && state !== 'syncing') {
      lastThere.current = ''
      clear()
    }
  }, [isThere, name, state, clear])
}

/** Removes the card of a finished sync after a while. Returns how many cards were removed so far. */
function useRemovalOfFinishedSync(state: string | null | undefined): number {
  const clear = useStoreActions((actions) => actions.collectionSync.clear)
  const [removedCards, setRemovedCards] = useState(0)
  useEffect(() => {
    if (state !== 'completed') return
    const timer = setTimeout(() => {
      clear()
      setRemovedCards((count) => count + 1)
    }, finishedCardMs)
    return () => clearTimeout(timer)
  }, [state, clear])
  return removedCards
}
