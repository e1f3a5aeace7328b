import { messageOf } from '../../shared/messageOf'

const HIDDEN = '[hidden]'

/** Hides access tokens in a text: in addresses, in JSON and in quoted request headers. */
export const withoutTokens = (text: string): string =>
  text.replace(/(token=|token"\s*:\s*"|bearer\s+)[^&\s"]+/gi, `$1${HIDDEN}`)

/**
 * Returns a copy of a value that is safe to log, because users send their logs to the developers. Tokens are hidden.
 * Errors keep only name, message, code and stack, and not the request that some of them contain.
 */
export function toLoggable(value: unknown, ancestors: readonly object[] = []): unknown {
  if (typeof value === 'string') return withoutTokens(value)
  if (typeof value === 'bigint') return String(value)
  if (typeof value !== 'object' || value === null) return value
  if (ancestors.includes(value)) return '[circular]'
  if (value instanceof Date) return value.toJSON()
  const inner = [...ancestors, value]
  if (Array.isArray(value)) return value.map((entry) => toLoggable(entry, inner))
  return Object.fromEntries(
    Object.entries(value instanceof Error ? loggableFieldsOf(value) : value).map(([name, member]) => [
      name,
      typeof member === 'string' && /token$/i.test(name) ? HIDDEN : toLoggable(member, inner),
    ]),
  )
}

function loggableFieldsOf({ name, message, code, stack }: Error & { code?: unknown }) {
  return { name, message, code, stack }
}

/** An error's message for a log, without tokens. Includes the cause, because `fetch` only says "fetch failed". */
export function loggableMessageOf(error: unknown): string {
  if (!(error instanceof Error)) return withoutTokens(String(error))
  const { message, cause } = error
  return withoutTokens(cause instanceof Error ? `${message} (${cause.message})` : message)
}

/** The message of a failed `JSON.parse`, without its quotation from the parsed text, which may contain a token. */
export function jsonErrorMessageWithoutContent(error: unknown): string {
  const message = messageOf(error)
  return message.replace(/[,\s]*(\.{3})?".*"(\.{3})?\s*/s, ' ').trim()
}
