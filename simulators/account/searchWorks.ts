import { Random } from '../art/random'
import { sourceOf, variationsForSource, type SourceName } from '../art/sources'
import { worksWithVariations } from '../art/workVariations'
import { works, type Work } from '../art/works'

/** A source returns at most this many pictures for one search. */
const MAX_RESULTS = 300

/**
 * Finds works of a source. A subject such as "sea" finds as many works as possible, an artist or a title only a few.
 * Any other word finds a random selection, as in real sources, but "nothing" and an empty query find nothing. A number
 * limits the result: "sea 12" finds at most 12 works.
 */
export function searchWorks(source: SourceName, query: string): Work[] {
  const terms: string[] = query.toLowerCase().match(/[\p{L}\d]+/gu) ?? []
  const most = Math.min(MAX_RESULTS, ...terms.map(Number).filter((number) => number > 0))
  const words = terms.filter((term) => !Number(term)).map((word) => word.replace(/s$/, ''))
  if (terms.length === 0 || terms.includes('nothing')) return []

  const random = new Random(`${source} ${words.join(' ')}`)
  const fits = (text: string) => words.some((word) => text.toLowerCase().includes(word))
  const subjects = worksWithVariations.filter(({ kind, medium, tags }) =>
    fits([kind, medium, ...tags].join(' ')),
  )
  const named = works.filter(({ title, artist }) => fits(`${title} ${artist.name}`))
  const found =
    subjects.length > 0
      ? variationsForSource(source, subjects, Math.ceil(MAX_RESULTS / subjects.length))
      : named.length > 0
        ? named.filter((work) => sourceOf(work) === source)
        : variationsForSource(source, random.shuffled(worksWithVariations).slice(0, random.integer(8, 40)), 2)
  return random.shuffled(found).slice(0, most)
}
