import { hashText } from '../art/random'
import { isMuseum, pictureUrls, sourceOf, type PictureUrls, type SourceName } from '../art/sources'
import { isVariation } from '../art/workVariations'
import { works, type Artist, type Work } from '../art/works'
import { museumMetadataOf } from './museumMetadataOf'
import type { JsonObject, ImageRow } from './accountState'

/**
 * The real servers of these sources refuse requests from the application's page. Their pictures therefore get addresses
 * of the account server's image proxy.
 */
const proxiedSources: readonly SourceName[] = ['wikimedia', 'artic']

function urlsForApplication(work: Work, origin: string): PictureUrls {
  const source = sourceOf(work)
  const direct = pictureUrls(source, work, origin)
  if (!proxiedSources.includes(source)) return direct
  const wrap = (url: string) => `${origin}/api/image-proxy?url=${encodeURIComponent(url)}`
  return {
    thumb: wrap(direct.thumb),
    small: wrap(direct.small),
    regular: wrap(direct.regular),
    full: wrap(direct.full),
    raw: wrap(direct.raw),
  }
}

const qualityOf = ({ width, height }: Work) =>
  Math.max(width, height) >= 3840 && Math.min(width, height) >= 2160 ? '4K' : 'HD'

/**
 * The title and size that a catalogue entry contains. As in real catalogues, a few entries have no title, no size or a
 * very long title.
 */
function titleAndSize(work: Work) {
  const { width, height, title, artist, year } = work
  const oddity = isVariation(work) ? hashText(work.id) % 16 : null
  return {
    title:
      oddity === 0
        ? null
        : oddity === 1
          ? `${title}, from the Sketchbooks that ${artist.name} Filled on the Journeys of the Years ${year - 4} to ${year}, Begun on the Spot and Finished from Memory in the Studio`
          : title,
    size: oddity === 2 ? {} : { width, height },
  }
}

export function toSearchResult(work: Work, origin: string): JsonObject {
  const { id, artist, year, medium, tags } = work
  const { title, size } = titleAndSize(work)
  const source = sourceOf(work)
  return {
    id,
    source,
    title,
    description: title && `${title}, ${medium.toLowerCase()}`,
    ...size,
    quality: qualityOf(work),
    urls: urlsForApplication(work, origin),
    username: artist.name,
    user: {
      name: artist.name,
      username: artist.slug,
      profile_image: {
        small: artistPortraitUrl(artist, origin, 32),
        medium: artistPortraitUrl(artist, origin, 64),
      },
      links: { html: `${origin}/@${artist.slug}` },
    },
    metadata: {
      title,
      artist_name: artist.name,
      date_created: String(year),
      tags,
      ...(isMuseum(source) ? museumMetadataOf(work) : { style: medium }),
    },
    links: { download_location: `${origin}/photos/${id}/download` },
  }
}

export function toChartItem(work: Work, origin: string): JsonObject {
  const { urls, id, ...item } = toSearchResult(work, origin)
  const { thumb, regular, full } = urls as PictureUrls
  return { ...item, image_id: id, thumb_url: thumb, regular_url: regular, full_url: full }
}

export function toCollectionImageRow(work: Work, rowId: string, origin: string): ImageRow {
  const urls = urlsForApplication(work, origin)
  return {
    id: rowId,
    image_id: work.id,
    image_source: sourceOf(work),
    image_url: urls.regular,
    thumbnail_url: urls.thumb,
    variant_key: '',
    image_metadata: {
      urls,
      username: work.artist.name,
      profile_image: artistPortraitUrl(work.artist, origin, 64),
      quality: qualityOf(work),
      recipe: null,
    },
  }
}

/**
 * The address of an artist's portrait, which is a part of one of their works. Null for artists without works or without
 * a known birth year.
 */
export function artistPortraitUrl(artist: Artist, origin: string, size: number): string | null {
  const own = artist.birthYear && works.find((work) => work.artist === artist)
  return own ? `${origin}/photo-${own.id}?w=${size}&h=${size}&fit=crop` : null
}
