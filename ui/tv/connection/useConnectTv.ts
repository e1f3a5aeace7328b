import { useCallback, useState } from 'react'
import type { TvConnectOptions } from '../../../shared/bridge/tv'
import { hostBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'
import type { TvAvailability } from './tvAvailability'

/** TVs that are on are usually connected within this time. */
const usualMs = 3000

/**
 * Returns a function that connects the TV, and the TV's availability. The function never throws. While it runs, the
 * availability is "connecting" instead of "none", also between two attempts of the host. If the function doesn't wake
 * the TV, this ends after `usualMs`: the TV is probably off, and the user can then wake it.
 */
export function useConnectTv(tv: WindowTv, availability: TvAvailability, logTag: string) {
  const [shownAttempt, setShownAttempt] = useState<object | null>(null)
  const connect = useCallback(
    async (options?: TvConnectOptions) => {
      const attempt = {}
      const hide = () => setShownAttempt((shown) => (shown === attempt ? null : shown))
      setShownAttempt(attempt)
      const timer = options?.byItself && !options.wakes ? window.setTimeout(hide, usualMs) : undefined
      try {
        await hostBridge.tvConnection.connect(tv, options)
      } catch (error) {
        console.error(`${logTag} Connection failed:`, error)
      }
      window.clearTimeout(timer)
      hide()
    },
    [tv, logTag],
  )
  return { connect, availability: shownAttempt && availability === 'none' ? 'connecting' : availability }
}
