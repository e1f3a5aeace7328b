import type { Artwork } from '../../../shared/artwork'
import { toLowerCaseSourceName } from '../../../shared/artwork/artworkRecords'
import type { CommunityAnswer, CommunityImageRow, CommunityRow } from '../../window/clients/communityApi'
import { toCount } from '../../window/counts'
import { defaultCollection } from '../../collections/records/libraryRecords'

/** The website with the pages of published collections. */
const webOrigin = import.meta.env.VITE_WEB_ORIGIN || 'https://orvella.example'

export interface CommunityCard {
  /**
   * A string even if the server sends a number, because the routes of screens contain it. Null if the record has no id.
   */
  id: string | null
  name: string
  emoji: string
  description: string | null
  color: string
  author: string
  isStaffPick: boolean
  saveCount: number
  viewCount: number
  imageCount: number
  /** The addresses of at most four thumbnails. */
  coverThumbs: string[]
  communityUrl: string | null
}

export interface CommunityDetail {
  collection: CommunityCard
  images: Artwork[]
  stats: { viewCount: number; saveCount: number }
  viewer: { isOwner: boolean; hasSaved: boolean; hasReported: boolean }
  communityUrl: string | null
}

/** Converts the server's record of a published collection. Without a record, returns an empty card. */
export function normalizeCommunityCard(row?: CommunityRow | null): CommunityCard {
  const id = row?.id ? String(row.id) : null
  const covers: unknown[] = Array.isArray(row?.cover_thumbs) ? row.cover_thumbs : []
  return {
    id,
    name: row?.name || '',
    emoji: row?.emoji || defaultCollection.emoji,
    description: row?.description || null,
    color: row?.color || defaultCollection.color,
    author: row?.author_display_name || row?.owner_display_name || 'Orvella member',
    isStaffPick: Boolean(row?.is_staff_pick),
    saveCount: toCount(row?.save_count),
    viewCount: toCount(row?.view_count),
    imageCount: toCount(row?.image_count),
    coverThumbs: covers.filter((cover) => typeof cover === 'string' && cover !== '').slice(0, 4) as string[],
    communityUrl: row?.community_url || (id === null ? null : `${webOrigin}/community/${id}`),
  }
}

function normalizeCommunityImage(row: CommunityImageRow): Artwork {
  const metadata = row.image_metadata
  const main = row.image_url || metadata?.urls?.regular || metadata?.urls?.full || null
  const imageId = row.image_id || row.id || null
  const source = row.image_source || row.source || null
  return {
    id: row.id || imageId,
    original: imageId === null ? null : { source: toLowerCaseSourceName(source), id: String(imageId) },
    source,
    urls: {
      full: metadata?.urls?.full || main,
      regular: metadata?.urls?.regular || main,
      thumb: row.thumbnail_url || metadata?.urls?.thumb || main,
    },
    username: metadata?.username || null,
    recipe: metadata?.recipe || null,
    variantKey: row.variant_key || null,
  }
}

/** Converts the server's answer about one published collection. Without an answer, the collection has no pictures. */
export function normalizeCommunityDetail(body?: CommunityAnswer | null): CommunityDetail {
  const collection = normalizeCommunityCard(body?.collection)
  return {
    collection,
    images: Array.isArray(body?.images) ? body.images.map(normalizeCommunityImage) : [],
    stats: {
      viewCount: toCount(body?.stats?.view_count ?? collection.viewCount),
      saveCount: toCount(body?.stats?.save_count ?? collection.saveCount),
    },
    viewer: {
      isOwner: Boolean(body?.viewer?.is_owner),
      hasSaved: Boolean(body?.viewer?.has_saved),
      hasReported: Boolean(body?.viewer?.has_reported),
    },
    communityUrl: body?.community_url || collection.communityUrl,
  }
}
