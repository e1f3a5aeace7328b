import type { Artwork } from '../../../shared/artwork'
import type { TvPresence } from '../../../shared/bridge/sending'
import { useStableCallbacks } from '../../parts/useStableCallbacks'
import { useSendTo } from '../../send/sendTo/useSendTo'
import { useGo } from '../../window/navigation'
import type { ArtGridProps } from './ArtGrid'
import type { TileActions } from './ArtTile'
import { useOpenGridMenu } from './useOpenGridMenu'

/**
 * Returns the callbacks for clicks on a tile, its buttons and its badges. `showTvs` is called to list the TVs that have
 * a picture.
 */
export function useTileActions(
  props: ArtGridProps,
  showTvs: (tvs: readonly TvPresence[], title: string) => void,
): TileActions {
  const { pickOnly, onSendToTV } = props
  const { openSendTo } = useSendTo()
  const openMenu = useOpenGridMenu(props)
  const go = useGo()
  return useStableCallbacks({
    onSelect: props.onSelect,
    onPreview: props.onPreview,
    onDownload: props.onDownload,
    onSendToTV:
      onSendToTV &&
      ((image: Artwork) => openSendTo([image], { onSendToTv: (_, tv) => onSendToTV(image, tv) })),
    onAddToCollection: props.onAddToCollection,
    onEditCollage: props.onEditCollage,
    onContextMenu: pickOnly ? undefined : (event, image) => void openMenu(event, image),
    onCollectionBadgeClick: ({ id }) => go('/collections', { state: { viewUserCollection: id } }),
    onTvBadgeClick: (tvs, { title, username }) => showTvs(tvs, title || username || 'On Your TVs'),
  } satisfies TileActions)
}
