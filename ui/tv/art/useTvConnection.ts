import { useEffect } from 'react'
import toast from 'react-hot-toast'
import type { WindowTv } from '../../window/savedTvs'
import { useConnectTv } from '../useConnectTv'
import { useTvAvailability } from '../useTvLiveStates'

export type TvConnection = ReturnType<typeof useTvConnection>

/**
 * The connection to the TV of an open screen. Opening the screen makes it the connected TV, even if it is off. `wakes`
 * is whether this also switches the TV on.
 */
export function useTvConnection(tv: WindowTv, isSaved: boolean, wakes?: boolean) {
  const known = useTvAvailability(tv)
  const { connect, availability } = useConnectTv(tv, known ?? 'none', '[TvArtLibrary]')

  useEffect(() => {
    if (isSaved) void connect({ byItself: true, wakes })
  }, [connect, isSaved, wakes])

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
