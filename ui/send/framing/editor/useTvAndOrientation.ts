import type { Orientation } from '../../../../shared/bridge/pictures'
import { type WindowTv } from '../../../window/savedTvs'
import { useCurrentRecordOf } from '../../../tv/currentRecordOf'
import { useFramingOrientation } from '../../../tv/useFramingOrientation'

interface TvAndOrientation {
  /** The TV to which this dialog sends the picture. Null if it doesn't send. */
  tv: WindowTv | null
  orientationMode: Orientation
}

/** The TV to which the crop dialog sends, and the orientation for which the picture is framed. */
export function useTvAndOrientation({
  tv: given,
  forcedOrientation,
}: {
  tv?: WindowTv | null
  forcedOrientation?: Orientation | null
}): TvAndOrientation {
  // Uses the TV's saved record instead of `given`, because the TV may have reported its orientation after the dialog
  // was opened.
  const tv = useCurrentRecordOf(given ?? null)
  const orientation = useFramingOrientation(tv)
  return { tv, orientationMode: forcedOrientation ?? orientation }
}
