import type { Orientation } from '../../shared/bridge/pictures'
import type { WindowTv } from '../window/savedTvs'

/**
 * The user's choice for a TV. "auto" means the orientation that the TV reports or, if it reports none, the
 * application's setting.
 */
export type OrientationSetting = Orientation | 'auto'

export const normalizeOrientation = (value: unknown): Orientation | null =>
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

/** The TV's record with a newly reported orientation. Null if there is nothing to save. */
export function applyReportedOrientation(
  tv: WindowTv | null | undefined,
  reported: unknown,
): WindowTv | null {
  const reportedOrientation = normalizeOrientation(reported)
  if (!tv || !reportedOrientation) return null
  const orientation = normalizeOrientation(tv.orientationOverride) ?? reportedOrientation
  if (tv.reportedOrientation === reportedOrientation && tv.orientation === orientation) return null
  return { ...tv, reportedOrientation, orientation }
}

export function withOrientationOverride(tv: WindowTv, setting: unknown): WindowTv {
  const { reportedOrientation: _reported, orientationOverride: _chosen, orientation: _shape, ...rest } = tv
  const reported = reportedOrientationOf(tv)
  const chosen = normalizeOrientation(setting)
  const orientation = chosen ?? reported
  return {
    ...rest,
    ...(reported && { reportedOrientation: reported }),
    ...(chosen && { orientationOverride: chosen }),
    ...(orientation && { orientation }),
  }
}

/** The orientation that pictures for this TV need, or `fallback` if it isn't known. */
export const tvOrientationOr = (tv: WindowTv | null | undefined, fallback: Orientation): Orientation =>
  normalizeOrientation(tv?.orientation) ?? fallback
