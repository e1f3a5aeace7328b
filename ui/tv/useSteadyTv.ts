import { useState } from 'react'
import { isSameTv, type WindowTv } from '../window/savedTvs'

/**
 * The first record of this TV, also after it has got a new name or shape, so that effects which depend on it don't run
 * again. The host looks up the newest record itself.
 */
export function useSteadyTv(tv: WindowTv): WindowTv {
  const [first, setFirst] = useState(tv)
  if (isSameTv(first, tv) && first.ip === tv.ip) return first
  setFirst(tv)
  return tv
}
