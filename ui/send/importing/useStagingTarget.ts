import type { TvConnectionState } from '../../../shared/bridge/tv'
import { tvKeyOf, type WindowTv } from '../../window/savedTvs'
import { useStoreState } from '../../window/store/appStore'
import { availabilityOf, useMainConnection } from '../../tv/mainConnection'
import { useTvLiveStates } from '../../tv/useTvLiveStates'
import { resolveSendTargetTv } from '../../tv/sendTarget'

export interface StagingTarget {
  tv: WindowTv | null
  name: string
  state: 'connected' | 'connecting' | 'none'
  /** Sends can begin at once: they go over the main connection, and it is on this TV. */
  isReady: boolean
}

const isConnecting = (state: TvConnectionState | undefined) =>
  state === 'pre-check' || state === 'connecting' || state === 'awaiting_authorization'

/** The TV that pictures would go to, and whether it answers: on the main connection, or on that of the pool. */
export function useStagingTarget(): StagingTarget {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const chosenIp = useStoreState((state) => state.sendTargetTvIp.value)
  const main = useMainConnection()
  const live = useTvLiveStates({ withArt: false })

  const tv = resolveSendTargetTv(tvs, { chosenIp, connectedIp: main.ip })
  const isReady = tv !== null && availabilityOf(main, tv.ip) === 'ready'
  const states = [main.ip === tv?.ip ? main.state : undefined, live[tvKeyOf(tv) ?? '']?.state]
  const isConnected = states.includes('authorized')
  return {
    tv,
    name: tv?.customName || tv?.name || tv?.ip || 'your TV',
    state: isConnected ? 'connected' : states.some(isConnecting) ? 'connecting' : 'none',
    isReady,
  }
}
