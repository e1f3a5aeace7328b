import type { Artwork } from '../../../shared/artwork'
import { isInAnyCollection, type CollectionContents } from '../../collections/collectionsWithPicture'
import { isImageDownloaded } from '../../window/imageDownloadKey'
import { jsonStorage } from '../../window/jsonStorage'

export interface PopularListFilters {
  hideDownloaded: boolean
  fourKOnly: boolean
  newOnly: boolean
  /** Hides pictures that are in a collection of the user. Ignored while the user is signed out. */
  hideInCollections: boolean
}

/** The pictures that the user already has. */
interface Possessions {
  downloaded: ReadonlySet<string>
  /** The pictures in the user's collections. Null while the user is signed out. */
  collected: CollectionContents | null
}

export const noFilters: PopularListFilters = {
  hideDownloaded: false,
  fourKOnly: false,
  newOnly: false,
  hideInCollections: false,
}

const storageKey = 'popular.listFilters'

export const readPopularFilters = (): PopularListFilters => ({
  ...noFilters,
  ...jsonStorage.get<Partial<PopularListFilters>>(storageKey, {}),
})

export const storePopularFilters = (filters: PopularListFilters): void => jsonStorage.set(storageKey, filters)

export function countActivePopularFilters(filters: PopularListFilters, isSignedIn: boolean): number {
  const { hideDownloaded, fourKOnly, newOnly, hideInCollections } = filters
  return [hideDownloaded, fourKOnly, newOnly, hideInCollections && isSignedIn].filter(Boolean).length
}

export function filterPopularChart(
  chart: readonly Artwork[],
  { hideDownloaded, fourKOnly, newOnly, hideInCollections }: PopularListFilters,
  { downloaded, collected }: Possessions,
): Artwork[] {
  return chart.filter(
    (item) =>
      !(fourKOnly && item.quality !== '4K') &&
      !(newOnly && !item.is_new) &&
      !(hideDownloaded && isImageDownloaded(downloaded, item)) &&
      !(hideInCollections && collected && isInAnyCollection(collected, item)),
  )
}
