/** Words of the TV link's messages that tell of a connection rather than of the picture. */
const RETRYABLE_UPLOAD_ERROR_PATTERNS = [
  'not connected to tv',
  'upload timeout',
  'connection timeout',
  'websocket',
  'socket',
  'econnreset',
  'epipe',
  'not reachable',
]

const RETRYABLE_CODES: unknown[] = ['ART_LIST_UNAVAILABLE', 'UPLOAD_REFUSED']

const membersOf = (error: unknown) => (error ?? {}) as { code?: unknown; message?: unknown }

const textOf = (error: unknown): string => String(membersOf(error).message || (error ?? ''))

export function isRetryableUploadError(error: unknown): boolean {
  if (RETRYABLE_CODES.includes(membersOf(error).code)) return true
  const text = textOf(error).toLowerCase()
  return RETRYABLE_UPLOAD_ERROR_PATTERNS.some((pattern) => text.includes(pattern))
}

/** The message without what the bridge puts before it. */
export function getSyncErrorMessage(error: unknown): string {
  return (textOf(error) || 'Something went wrong').replace(/^Error invoking remote method '.*?':\s*/is, '')
}
