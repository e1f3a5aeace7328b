import { useCallback, useEffect, useState } from 'react'
import type { ClearScope, TvSyncStatus } from '../../../shared/bridge/library'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import { useLastOpenedTvStatus } from '../../tv/connection/useLastOpenedTvStatus'
import { useStore, useStoreActions, useStoreState } from '../../appStore'
import type { UserCollection } from '../userCollection'
import type { ActiveSync } from './activeSync'
import { confirmRemovalFromTv } from './confirmRemovalFromTv'
import { runCollectionSyncOrShowError } from './runCollectionSyncOrShowError'

const shownStates: readonly string[] = ['syncing', 'failed', 'interrupted']

/** The TV to which a collection is synced. */
export interface SyncedTv {
  tvKey: TvKey
  tvName: string | null
}

/**
 * Returns the state of a collection's last sync to the last opened TV, and functions that resume this sync or start a
 * new one to any TV. Also shows this sync in the sidebar if it is running or has stopped, and the sidebar shows no
 * other.
 */
export function useCollectionSync({ id, name }: UserCollection, totalItems: number) {
  const store = useStore()
  const { state, tvKey } = useLastOpenedTvStatus()
  const tvs = useStoreState((all) => all.tvManagement.selectedTVs)
  const saved = tvs.find((tv) => tvKeyOf(tv) === tvKey)
  const connected: SyncedTv | null =
    state === 'authorized' && tvKey ? { tvKey, tvName: saved ? tvNameOf(saved) : null } : null
  const active = useStoreState((all) => all.collectionSync.active)
  const { setActive } = useStoreActions((actions) => actions.collectionSync)
  const readStatus = useStoreActions((actions) => actions.userCollections.getCollectionTvSyncStatus)

  /**
   * The status of the last sync to each TV. The statuses are stored by TV, because the user may open another TV before
   * the host has answered.
   */
  const [statuses, setStatuses] = useState<Readonly<Record<TvKey, TvSyncStatus | null>>>({})
  const stored = (tvKey && statuses[tvKey]) || null
  const lastSync = stored && saved ? { ...stored, tvName: tvNameOf(saved) } : stored
  const read = useCallback(async () => {
    if (!tvKey) return
    const status = await readStatus({ collectionId: id, tvKey })
    setStatuses((known) => ({ ...known, [tvKey]: status }))
  }, [id, tvKey, readStatus])

  const own = active?.collectionId === id && (!tvKey || active.tvKey === tvKey) ? active : null
  const isSyncing = own?.state === 'syncing'
  // Reads the stored status again when a sync has ended, because only this status has the result of each picture.
  useEffect(() => {
    if (!isSyncing) void read()
  }, [isSyncing, read])

  /**
   * If the sidebar shows no sync, for example after a restart, shows this collection's last sync there. This only
   * happens if that sync is still running, has failed or was interrupted.
   */
  useEffect(() => {
    if (!stored || stored.isDismissed || !tvKey || active) return
    if (shownStates.includes(stored.state)) setActive(toActiveSync(stored, id, tvKey))
    // This effect runs only when another status was read, so that a card that the user has closed doesn't come back.
    // eslint-disable-next-line react-hooks/exhaustive-deps
  }, [stored])

  const start = async ({ tvKey, tvName }: SyncedTv, clearScope: ClearScope) => {
    store.getActions().sendTargetTvKey.set(tvKey)
    if (!(await confirmRemovalFromTv(clearScope, { tvName, collectionName: name }))) return
    await runCollectionSyncOrShowError({ collectionId: id, tvKey, tvName, clearScope, totalItems }, store)
    await read()
  }
  /** The collection whose sync is being resumed. A second click must not resume it again. */
  const [resumingId, setResumingId] = useState<string | null>(null)
  const resume = async () => {
    if (!stored || !tvKey) return
    setResumingId(id)
    await runCollectionSyncOrShowError(
      { collectionId: id, tvKey, resumed: toActiveSync(stored, id, tvKey) },
      store,
    )
    setResumingId(null)
    await read()
  }
  const status: TvSyncStatus | ActiveSync | null = isSyncing ? own : lastSync
  return { connected, status, lastSync, isSyncing, isResuming: resumingId === id, start, resume }
}

const toActiveSync = (status: TvSyncStatus, collectionId: string, tvKey: TvKey): ActiveSync => ({
  ...status,
  collectionId,
  tvKey,
  updatedAt: Date.parse(status.updatedAt ?? '') || Date.now(),
})
