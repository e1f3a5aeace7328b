/** The popular, curated and community lists are loaded again after this time, as soon as the user opens them. */
const outdatedAfterMs = 3_600_000

/** Also true for a list that hasn't been loaded yet. */
export const isListOutdated = (loadedAt: number | null | undefined): boolean =>
  loadedAt == null || Date.now() - loadedAt > outdatedAfterMs
