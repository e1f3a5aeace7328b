export type JsonObject = Record<string, unknown>

export const isObject = (value: unknown): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Parses JSON from a TV. Throws an error if the text isn't a JSON object, because TVs send nothing else. */
export function parseJsonObjectOrThrow(text: unknown): JsonObject {
  const value: unknown = JSON.parse(String(text))
  if (!isObject(value)) throw new SyntaxError('Not a JSON object')
  return value
}

export function parseJsonOrUndefined(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

export const stringOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null)

/**
 * Returns the record with a string, null or undefined in each of the named fields. Numbers are converted to strings,
 * and values of any other type are removed.
 */
export function withFieldsAsStrings<T extends object>(record: T, names: readonly (keyof T)[]): T {
  const odd = names.filter((name) => record[name] != null && typeof record[name] !== 'string')
  if (odd.length === 0) return record
  const copy = { ...record }
  for (const name of odd) {
    if (typeof record[name] === 'number') copy[name] = String(record[name]) as T[keyof T]
    else delete copy[name]
  }
  return copy
}

/**
 * Returns the first value that isn't null or undefined, as a whole number. TVs send the number 5 as 5 or "5". NaN if
 * this value isn't a number, even if a later one is.
 */
export function parseIntOfFirstPresent(...values: unknown[]): number {
  return Number.parseInt(String(values.find((value) => value != null)), 10)
}
