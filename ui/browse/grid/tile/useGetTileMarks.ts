import type { Artwork } from '../../../../shared/artwork'
import type { TvPresence } from '../../../../shared/bridge/sending'
import {
  lookupCollectionBadges,
  buildPickableMembershipIndex,
  type CollectionBadge,
} from '../../../collections/collectionsWithPicture'
import { useStoreState } from '../../../appStore'
import { downloadedKeys } from '../../../store/downloadedImages'
import { isImageDownloaded } from '../../../window/imageDownloadKey'
import type { ArtGridProps } from '../ArtGrid'
import { useGetTvsWithPicture } from './badges/useGetTvsWithPicture'

const noBadges: readonly CollectionBadge[] = []
const noImages: readonly Artwork[] = []

/** What a tile shows about its picture. */
export interface TileMarks {
  badges: readonly CollectionBadge[]
  /** True if the picture is downloaded, but in none of the user's collections. */
  isDownloaded: boolean
  tvs: readonly TvPresence[]
}

/** Returns a function that gives the marks for a picture's tile. */
export function useGetTileMarks(props: ArtGridProps): (image: Artwork) => TileMarks {
  const { showCollectionStatus = true, pickOnly, images } = props
  const index = useStoreState((state) => buildPickableMembershipIndex(state.userCollections.collections))
  const saved = useStoreState((state) => downloadedKeys(state.downloadedImages))
  const tvsOf = useGetTvsWithPicture(pickOnly ? noImages : images)
  return (image) => {
    const badges = showCollectionStatus ? lookupCollectionBadges(index, image) : noBadges
    const isDownloaded = showCollectionStatus && badges.length === 0 && isImageDownloaded(saved, image)
    return { badges, isDownloaded, tvs: tvsOf(image) }
  }
}
