export type JsonObject = Record<string, unknown>

export const isObject = (value: unknown): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Wherever a TV sends JSON, it means an object; anything else is as unreadable as broken text. */
export function parseObject(text: unknown): JsonObject {
  const value: unknown = JSON.parse(String(text))
  if (!isObject(value)) throw new SyntaxError('Not a JSON object')
  return value
}

export const textOf = (value: unknown): string | null => (typeof value === 'string' ? value : null)

/** The first value that is there, as a whole number in the way TVs write them: 5 or "5". */
export function wholeNumber(...values: unknown[]): number {
  return Number.parseInt(String(values.find((value) => value != null)), 10)
}
