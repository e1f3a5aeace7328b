import { withoutTokens } from '../storage/loggable'

/** An error's message for a log, without tokens. Includes the cause, because `fetch` itself only says "fetch failed". */
export function reasonOf(error: unknown): string {
  if (!(error instanceof Error)) return withoutTokens(String(error))
  const { message, cause } = error
  return withoutTokens(cause instanceof Error ? `${message} (${cause.message})` : message)
}
