import type { Artwork } from '../../../shared/artwork'
import { tileUrlOf } from '../../../shared/artwork/artworkReaders'
import { artworkFromRecord, type ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import type { Orientation } from '../../../shared/bridge/pictures'
import type { Tab } from '../../parts/Tabs'
import { findListInAnswerOrEmpty } from '../../../shared/serverAnswers'
import { popularArtApi } from '../../window/clients/popularArtApi'
import { toDisplayImageUrl } from '../../window/imageUrls'
import { RequestFailure } from '../../window/requestFailure'
import { fillMissingAuthorFromUsername } from '../fillMissingAuthorFromUsername'

export type PopularRange = 'week' | 'month' | 'year' | 'all'

export const popularRanges: ReadonlyArray<Tab<PopularRange>> = [
  { value: 'week', label: 'Week' },
  { value: 'month', label: 'Month' },
  { value: 'year', label: 'Year' },
  { value: 'all', label: 'All time' },
]

/**
 * Loads the pictures that users save or send most often, most popular first. If the server has no charts, loads its
 * plain list of popular art, which is the same for all ranges and orientations.
 */
export async function loadPopularChart(range: PopularRange, orientation: Orientation): Promise<Artwork[]> {
  const answer = await popularArtApi.getChart({ range, orientation }).catch((error: unknown) => {
    if (error instanceof RequestFailure && error.status === 404) return popularArtApi.getPopularArt()
    throw error
  })
  return findListInAnswerOrEmpty<ArtworkRecord>(answer, ['images', 'results']).map((item) =>
    fillMissingAuthorFromUsername(artworkFromRecord(item)),
  )
}

/** The address of the picture for a tile of the chart. Prefers the regular size to a thumbnail. */
export const popularImageUrl = (item: Artwork): string | null =>
  toDisplayImageUrl(item.urls?.regular || tileUrlOf(item), item)
