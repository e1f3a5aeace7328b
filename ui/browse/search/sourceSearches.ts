import { allArtSources, museums, type ArtSource, type Museum } from '../../../shared/artwork/artSources'
import type { Artwork } from '../../../shared/artwork'
import { artworkFromRecord, type ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import { fieldOf, findListInAnswerOrEmpty } from '../../../shared/serverAnswers'
import { museumPageSize, searchMuseum } from '../../window/clients/museumSearchApi'
import { unsplashApi } from '../../window/clients/unsplashApi'
import { wikimediaApi } from '../../window/clients/wikimediaApi'

interface FoundPage {
  images: Artwork[]
  /** The position at which the next page starts. Null after the last page. */
  next: number | null
}

/** How one source is searched, page by page. */
interface SourceSearch {
  /** The position of the first page. Unsplash counts pages from 1, the others count results from 0. */
  first: number
  ask(query: string, from: number, signal: AbortSignal): Promise<unknown>
  read(answer: unknown, from: number): FoundPage
}

const museumSearch = (museum: Museum): SourceSearch => ({
  first: 0,
  ask: (query, from, signal) => searchMuseum(museum, query, from, signal),
  read(answer, from) {
    const items = itemsOf(answer, museum)
    const images = items.filter(({ urls }) => urls?.full)
    return { images, next: items.length < museumPageSize ? null : from + items.length }
  },
})

export const sourceSearches: Readonly<Record<ArtSource, SourceSearch>> = {
  ...(Object.fromEntries(museums.map((museum) => [museum, museumSearch(museum)])) as Record<
    Museum,
    SourceSearch
  >),
  wikimedia: {
    first: 0,
    ask: (query, from, signal) => wikimediaApi.search(query, from, signal),
    read: (answer, from) => ({
      images: itemsOf(answer, 'wikimedia', mayHaveFullSize),
      next: nextWikimediaRow(fieldOf(answer, 'continueWikimedia'), from),
    }),
  },
  unsplash: {
    first: 1,
    ask: (query, page, signal) => unsplashApi.search(query, page, null, signal),
    read(answer, page) {
      const images = itemsOf(answer, 'unsplash', mayHaveFullSize)
      return { images, next: images.length > 0 ? page + 1 : null }
    },
  },
}

/**
 * The sources of an ordinary search, in the order of their tabs. The Met is only searched if the caller names it.
 */
export const searchedTogether: readonly ArtSource[] = [
  'wikimedia',
  ...allArtSources.filter((source) => source !== 'wikimedia' && source !== 'met'),
]

/** Whether the picture may be available in full size. The source sends null as the address if it isn't. */
const mayHaveFullSize = ({ urls }: ArtworkRecord) => urls?.full !== null

const itemsOf = (
  answer: unknown,
  source: ArtSource,
  isWanted: (item: ArtworkRecord) => boolean = () => true,
): Artwork[] =>
  findListInAnswerOrEmpty<ArtworkRecord>(answer, ['images', 'results'])
    .filter(isWanted)
    .map((item) => artworkFromRecord({ ...item, source: item.source || source }))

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
