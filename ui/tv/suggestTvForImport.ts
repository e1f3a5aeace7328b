import { tvKeyOf, type TvKey } from '../../shared/tvKeys'
import type { WindowTv } from '../window/savedTvs'

/**
 * The TV that is preselected for an import: the last one that got pictures. Otherwise the connected TV, or the first in
 * the list.
 */
export function suggestTvForImport(
  tvs: readonly WindowTv[],
  { lastKey, connectedKey }: { lastKey: TvKey | null; connectedKey: TvKey | null },
): WindowTv | null {
  const find = (tvKey: TvKey | null) => tvs.find((tv) => tvKeyOf(tv) === tvKey)
  return find(lastKey) ?? find(connectedKey) ?? tvs[0] ?? null
}
