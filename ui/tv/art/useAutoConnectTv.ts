import { useEffect, useRef } from 'react'
import toast from 'react-hot-toast'
import type { WindowTv } from '../../window/savedTvs'
import { useConnectTv } from '../connection/useConnectTv'
import { useTvAvailability } from '../connection/useTvLiveStates'

export type TvConnection = ReturnType<typeof useAutoConnectTv>

interface TvConnectionOptions {
  isSaved: boolean
  /** True if opening the screen switches on a TV that is off. */
  wakesTv?: boolean
}

/** The connection to the TV whose screen is open. Connects a saved TV when the screen opens. */
export function useAutoConnectTv(tv: WindowTv, { isSaved, wakesTv }: TvConnectionOptions) {
  const known = useTvAvailability(tv)
  const { connect, availability } = useConnectTv(tv, known ?? 'none', '[TvArtLibrary]')

  // Only the first attempt wakes the TV. The effect runs again when the TV gets a new address. If the user has switched
  // the TV off since the first attempt, it must stay off.
  const mayWake = useRef(wakesTv)
  useEffect(() => {
    if (!isSaved) return
    void connect({ byItself: true, wakes: mayWake.current })
    mayWake.current = false
  }, [connect, isSaved])

  return {
    availability,
    /** False until the host has reported the state of the connection. */
    isKnown: known !== null,
    isUsable: availability === 'ready',
    async connect() {
      if (isSaved) await connect()
      else toast.error('This TV is not available to connect right now.')
    },
  }
}
