import type { Artwork } from '../../../shared/artwork'
import { readArtwork, type ArtworkRecord } from '../../../shared/artworkRecords'
import { fieldOf, findListOrEmpty } from '../../../shared/findList'
import {
  articSearchApi,
  clevelandSearchApi,
  metSearchApi,
  museumPageSize,
  smithsonianSearchApi,
  type MuseumSearchApi,
} from '../../window/clients/museumSearchApi'
import { unsplashApi } from '../../window/clients/unsplashApi'
import { wikimediaApi } from '../../window/clients/wikimediaApi'

export type ArtSource = 'wikimedia' | 'unsplash' | 'artic' | 'cleveland' | 'smithsonian' | 'met'

interface FoundPage {
  images: Artwork[]
  /** The position at which the next page starts. Null after the last page. */
  next: number | null
}

/** How one source is searched, page by page. */
interface SourceRules {
  name: string
  /** A short form of the source's name, for narrow places. */
  shortName: string
  /** The position of the first page. Unsplash counts pages from 1, the others count results from 0. */
  first: number
  ask(query: string, from: number, signal: AbortSignal): Promise<unknown>
  read(answer: unknown, from: number): FoundPage
}

const museum = (source: ArtSource, api: MuseumSearchApi, name: string, shortName = name): SourceRules => ({
  name,
  shortName,
  first: 0,
  ask: (query, from, signal) => api.search(query, from, signal),
  read(answer, from) {
    const items = itemsOf(answer, source)
    const images = items.filter(({ urls }) => urls?.full)
    return { images, next: items.length < museumPageSize ? null : from + items.length }
  },
})

/** All art sources, in the order of their tabs. */
export const artSources: Record<ArtSource, SourceRules> = {
  wikimedia: {
    name: 'Wikimedia Commons',
    shortName: 'Wikimedia',
    first: 0,
    ask: (query, from, signal) => wikimediaApi.search(query, from, signal),
    read: (answer, from) => ({
      images: itemsOf(answer, 'wikimedia', mayBeWhole),
      next: nextWikimediaRow(fieldOf(answer, 'continueWikimedia'), from),
    }),
  },
  unsplash: {
    name: 'Unsplash',
    shortName: 'Unsplash',
    first: 1,
    ask: (query, page, signal) => unsplashApi.search(query, page, null, signal),
    read(answer, page) {
      const images = itemsOf(answer, 'unsplash', mayBeWhole)
      return { images, next: images.length > 0 ? page + 1 : null }
    },
  },
  artic: museum('artic', articSearchApi, 'Art Institute of Chicago', 'Art Institute'),
  cleveland: museum('cleveland', clevelandSearchApi, 'Cleveland Museum', 'Cleveland'),
  smithsonian: museum('smithsonian', smithsonianSearchApi, 'Smithsonian'),
  met: museum('met', metSearchApi, 'The Met'),
}

/** The sources of an ordinary search. The Met is only searched if the caller names it. */
export const searchedTogether = Object.keys(artSources).filter((source) => source !== 'met') as ArtSource[]

/** Whether the picture may be available in full size. The source sends null as the address if it isn't. */
const mayBeWhole = ({ urls }: ArtworkRecord) => urls?.full !== null

const itemsOf = (
  answer: unknown,
  source: ArtSource,
  isWanted: (item: ArtworkRecord) => boolean = () => true,
): Artwork[] =>
  findListOrEmpty<ArtworkRecord>(answer, ['images', 'results'])
    .filter(isWanted)
    .map((item) => readArtwork({ ...item, source: item.source || source }))

/** The number of results in a page. It is only used if the server doesn't say where the next page starts. */
const wikimediaStep = 35

function nextWikimediaRow(more: unknown, from: number): number | null {
  if (more == null) return null
  const offset = fieldOf(more, 'gsroffset')
  const row = typeof offset === 'string' || typeof offset === 'number' ? parseFloat(String(offset)) : NaN
  if (!Number.isFinite(row)) return from + wikimediaStep
  // Ends the search if the next offset isn't larger than the last offset, because the same pages would be requested
  // endlessly.
  return row > from ? row : null
}
