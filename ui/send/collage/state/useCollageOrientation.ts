import type { Orientation } from '../../../../shared/bridge/pictures'
import { useStoreState } from '../../../appStore'
import { tvOrientationOr } from '../../../tv/tvOrientation'
import { useFramingOrientation } from '../../../tv/useFramingOrientation'
import type { WindowTv } from '../../../window/savedTvs'
import type { SavedCollage } from './initialCollageEditorState'

/**
 * The orientation in which the editor shows a collage, and saves it. A saved collage keeps its orientation if the user
 * still has a TV that hangs this way, so that a small change to a portrait collage doesn't make it a landscape one.
 */
export function useCollageOrientation(tv: WindowTv | null, saved: SavedCollage | null): Orientation {
  const usual = useFramingOrientation(tv)
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const own = saved?.recipe.orientationMode
  return own && tvs.some((one) => tvOrientationOr(one, usual) === own) ? own : usual
}
