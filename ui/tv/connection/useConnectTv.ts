import { useCallback, useState } from 'react'
import toast from 'react-hot-toast'
import type { TvConnectOptions } from '../../../shared/bridge/tv'
import { hasCode } from '../../../shared/errorCodes'
import { isSameTv } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import { appStore } from '../../appStore'
import { hostBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'
import type { TvAvailability } from './tvAvailability'

/** TVs that are on are usually connected within this time. */
const usualMs = 3000

/**
 * Returns a function that connects the TV, and the TV's availability. The function never throws. While it runs, the
 * availability is "connecting" instead of "none", also between two attempts of the host. If the function doesn't wake
 * the TV, the availability can be "none" again after `usualMs`: the TV is probably off, and the user can then wake it.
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
        if (!options?.byItself && hasCode(error, 'NOT_CONNECTED')) await showFailureUnlessExplained(tv)
      }
      window.clearTimeout(timer)
      hide()
    },
    [tv, logTag],
  )
  return { connect, availability: shownAttempt && availability === 'none' ? 'connecting' : availability }
}

/**
 * Tells the user that a TV couldn't be connected although it is on, for example because it is still starting. Shows no
 * message if the window already shows a prompt about allowing Orvella on the TV. (If the TV is off, this isn't called,
 * because the host shows a dialog.)
 */
async function showFailureUnlessExplained(tv: WindowTv): Promise<void> {
  const prompt = await hostBridge.tvConnection.getAuthorizationPrompt().catch(() => null)
  // Undefined if the user has removed the TV while it was being connected.
  const saved = appStore.getState().tvManagement.selectedTVs.find((one) => isSameTv(one, tv))
  if (saved && !prompt)
    toast.error(`Couldn't connect to ${tvNameOf(saved)}. Make sure the TV is on and try again.`)
}
