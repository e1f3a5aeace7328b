import { useEffect, useState } from 'react'
import type { TvConnectionState } from '../../shared/bridge/tv'
import type { HostTvKey } from '../../shared/tvKeys'
import { hostBridge } from '../bridge'

/** The host's one connection for sends, art libraries and pairing, and the TV that it is on. */
export interface MainConnection {
  state: TvConnectionState
  ip: string | null
  /** By which the host also keeps a TV's syncs. */
  tvKey: HostTvKey | null
  /** The host works with it. */
  inUse: boolean
}

export const noConnection: MainConnection = { state: 'disconnected', ip: null, tvKey: null, inUse: false }

export function useMainConnection(): MainConnection {
  const [connection, setConnection] = useState(noConnection)

  useEffect(() => {
    let isLatest = true
    const stop = hostBridge.tvConnection.onConnectionChange((_event, { state, tv, tvKey, inUse }) => {
      isLatest = false
      setConnection({ state, ip: tv?.ip ?? null, tvKey: tvKey ?? tv?.ip ?? null, inUse })
    })
    hostBridge.tvConnection.getStatus().then(
      // An event that came before the answer is newer.
      ({ state, ip, tvKey, inUse }) => {
        if (isLatest) setConnection({ state, ip, tvKey: tvKey ?? ip, inUse })
      },
      () => {},
    )
    return () => {
      isLatest = false
      stop()
    }
  }, [])

  return connection
}

export type TvAvailability = 'ready' | 'connecting' | 'awaiting' | 'none'

/** What one TV has of the main connection. A connection to another TV is none. */
export function availabilityOf(
  { state, ip }: Pick<MainConnection, 'state' | 'ip'>,
  tvIp: string,
): TvAvailability {
  if (ip !== tvIp) return 'none'
  if (state === 'authorized') return 'ready'
  if (state === 'awaiting_authorization') return 'awaiting'
  return state === 'connecting' || state === 'pre-check' ? 'connecting' : 'none'
}
