import { useState } from 'react'
import { type WindowTv } from '../window/savedTvs'
import { isSameTv } from '../../shared/tvKeys'

/**
 * Returns the same object as long as the TV and its address stay the same. So effects that depend on the object don't
 * run again when the TV's name or orientation changes. The host looks up the latest record itself.
 */
export function useStableTv(tv: WindowTv): WindowTv {
  const [first, setFirst] = useState(tv)
  if (isSameTv(first, tv) && first.ip === tv.ip) return first
  setFirst(tv)
  return tv
}
