import { artSources, isArtSource } from '../../shared/artwork/artSources'

/** The names of sources that aren't in `artSources`, or that have another name there. */
const otherNames: Record<string, string> = { artic: 'Artic', 'ai-art': 'AI Art' }

/** The text that users read for the source in a record. For example, it is "The Met" for "met". */
export function sourceName(source: string): string {
  const key = source.toLowerCase()
  if (otherNames[key]) return otherNames[key]
  return isArtSource(key) ? artSources[key].shortName : source.slice(0, 1).toUpperCase() + source.slice(1)
}
