import type { Orientation } from '../../shared/bridge/pictures'
import { tvKeyOf } from '../../shared/tvKeys'
import { useStoreState } from '../appStore'
import type { WindowTv } from '../window/savedTvs'
import { useCurrentRecordOf } from './currentRecordOf'
import { tvOrientationOr } from './tvOrientation'
import { useOrientationPolling } from './useOrientationPolling'

/**
 * The orientation for which the user frames pictures for this TV. Without a TV, it is the one in the settings. Also
 * asks the TV for its orientation, because the TV may have been turned since its orientation was saved.
 */
export function useFramingOrientation(tv: WindowTv | null): Orientation {
  const usual = useStoreState((state) => state.orientationMode.value)
  const tvKey = tvKeyOf(tv)
  useOrientationPolling(tvKey ? [tvKey] : [])
  return tvOrientationOr(useCurrentRecordOf(tv), usual)
}
