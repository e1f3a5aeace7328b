import type { Orientation } from '../../shared/bridge/pictures'
import type { WindowTv } from '../window/savedTvs'

/**
 * The user's choice for a TV. "auto" means the orientation that the TV reports or, if it reports none, the
 * application's setting.
 */
export type OrientationSetting = Orientation | 'auto'

const normalizeOrientation = (value: unknown): Orientation | null =>
  value === 'landscape' || value === 'portrait' ? value : null

/**
 * The orientation that the TV itself has reported. Older records store it only in `orientation`, which can also contain
 * the user's choice.
 */
export function reportedOrientationOf(tv: WindowTv): Orientation | null {
  return (
    normalizeOrientation(tv.reportedOrientation) ??
    (normalizeOrientation(tv.orientationOverride) ? null : normalizeOrientation(tv.orientation))
  )
}

export const orientationSettingOf = (tv: WindowTv): OrientationSetting =>
  normalizeOrientation(tv.orientationOverride) ?? 'auto'

export function withOrientationOverride(tv: WindowTv, setting: unknown): WindowTv {
  const reportedOrientation = reportedOrientationOf(tv)
  const orientationOverride = normalizeOrientation(setting)
  return {
    ...tv,
    reportedOrientation,
    orientationOverride,
    orientation: orientationOverride ?? reportedOrientation,
  }
}

/** The orientation that pictures for this TV need, or `fallback` if it isn't known. */
export const tvOrientationOr = (tv: WindowTv | null | undefined, fallback: Orientation): Orientation =>
  normalizeOrientation(tv?.orientation) ?? fallback
