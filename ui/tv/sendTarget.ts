import type { Orientation } from '../../shared/bridge/pictures'
import { tvKeyOf, type TvKey } from '../../shared/tvKeys'
import type { WindowTv } from '../window/savedTvs'
import { normalizeOrientation } from './tvOrientation'

/**
 * The TV that is preselected for an import: the last one that got pictures. Otherwise the connected TV, or the first in
 * the list.
 */
export function suggestTv(
  tvs: readonly WindowTv[],
  { lastKey, connectedKey }: { lastKey: TvKey | null; connectedKey: TvKey | null },
): WindowTv | null {
  const find = (tvKey: TvKey | null) => tvs.find((tv) => tvKeyOf(tv) === tvKey)
  return find(lastKey) ?? find(connectedKey) ?? tvs[0] ?? null
}

/** The orientation that pictures for this TV need, or `fallback` if it isn't known. */
export const tvOrientationOr = (tv: WindowTv | null | undefined, fallback: Orientation): Orientation =>
  normalizeOrientation(tv?.orientation) ?? fallback
