/*
 * Builds the texts that the last onboarding step shows for orientation and TVs.
 */
import type { Orientation } from '../../shared/bridge/pictures'
import { tvNameOf } from '../../shared/tvName'
import type { WindowTv } from '../window/savedTvs'

export const orientationAndResolution = (orientation: Orientation): string =>
  orientation === 'landscape' ? 'Landscape (3840x2160)' : 'Portrait (2160x3840)'

export function tvCountAndNames(tvs: readonly WindowTv[]): string {
  // Handled first, because the line below would end in a dash without names.
  if (tvs.length === 0) return 'None added'
  return `${tvs.length} ${tvs.length === 1 ? 'TV' : 'TVs'} — ${tvs.map(tvNameOf).join(', ')}`
}
