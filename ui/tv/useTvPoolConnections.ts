import { useEffect, useMemo, useRef } from 'react'
import type { PoolTarget } from '../../shared/bridge/tv'
import { hostBridge } from '../bridge'
import { type WindowTv } from '../window/savedTvs'
import { useStoreState } from '../window/store/appStore'
import { tvKeyOf } from '../../shared/tvKeys'

function poolTargets(tvs: readonly WindowTv[]): PoolTarget[] {
  const byKey = new Map<string, PoolTarget>()
  for (const tv of tvs) {
    const tvKey = tvKeyOf(tv)
    if (tvKey && tv.ip && !byKey.has(tvKey)) byKey.set(tvKey, { tvKey, tv })
  }
  return [...byKey.values()]
}

/** Makes the host connect to exactly the saved TVs. */
export function useTvPoolConnections(): void {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const targets = useMemo(() => poolTargets(tvs), [tvs])
  const latest = useRef(targets)
  useEffect(() => {
    latest.current = targets
  })

  // The host needs to know about new TVs and addresses, but not about new names.
  const signature = targets
    .map(({ tvKey, tv }) => `${tvKey}@${tv.ip}`)
    .sort()
    .join('|')
  useEffect(() => {
    hostBridge.walls
      .connectTvs(latest.current)
      .catch((error: unknown) => console.warn('Failed to connect TVs:', error))
  }, [signature])
}
