/**
 * The Authorization header for a token. Throws for characters that a header can't contain, because the error of
 * `fetch` would quote the token.
 */
export function bearer(token: string): string {
  if (!/^[\x21-\x7e]+$/.test(token)) throw new Error('The access token cannot be sent')
  return `Bearer ${token}`
}

/** The trimmed string, or null when it is empty or not a string. */
export const trimmedOrNull = (value: unknown): string | null =>
  (typeof value === 'string' && value.trim()) || null
