import type { TvPresence } from '../../../shared/bridge/sending'
import { useStableCallbacks } from '../../parts/hooks/useStableCallbacks'
import { useGo } from '../../window/history/navigation'
import type { ArtGridProps } from './ArtGrid'
import type { TileActions } from './tile/ArtTile'
import { useOpenGridMenu } from './useOpenGridMenu'

/**
 * Returns the callbacks for clicks on a tile, its buttons and its badges. `showTvs` is called to list the TVs that have
 * a picture.
 */
export function useTileActions(
  props: ArtGridProps,
  showTvs: (tvs: readonly TvPresence[], title: string) => void,
): TileActions {
  const openMenu = useOpenGridMenu(props)
  const go = useGo()
  return useStableCallbacks({
    onSelect: props.onSelect,
    onPreview: props.onPreview,
    onDownload: props.onDownload,
    onSendToTV: props.onSendToTV,
    onAddToCollection: props.onAddToCollection,
    onEditCollage: props.onEditCollage,
    onContextMenu: props.pickOnly ? undefined : (event, image) => void openMenu(event, image),
    onCollectionBadgeClick: ({ id }) => go('/collections', { state: { viewUserCollection: id } }),
    onTvBadgeClick: (tvs, { title, username }) => showTvs(tvs, title || username || 'On Your TVs'),
  } satisfies TileActions)
}
