import { useEffect, useState } from 'react'
import type { TvConnectionState } from '../../../shared/bridge/tv'
import type { TvKey } from '../../../shared/tvKeys'
import { hostBridge } from '../../bridge'

/**
 * The TV whose screen was last open in the window, with the state of its connection. The host calls it "the connected
 * TV". The window suggests this TV, for example for the sync of a collection. Requests don't use it: they get their TV
 * as an argument.
 */
export interface LastOpenedTv {
  state: TvConnectionState
  ip: string | null
  tvKey: TvKey | null
  /** False until the host's first answer or event. */
  isKnown: boolean
}

const notHeardYet: LastOpenedTv = { state: 'disconnected', ip: null, tvKey: null, isKnown: false }

export function useLastOpenedTvStatus(): LastOpenedTv {
  const [connected, setConnected] = useState(notHeardYet)

  useEffect(() => {
    let isWanted = true
    const stop = hostBridge.tvConnection.onConnectionChange((_event, { state, tv, tvKey }) => {
      isWanted = false
      setConnected({ state, ip: tv?.ip ?? null, tvKey, isKnown: true })
    })
    void hostBridge.tvConnection
      .getStatus()
      .catch(() => notHeardYet)
      .then(({ state, ip, tvKey }) => {
        // Ignores this answer if an event has already reported a newer state.
        if (isWanted) setConnected({ state, ip, tvKey, isKnown: true })
      })
    return () => {
      isWanted = false
      stop()
    }
  }, [])

  return connected
}
