export interface Artist {
  slug: string
  name: string
  image_url?: string | null
  metadata?: { birth_year?: number | string | null; death_year?: number | string | null } | null
}

/**
 * An artist's years of birth and death, such as "1846–1919", or "1950–Present" without a year of death. Empty if the
 * year of birth is unknown.
 */
export function artistLifespan(metadata: Artist['metadata']): string {
  return metadata?.birth_year ? `${metadata.birth_year}–${metadata.death_year || 'Present'}` : ''
}

export const artistRoute = (slug: string) => `/artists/${encodeURIComponent(slug)}`
