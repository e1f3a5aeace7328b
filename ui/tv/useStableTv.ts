import { useState } from 'react'
import { type WindowTv } from '../window/savedTvs'
import { isSameTv } from '../../shared/tvKeys'

/**
 * Returns the same object for the same TV, even after its name or orientation has changed, so that effects which depend
 * on it don't run again. The host looks up the latest record itself.
 */
export function useStableTv(tv: WindowTv): WindowTv {
  const [first, setFirst] = useState(tv)
  if (isSameTv(first, tv) && first.ip === tv.ip) return first
  setFirst(tv)
  return tv
}
