import { useCallback, useEffect, useState } from 'react'
import type { ClearScope, TvSyncStatus } from '../../../shared/bridge/library'
import type { HostTvKey } from '../../../shared/tvKeys'
import { useMainConnection } from '../../tv/mainConnection'
import { useStoreActions, useStoreState } from '../../window/store/appStore'
import type { UserCollection } from '../userCollection'
import type { ActiveSync } from './collectionSync'
import { confirmClearing } from './confirmClearing'
import { startSync } from './startSync'

const following: readonly string[] = ['syncing', 'failed', 'interrupted']

/** How a collection stands with the TV that is connected, and the way to send it there. */
export function useCollectionSync({ id, name }: UserCollection, totalItems: number) {
  const { state, ip, tvKey } = useMainConnection()
  const isConnected = state === 'authorized'
  const tvs = useStoreState((store) => store.tvManagement.selectedTVs)
  const tv = isConnected ? tvs.find((saved) => saved.ip === ip) : undefined
  const tvName = tv ? tv.customName || tv.name || tv.ip : null
  const active = useStoreState((store) => store.collectionSync.active)
  const { setActive } = useStoreActions((actions) => actions.collectionSync)
  const readStatus = useStoreActions((actions) => actions.userCollections.getCollectionTvSyncStatus)

  /** By TV: the connection may have gone on to another one while the last one's status was read. */
  const [statuses, setStatuses] = useState<Readonly<Record<HostTvKey, TvSyncStatus | null>>>({})
  const stored = (tvKey && statuses[tvKey]) || null
  const read = useCallback(async () => {
    if (!tvKey) return
    const status = await readStatus({ collectionId: id, tvKey })
    setStatuses((known) => ({ ...known, [tvKey]: status }))
  }, [id, tvKey, readStatus])

  const own =
    active?.collectionId === id && (!tvKey || !active.tvKey || active.tvKey === tvKey) ? active : null
  const isSyncing = own?.state === 'syncing'
  // Also when a run has ended: only the store knows what has become of each picture.
  useEffect(() => {
    if (!isSyncing) void read()
  }, [isSyncing, read])

  const runOf = (status: TvSyncStatus): ActiveSync => ({
    ...status,
    collectionId: id,
    tvKey,
    updatedAt: Date.parse(status.updatedAt ?? '') || Date.now(),
  })
  /** A run from before a restart is taken up by the window. */
  useEffect(() => {
    if (stored && !active && following.includes(stored.state)) setActive(runOf(stored))
    // Only when another status has been read: whoever has put the card away doesn't want it back.
    // eslint-disable-next-line react-hooks/exhaustive-deps
  }, [stored])

  const status: TvSyncStatus | ActiveSync | null = isSyncing ? own : stored
  const start = async (clearScope: ClearScope) => {
    if (!(await confirmClearing(clearScope, { tvName, collectionName: name }))) return
    await startSync({ collectionId: id, tvKey, tvName, clearScope, totalItems })
    await read()
  }
  const resume = async () => {
    if (!stored) return
    await startSync({ collectionId: id, tvKey, tvName, resumed: runOf(stored) })
    await read()
  }
  return { isConnected, tvName, status, stored, isSyncing, start, resume }
}
