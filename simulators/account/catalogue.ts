import { addressesOf, sourceNames, worksOf, type PictureAddresses, type SourceName } from '../art/sources'
import { works, type Work } from '../art/works'
import type { Fields, ImageRow } from './state'

/** Which addresses the caller can use: pictures have a host of their own, the proxy is the account server. */
export interface Addresses {
  origin: string
  artOrigin: string
}

/** These hosts refuse ordinary requests, so the account server hands out its own proxy's address instead. */
const proxied: readonly SourceName[] = ['wikimedia', 'artic']

export function sourceOf(work: Work): SourceName {
  return sourceNames[works.indexOf(work) % sourceNames.length] ?? 'unsplash'
}

function addresses(work: Work, { origin, artOrigin }: Addresses): PictureAddresses {
  const source = sourceOf(work)
  const direct = addressesOf(source, work, artOrigin)
  if (!proxied.includes(source)) return direct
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

/** A picture as the searches answer it. */
export function toItem(work: Work, at: Addresses): Fields {
  const { id, title, artist, width, height, year, medium, tags } = work
  return {
    id,
    source: sourceOf(work),
    title,
    description: `${title}, ${medium.toLowerCase()}`,
    width,
    height,
    quality: qualityOf(work),
    urls: addresses(work, at),
    username: artist.name,
    user: {
      name: artist.name,
      username: artist.slug,
      profile_image: { small: portraitOf(artist.slug, at, 32), medium: portraitOf(artist.slug, at, 64) },
      links: { html: `${at.artOrigin}/@${artist.slug}` },
    },
    metadata: { title, artist_name: artist.name, date_created: String(year), tags, style: medium },
    links: { download_location: `${at.artOrigin}/photos/${id}/download` },
  }
}

/** A picture as the charts and the artists' pages answer it: with flat addresses. */
export function toFlatItem(work: Work, at: Addresses): Fields {
  const { urls, id, ...item } = toItem(work, at)
  const { thumb, regular, full } = urls as PictureAddresses
  return { ...item, image_id: id, thumb_url: thumb, regular_url: regular, full_url: full }
}

/** A picture as a row of somebody's collection. */
export function toRow(work: Work, rowId: string, at: Addresses): ImageRow {
  const urls = addresses(work, at)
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
      profile_image: portraitOf(work.artist.slug, at, 64),
      quality: qualityOf(work),
      recipe: null,
    },
  }
}

/** Nobody's face: a square of a picture that is always the same for one name. */
export const portraitOf = (name: string, { artOrigin }: Addresses, size: number): string =>
  `${artOrigin}/photo-portrait-${name}?w=${size}&h=${size}&fit=crop`

/**
 * Works of a source that fit the words. Real sources find something for almost any word, so words that fit
 * nothing get a selection of their own; "nothing" finds nothing.
 */
export function search(source: SourceName, query: string): Work[] {
  const words: string[] = query.toLowerCase().match(/[\p{L}\d]+/gu) ?? []
  if (words.length === 0 || words.includes('nothing')) return []
  const all = worksOf(source)
  const found = all.filter((work) => {
    const text = [work.title, work.artist.name, work.kind, work.medium, ...work.tags].join(' ').toLowerCase()
    return words.some((word) => text.includes(word.replace(/s$/, '')))
  })
  return found.length > 0 ? found : all.filter((_, index) => (index + words.join('').length) % 3 === 0)
}
