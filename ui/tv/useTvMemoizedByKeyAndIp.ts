import { useState } from 'react'
import type { WindowTv } from '../window/savedTvs'
import { tvKeyOf } from '../../shared/tvKeys'

/**
 * Returns the same object until the TV's key or address changes. Effects that depend on the TV then don't run again
 * when only its name or orientation has changed.
 */
export function useTvMemoizedByKeyAndIp(tv: WindowTv): WindowTv {
  const [first, setFirst] = useState(tv)
  if (tvKeyOf(first) === tvKeyOf(tv) && first.ip === tv.ip) return first
  setFirst(tv)
  return tv
}
