/** Finds the list in a server's answer. It is the answer itself, or the value of one of `keys`. */
export function findList<Item>(body: unknown, keys: readonly string[]): Item[] | null {
  const data = fieldOf(body, 'data')
  const places = [
    body,
    ...keys.map((key) => fieldOf(body, key)),
    data,
    ...keys.map((key) => fieldOf(data, key)),
  ]
  return (places.find(Array.isArray) as Item[] | undefined) ?? null
}

export const findListOrEmpty = <Item>(body: unknown, keys: readonly string[]): Item[] =>
  findList<Item>(body, keys) ?? []

export function fieldOf(record: unknown, key: string): unknown {
  return typeof record === 'object' && record !== null ? (record as Record<string, unknown>)[key] : undefined
}
