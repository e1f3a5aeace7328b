import { useState } from 'react'
import { type WindowTv } from '../window/savedTvs'
import { isSameTv } from '../../shared/tvKeys'

/**
 * Returns the same object until the TV or its address changes. So effects that depend on the object don't run again
 * when only the TV's name or orientation changes. The host doesn't need these from the window.
 */
export function useStableTv(tv: WindowTv): WindowTv {
  const [first, setFirst] = useState(tv)
  if (isSameTv(first, tv) && first.ip === tv.ip) return first
  setFirst(tv)
  return tv
}
