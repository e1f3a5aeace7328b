import { withoutTokens } from '../storage/loggable'

/** An error's message for a log, with what lies behind the HTTP client's bare "fetch failed". */
export function reasonOf(error: unknown): string {
  if (!(error instanceof Error)) return withoutTokens(String(error))
  const { message, cause } = error
  return withoutTokens(cause instanceof Error ? `${message} (${cause.message})` : message)
}
