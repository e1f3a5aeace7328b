import { useCallback, useState } from 'react'
import type { TvConnectOptions } from '../../shared/bridge/tv'
import { hostBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'
import type { TvAvailability } from './connectedTv'

/**
 * Returns the TV's availability, and a function that connects the TV. The host may need several attempts to connect.
 * Until the last attempt has ended, the availability is "connecting".
 */
export function useConnectTv(tv: WindowTv, availability: TvAvailability, logTag: string) {
  const [isConnecting, setConnecting] = useState(false)
  const connect = useCallback(
    async (options?: TvConnectOptions) => {
      setConnecting(true)
      try {
        await hostBridge.tvConnection.connect(tv, null, options)
      } catch (error) {
        console.error(`${logTag} Connection failed:`, error)
      }
      setConnecting(false)
    },
    [tv, logTag],
  )
  return { connect, availability: isConnecting && availability === 'none' ? 'connecting' : availability }
}
