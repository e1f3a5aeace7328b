import { hashText, Random } from '../art/random'
import { pictureUrls, sourceOf, variationsForSource, type PictureUrls, type SourceName } from '../art/sources'
import { isVariation, variedWorks } from '../art/workVariations'
import { works, type Artist, type Work } from '../art/works'
import { museumLabel } from './museumLabel'
import type { Fields, ImageRow } from './state'

/**
 * The addresses that the caller can reach: `artOrigin` answers requests for pictures, `origin` is this account server.
 */
export interface Addresses {
  origin: string
  artOrigin: string
}

/**
 * The hosts of these sources refuse ordinary requests, so their pictures get addresses of the account server's proxy.
 */
const proxied: readonly SourceName[] = ['wikimedia', 'artic']

function addresses(work: Work, { origin, artOrigin }: Addresses): PictureUrls {
  const source = sourceOf(work)
  const direct = pictureUrls(source, work, artOrigin)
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

/** Real catalogues have gaps and oddities, so some works have no title, a very long one, or no size. */
function entryOf(work: Work) {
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

const isMuseum = (source: SourceName) => source !== 'unsplash' && source !== 'wikimedia'

/** A picture in the form that searches return. */
export function toItem(work: Work, at: Addresses): Fields {
  const { id, artist, year, medium, tags } = work
  const { title, size } = entryOf(work)
  const source = sourceOf(work)
  return {
    id,
    source,
    title,
    description: title && `${title}, ${medium.toLowerCase()}`,
    ...size,
    quality: qualityOf(work),
    urls: addresses(work, at),
    username: artist.name,
    user: {
      name: artist.name,
      username: artist.slug,
      profile_image: { small: portraitOf(artist, at, 32), medium: portraitOf(artist, at, 64) },
      links: { html: `${at.artOrigin}/@${artist.slug}` },
    },
    metadata: {
      title,
      artist_name: artist.name,
      date_created: String(year),
      tags,
      ...(isMuseum(source) ? museumLabel(work) : { style: medium }),
    },
    links: { download_location: `${at.artOrigin}/photos/${id}/download` },
  }
}

/** A picture in the form that charts and artists' pages return, with the addresses in separate fields. */
export function toFlatItem(work: Work, at: Addresses): Fields {
  const { urls, id, ...item } = toItem(work, at)
  const { thumb, regular, full } = urls as PictureUrls
  return { ...item, image_id: id, thumb_url: thumb, regular_url: regular, full_url: full }
}

/** A picture as a row of a collection. */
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
      profile_image: portraitOf(work.artist, at, 64),
      quality: qualityOf(work),
      recipe: null,
    },
  }
}

/**
 * The portrait of an artist: a part of one of their works. Null for artists without works or without a known birth
 * year.
 */
export function portraitOf(artist: Artist, { artOrigin }: Addresses, size: number): string | null {
  const own = artist.birthYear && works.find((work) => work.artist === artist)
  return own ? `${artOrigin}/photo-${own.id}?w=${size}&h=${size}&fit=crop` : null
}

/** The most pictures that a source returns for one search. */
const MOST = 300

/**
 * Finds works of a source. A subject such as "sea" finds as many as possible, an artist or a title only a few. Any
 * other word finds a random selection, as real sources do, but "nothing" finds nothing. A number limits the result:
 * "sea 12".
 */
export function search(source: SourceName, query: string): Work[] {
  const terms: string[] = query.toLowerCase().match(/[\p{L}\d]+/gu) ?? []
  const most = Math.min(MOST, ...terms.map(Number).filter((number) => number > 0))
  const words = terms.filter((term) => !Number(term)).map((word) => word.replace(/s$/, ''))
  if (terms.length === 0 || terms.includes('nothing')) return []

  const random = new Random(`${source} ${words.join(' ')}`)
  const fits = (text: string) => words.some((word) => text.toLowerCase().includes(word))
  const subjects = variedWorks.filter(({ kind, medium, tags }) => fits([kind, medium, ...tags].join(' ')))
  const named = works.filter(({ title, artist }) => fits(`${title} ${artist.name}`))
  const found =
    subjects.length > 0
      ? variationsForSource(source, subjects, Math.ceil(MOST / subjects.length))
      : named.length > 0
        ? named.filter((work) => sourceOf(work) === source)
        : variationsForSource(source, random.shuffled(variedWorks).slice(0, random.integer(8, 40)), 2)
  return random.shuffled(found).slice(0, most)
}
