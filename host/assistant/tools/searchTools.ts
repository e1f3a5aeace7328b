import { allArtSources, isArtSource, type ArtSource } from '../../../shared/artwork/artSources'
import { findListInAnswerOrEmpty } from '../../../shared/serverAnswers'
import { artworkFromRecord, type ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import type { JsonObject } from '../../../shared/jsonObject'
import type { ToolHandlers } from '../controlServer'
import { isWebAddress } from '../../../shared/pictureUrls/webAddress'
import { previewFieldsForAnswer } from '../previewThumbnails'
import { ToolError } from '../toolError'
import { clampCount, type ToolContext } from './toolContext'
import { withoutServerRecord, type KnownArtwork } from './knownArtworks'

const listNames = ['images', 'collections', 'results']
const LAST = 1e9

interface CuratedCollection {
  collection_id?: unknown
  id?: unknown
  name?: string | null
  type?: string | null
  description?: string | null
  position?: number | null
}

/** Tools that find art in the public catalogues. */
export function searchTools({ account, known, makeThumbnail }: ToolContext): ToolHandlers {
  /**
   * Creates thumbnails of the artworks. Opens only web addresses, because a server's answer must not lead to a file of
   * the user.
   */
  const previewFields = async (artworks: KnownArtwork[]) => {
    const sources = artworks.map(({ thumbnail_url, image_url }) => thumbnail_url || image_url)
    return previewFieldsForAnswer(
      await Promise.all(sources.map((url) => (url && isWebAddress(url) ? makeThumbnail(url) : null))),
    )
  }

  return {
    async search_art({ query, source = 'cleveland', limit }) {
      if (!isArtSource(source)) throw new ToolError(`source must be one of ${allArtSources.join(', ')}`)
      const count = clampCount(limit, 20, 8)
      const body = await account.apiGet(`/api/${source}/search`, searchParametersFor(source, query, count))
      const artworks = findListInAnswerOrEmpty<ArtworkRecord>(body, listNames)
        .slice(0, count)
        .map((image) => known.describeAndRemember(artworkFromRecord({ ...image, source }), source))
      const others = allArtSources.filter((other) => other !== source).join(', ')
      return {
        query,
        source,
        count: artworks.length,
        results: artworks.map(withoutServerRecord),
        ...(artworks.length === 0 && {
          hint: `Nothing found in ${source}. Try a simpler query or another source (${others}).`,
        }),
        ...(await previewFields(artworks)),
      }
    },

    async list_curated_collections({ section }) {
      const body = await account.apiGet('/api/collections/featured', { type: section })
      const positionOf = ({ position }: CuratedCollection) => position ?? LAST
      const collections = findListInAnswerOrEmpty<CuratedCollection>(body, listNames).sort(
        (left, right) =>
          positionOf(left) - positionOf(right) || String(left.name).localeCompare(String(right.name)),
      )
      return {
        collections: collections.map((one) => ({
          collection_id: one.collection_id ?? one.id,
          name: one.name,
          section: one.type || 'featured',
          description: one.description || null,
        })),
      }
    },

    async get_collection_art({ collection_id, limit }) {
      const path = `/api/collections/${encodeURIComponent(String(collection_id))}/images`
      const answer = await account.apiGet(path).catch((error: Error) => {
        if (error.cause !== 404) throw error
        throw new ToolError('No curated collection with that id. Use list_curated_collections to see them.')
      })
      const rows = findListInAnswerOrEmpty<ArtworkRecord>(answer, listNames)
      const artworks = rows.slice(0, clampCount(limit, 50, 12)).map((row) => {
        const image = artworkFromRecord({ ...row, id: row.image_id ?? row.id })
        return known.describeAndRemember(image, image.source ?? null)
      })
      return {
        collection_id,
        count: artworks.length,
        results: artworks.map(withoutServerRecord),
        ...(await previewFields(artworks)),
      }
    },
  }
}

function searchParametersFor(source: ArtSource, query: unknown, count: number): JsonObject {
  if (source === 'unsplash') return { query, per_page: count, orientation: 'landscape' }
  if (source === 'wikimedia') return { query, orientation: 'landscape' }
  return { q: query, limit: count }
}
