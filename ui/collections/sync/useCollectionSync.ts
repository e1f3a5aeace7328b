import { useCallback, useEffect, useState } from 'react'
import type { ClearScope, TvSyncStatus } from '../../../shared/bridge/library'
import type { HostTvKey } from '../../../shared/tvKeys'
import { useConnectedTv } from '../../tv/connectedTv'
import { tvNameOf } from '../../tv/sendTarget'
import { useStore, useStoreActions, useStoreState } from '../../window/store/appStore'
import type { UserCollection } from '../userCollection'
import type { ActiveSync } from './collectionSync'
import { confirmClearing } from './confirmClearing'
import { startSync } from './startSync'

const following: readonly string[] = ['syncing', 'failed', 'interrupted']

/** The TV that a sync goes to, as the host names it. */
export interface SyncedTv {
  tvKey: HostTvKey
  tvName: string | null
}

/** How a collection stands with the TV that is connected, and the way to send it there. */
export function useCollectionSync({ id, name }: UserCollection, totalItems: number) {
  const store = useStore()
  const { state, ip, tvKey } = useConnectedTv()
  const tvs = useStoreState((all) => all.tvManagement.selectedTVs)
  const saved = tvs.find((tv) => tv.ip === ip)
  const connected: SyncedTv | null =
    state === 'authorized' && tvKey ? { tvKey, tvName: saved ? tvNameOf(saved) : null } : null
  const active = useStoreState((all) => all.collectionSync.active)
  const { setActive } = useStoreActions((actions) => actions.collectionSync)
  const readStatus = useStoreActions((actions) => actions.userCollections.getCollectionTvSyncStatus)

  /** By TV: the user may have turned to another one before the answer came. */
  const [statuses, setStatuses] = useState<Readonly<Record<HostTvKey, TvSyncStatus | null>>>({})
  const stored = (tvKey && statuses[tvKey]) || null
  const read = useCallback(async () => {
    if (!tvKey) return
    const status = await readStatus({ collectionId: id, tvKey })
    setStatuses((known) => ({ ...known, [tvKey]: status }))
  }, [id, tvKey, readStatus])

  const own = active?.collectionId === id && (!tvKey || active.tvKey === tvKey) ? active : null
  const isSyncing = own?.state === 'syncing'
  // Also when a run has ended: only the store knows what has become of each picture.
  useEffect(() => {
    if (!isSyncing) void read()
  }, [isSyncing, read])

  /** A run from before a restart is taken up by the window. */
  useEffect(() => {
    if (stored && tvKey && !active && following.includes(stored.state)) setActive(runOf(stored, id, tvKey))
    // Only when another status has been read: whoever has put the card away doesn't want it back.
    // eslint-disable-next-line react-hooks/exhaustive-deps
  }, [stored])

  const start = async ({ tvKey, tvName }: SyncedTv, clearScope: ClearScope) => {
    if (!(await confirmClearing(clearScope, { tvName, collectionName: name }))) return
    await startSync({ collectionId: id, tvKey, tvName, clearScope, totalItems }, store)
    await read()
  }
  const resume = async () => {
    if (!stored || !tvKey) return
    await startSync({ collectionId: id, tvKey, resumed: runOf(stored, id, tvKey) }, store)
    await read()
  }
  const status: TvSyncStatus | ActiveSync | null = isSyncing ? own : stored
  return { connected, status, stored, isSyncing, start, resume }
}

const runOf = (status: TvSyncStatus, collectionId: string, tvKey: HostTvKey): ActiveSync => ({
  ...status,
  collectionId,
  tvKey,
  updatedAt: Date.parse(status.updatedAt ?? '') || Date.now(),
})
