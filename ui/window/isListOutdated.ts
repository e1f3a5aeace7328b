/** A list from the account server is loaded again when it is opened, if it is older than this. */
const outdatedAfterMs = 3_600_000

/** Whether a list must be loaded before it is shown. `loadedAt` is null if it hasn't been loaded yet. */
export const isListOutdated = (loadedAt: number | null | undefined): boolean =>
  loadedAt == null || Date.now() - loadedAt > outdatedAfterMs
