import { tvKeyOf, type TvKey } from '../../shared/tvKeys'
import type { WindowTv } from '../window/savedTvs'

/**
 * The TV that is preselected for an import: the one to which the user last chose to send, or else the connected TV, or
 * else the first in the list.
 */
export function suggestTvForImport(
  tvs: readonly WindowTv[],
  { lastKey, connectedKey }: { lastKey: TvKey | null; connectedKey: TvKey | null },
): WindowTv | null {
  const find = (tvKey: TvKey | null) => tvs.find((tv) => tvKeyOf(tv) === tvKey)
  return find(lastKey) ?? find(connectedKey) ?? tvs[0] ?? null
}
