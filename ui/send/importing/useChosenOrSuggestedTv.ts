import { useState } from 'react'
import type { TvConnectionState } from '../../../shared/bridge/tv'
import { tvNameOf } from '../../../shared/tvName'
import { useSuggestedTv } from '../../tv/useSuggestedTv'
import { useTvLiveStates } from '../../tv/connection/useTvLiveStates'
import { type WindowTv } from '../../window/savedTvs'
import { useStoreActions, useStoreState } from '../../appStore'
import { isSameTv, tvKeyOf } from '../../../shared/tvKeys'

export interface StagingTarget {
  /** The TV that the pictures are sent to. Null if there are no saved TVs, or if none can be suggested yet. */
  tv: WindowTv | null
  name: string
  state: 'connected' | 'connecting' | 'none'
  /** Chooses another TV, which is also suggested the next time. */
  choose(tv: WindowTv): void
}

const isConnecting = (state: TvConnectionState | undefined) =>
  state === 'pre-check' || state === 'connecting' || state === 'awaiting_authorization'

/**
 * The TV that the pictures are sent to, and the state of its connection. If the caller passes no TV, `useSuggestedTv`
 * suggests a saved one. The suggestion stays the same until the user chooses another TV or removes the suggested one,
 * even if the window opens another TV's screen.
 */
export function useChosenOrSuggestedTv(given: WindowTv | null = null): StagingTarget {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const setLastKey = useStoreActions((actions) => actions.sendTargetTvKey.set)
  const suggested = useSuggestedTv()
  const live = useTvLiveStates({ withArt: false })

  const [own, setOwn] = useState<WindowTv | null>(null)
  const chosen = given ?? own
  const saved = chosen && tvs.find((tv) => isSameTv(tv, chosen))
  const suggestion = given || saved ? null : suggested
  if (suggestion) setOwn(suggestion)

  const tv = saved ?? suggestion ?? given
  const state = live[tvKeyOf(tv) ?? '']?.state
  return {
    tv,
    name: tv ? tvNameOf(tv) : 'your TV',
    state: state === 'authorized' ? 'connected' : isConnecting(state) ? 'connecting' : 'none',
    choose(next) {
      setOwn(next)
      setLastKey(tvKeyOf(next))
    },
  }
}
