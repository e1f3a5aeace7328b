import { useEffect, useRef } from 'react'
import type { PooledTvStatus } from '../../shared/bridge/tv'
import { hostBridge } from '../bridge'
import { useStoreActions, useStoreState } from '../appStore'
import { applyReportedOrientation } from './tvOrientation'
import { tvKeyOf } from '../../shared/tvKeys'

/** Saves the orientation that each TV reports, because the shape of pictures for the TV depends on it. */
export function useSaveReportedOrientations(): void {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const save = useStoreActions((actions) => actions.tvManagement.saveSelectedTV)
  const latest = useRef(tvs)
  useEffect(() => {
    latest.current = tvs
  })

  const note = useRef(({ tvKey, orientation }: Pick<PooledTvStatus, 'tvKey' | 'orientation'>) => {
    const tv = latest.current.find((one) => tvKeyOf(one) === tvKey)
    const changed = applyReportedOrientation(tv, orientation)
    if (changed) void save(changed)
  })

  useEffect(() => hostBridge.walls.onTvOrientation((report) => note.current(report)), [])

  const signature = tvs.map((tv) => `${tvKeyOf(tv)}:${tv.orientation ?? ''}`).join('|')
  useEffect(() => {
    hostBridge.walls.getStatus().then(
      (reports) => reports.forEach((report) => note.current(report)),
      () => {},
    )
  }, [signature])
}
