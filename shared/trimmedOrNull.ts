/** Returns null for blank strings and for values that aren't strings. */
export const trimmedOrNull = (value: unknown): string | null =>
  (typeof value === 'string' && value.trim()) || null
