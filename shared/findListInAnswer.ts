/**
 * Finds the list in a server's answer, or returns null. The list is the answer itself, or a field of the answer with
 * one of the names `keys`. Some servers wrap their answer in a field "data", so the list may also be in there.
 */
export function findListInAnswer<Item>(body: unknown, keys: readonly string[]): Item[] | null {
  const data = fieldOf(body, 'data')
  const places = [
    body,
    ...keys.map((key) => fieldOf(body, key)),
    data,
    ...keys.map((key) => fieldOf(data, key)),
  ]
  return (places.find(Array.isArray) as Item[] | undefined) ?? null
}

export const findListInAnswerOrEmpty = <Item>(body: unknown, keys: readonly string[]): Item[] =>
  findListInAnswer<Item>(body, keys) ?? []

export function fieldOf(record: unknown, key: string): unknown {
  return typeof record === 'object' && record !== null ? (record as Record<string, unknown>)[key] : undefined
}
