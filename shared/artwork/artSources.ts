interface ArtSourceNames {
  name: string
  /** A short form of the name, for narrow places. */
  shortName: string
}

/**
 * All sources in which users and AI apps can search for art. The window and the tools of AI apps offer each museum that
 * has an entry here. Its key is also the name under which the account server searches it.
 */
export const artSources = {
  unsplash: { name: 'Unsplash', shortName: 'Unsplash' },
  wikimedia: { name: 'Wikimedia Commons', shortName: 'Wikimedia' },
  met: { name: 'The Met', shortName: 'The Met' },
  artic: { name: 'Art Institute of Chicago', shortName: 'Art Institute' },
  cleveland: { name: 'Cleveland Museum', shortName: 'Cleveland' },
  smithsonian: { name: 'Smithsonian', shortName: 'Smithsonian' },
} as const satisfies Record<string, ArtSourceNames>

export type ArtSource = keyof typeof artSources
export type Museum = Exclude<ArtSource, 'unsplash' | 'wikimedia'>

export const allArtSources = Object.keys(artSources) as ArtSource[]

/** The museums. The account server answers searches in the same way for each of them. */
export const museums = allArtSources.filter(
  (source): source is Museum => source !== 'unsplash' && source !== 'wikimedia',
)

export const isArtSource = (source: unknown): source is ArtSource =>
  typeof source === 'string' && Object.hasOwn(artSources, source)
