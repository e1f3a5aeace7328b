import { tvKeyOf, type TvKey } from '../../shared/tvKeys'
import type { WindowTv } from '../window/savedTvs'

/**
 * The TV that is preselected for an import: the one to which the user last chose to send, or else the last opened TV,
 * or else the first in the list.
 */
export function suggestTvForImport(
  tvs: readonly WindowTv[],
  { lastTargetKey, lastOpenedKey }: { lastTargetKey: TvKey | null; lastOpenedKey: TvKey | null },
): WindowTv | null {
  const find = (tvKey: TvKey | null) => tvs.find((tv) => tvKeyOf(tv) === tvKey)
  return find(lastTargetKey) ?? find(lastOpenedKey) ?? tvs[0] ?? null
}
