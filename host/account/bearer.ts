/**
 * A token as the value of a header. One with characters that no header takes is refused here: `fetch` would
 * quote it in its own error.
 */
export function bearer(token: string): string {
  if (!/^[\x21-\x7e]+$/.test(token)) throw new Error('The access token cannot be sent')
  return `Bearer ${token}`
}

/** A text without blanks around it; null for anything else and for an empty one. */
export const trimmedOrNull = (value: unknown): string | null =>
  (typeof value === 'string' && value.trim()) || null
