import type { Wall } from '../../shared/bridge/settings'
import { tvKeyOf, type TvKey } from '../../shared/tvKeys'
import { useStoreState } from '../appStore'
import { useLocationPart } from '../window/history/navigation'
import { findTvByKey, type WindowTv } from '../window/savedTvs'
import { useLastOpenedTvStatus } from './connection/useLastOpenedTvStatus'

/**
 * The TV that the user probably means, for all screens that suggest one: a TV on the current screen, or else the TV to
 * which the user last chose to send, or else the last opened TV, or else the first in the list. Null if there are no
 * saved TVs, and until the last opened TV is known.
 */
export function useSuggestedTv(): WindowTv | null {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const walls = useStoreState((state) => state.walls.items)
  const lastTargetKey = useStoreState((state) => state.sendTargetTvKey.value)
  const lastOpened = useLastOpenedTvStatus()
  const pathname = useLocationPart((location) => location.pathname)

  const onScreen = keysOfTvsOnScreen(pathname, walls).flatMap((tvKey) => findTvByKey(tvs, tvKey) ?? [])
  if (onScreen.length === 1) return onScreen[0]!
  const candidates = onScreen.length > 0 ? onScreen : tvs
  const find = (tvKey: TvKey | null) => candidates.find((tv) => tvKeyOf(tv) === tvKey)
  const lastTarget = find(lastTargetKey)
  if (lastTarget || !lastOpened.isKnown) return lastTarget ?? null
  return find(lastOpened.tvKey) ?? candidates[0] ?? null
}

/** The keys of the TVs whose art the screen with this path shows. None for Home, although it shows the primary TV. */
function keysOfTvsOnScreen(pathname: string, walls: readonly Wall[]): TvKey[] {
  const [, kind, id = ''] = pathname.split('/').map(decodeURIComponent)
  if (kind === 'tv') return [id]
  const wall = kind === 'walls' ? walls.find((wall) => wall.id === id) : undefined
  return wall?.panels.map(({ tvKey }) => tvKey) ?? []
}
