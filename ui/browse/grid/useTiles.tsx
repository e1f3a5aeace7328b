import { useState } from 'react'
import type { Artwork } from '../../../shared/artwork'
import type { TvPresence } from '../../../shared/bridge/sending'
import { lookupCollectionBadges, membershipOf, type CollectionBadge } from '../../collections/membership'
import { useStableCallbacks } from '../../parts/useStableCallbacks'
import { useSendTo } from '../../send/sendTo/useSendTo'
import { isImageDownloaded } from '../../window/imageDownloadKey'
import { useGo } from '../../window/place'
import { useStoreState } from '../../store/appStore'
import { downloadedKeys } from '../../store/downloadImages'
import type { ArtGridProps } from './ArtGrid'
import type { TileActions } from './ArtTile'
import { TvTrackingModal } from './TvTrackingModal'
import { useGridMenu } from './useGridMenu'
import { useTvTracking } from './useTvTracking'

const nowhere: readonly CollectionBadge[] = []
const noImages: readonly Artwork[] = []

/** Returns the marks and the actions for the tiles of a grid. */
export function useTiles(props: ArtGridProps) {
  const { showCollectionStatus = true, pickOnly, onSendToTV } = props
  const index = useStoreState((state) => membershipOf(state.userCollections.collections))
  const saved = useStoreState((state) => downloadedKeys(state.downloadImages))
  const tvsOf = useTvTracking(pickOnly ? noImages : props.images)
  const { chooseAndSend } = useSendTo()
  const openMenu = useGridMenu(props)
  const go = useGo()
  const [tvList, setTvList] = useState({ title: 'On Your TVs', tvs: [] as readonly TvPresence[] })

  const actions: TileActions = useStableCallbacks({
    onSelect: props.onSelect,
    onPreview: props.onPreview,
    onDownload: props.onDownload,
    onSendToTV:
      onSendToTV &&
      ((image: Artwork) => void chooseAndSend([image], { onSendToTv: (_, tv) => onSendToTV(image, tv) })),
    onAddToCollection: props.onAddToCollection,
    onEditCollage: props.onEditCollage,
    onContextMenu: pickOnly ? undefined : (event, image) => void openMenu(event, image),
    onCollectionBadgeClick: ({ id }) => go('/collections', { state: { viewUserCollection: id } }),
    onTvBadgeClick: (tvs, { title, username }) =>
      setTvList({ title: title || username || 'On Your TVs', tvs }),
  } satisfies TileActions)

  return {
    actions,
    marksOf(image: Artwork) {
      const badges = showCollectionStatus ? lookupCollectionBadges(index, image) : nowhere
      const isDownloaded = showCollectionStatus && badges.length === 0 && isImageDownloaded(saved, image)
      return { badges, isDownloaded, tvs: tvsOf(image) }
    },
    tvList: (
      <TvTrackingModal
        isOpen={tvList.tvs.length > 0}
        tvTargets={tvList.tvs}
        title={tvList.title}
        onClose={() => setTvList(({ title }) => ({ title, tvs: [] }))}
      />
    ),
  }
}
