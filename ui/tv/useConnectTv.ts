import { useCallback, useState } from 'react'
import type { TvConnectOptions } from '../../shared/bridge/tv'
import { hostBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'
import type { TvAvailability } from './tvAvailability'

/**
 * Returns a function that connects the TV, and the TV's availability. While the function runs, the availability is
 * "connecting" instead of "none", also between two attempts of the host.
 */
export function useConnectTv(tv: WindowTv, availability: TvAvailability, logTag: string) {
  const [isConnecting, setConnecting] = useState(false)
  const connect = useCallback(
    async (options?: TvConnectOptions) => {
      setConnecting(true)
      try {
        await hostBridge.tvConnection.connect(tv, options)
      } catch (error) {
        console.error(`${logTag} Connection failed:`, error)
      }
      setConnecting(false)
    },
    [tv, logTag],
  )
  return { connect, availability: isConnecting && availability === 'none' ? 'connecting' : availability }
}
