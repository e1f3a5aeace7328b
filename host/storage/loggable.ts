const HIDDEN = '[hidden]'

/** Tokens stand in addresses, in JSON texts and in the header of a request that a server quotes. */
export const withoutTokens = (text: string): string =>
  text.replace(/(token=|token"\s*:\s*"|bearer\s+)[^&\s"]+/gi, `$1${HIDDEN}`)

/**
 * What may be kept of a value in a log that people send us: texts and members lose their tokens, and of an
 * error stay its name, message, code and stack, never the request that it carries.
 */
export function loggable(value: unknown, around: readonly object[] = []): unknown {
  if (typeof value === 'string') return withoutTokens(value)
  if (typeof value === 'bigint') return String(value)
  if (typeof value !== 'object' || value === null) return value
  if (around.includes(value)) return '[circular]'
  if (value instanceof Date) return value.toJSON()
  const inner = [...around, value]
  if (Array.isArray(value)) return value.map((entry) => loggable(entry, inner))
  return Object.fromEntries(
    Object.entries(value instanceof Error ? essenceOf(value) : value).map(([name, member]) => [
      name,
      typeof member === 'string' && /token$/i.test(name) ? HIDDEN : loggable(member, inner),
    ]),
  )
}

function essenceOf({ name, message, code, stack }: Error & { code?: unknown }) {
  return { name, message, code, stack }
}
