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
  /** False until the host has told for the first time. */
  isKnown: boolean
}

const notHeardYet: MainConnection = {
  state: 'disconnected',
  ip: null,
  tvKey: null,
  inUse: false,
  isKnown: false,
}

export function useMainConnection(): MainConnection {
  const [connection, setConnection] = useState(notHeardYet)

  useEffect(() => {
    let isWanted = true
    const stop = hostBridge.tvConnection.onConnectionChange((_event, { state, tv, tvKey, inUse }) => {
      isWanted = false
      setConnection({ state, ip: tv?.ip ?? null, tvKey, inUse, isKnown: true })
    })
    void hostBridge.tvConnection
      .getStatus()
      .catch(() => notHeardYet)
      .then(({ state, ip, tvKey, inUse }) => {
        // An event that came before this answer is newer.
        if (isWanted) setConnection({ state, ip, tvKey, inUse, isKnown: true })
      })
    return () => {
      isWanted = false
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
