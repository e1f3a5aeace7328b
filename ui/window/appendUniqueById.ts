type Id = string | number

/** Lists grow page by page; what a later page repeats is left out. */
export function appendUniqueById<T extends { id?: Id | null }>(
  existing: readonly T[] | null | undefined,
  incoming: readonly T[],
  { reset = false } = {},
): T[] {
  const list = reset || !Array.isArray(existing) ? [] : [...(existing as T[])]
  const known = new Set(list.map(({ id }) => id))
  for (const entry of incoming) {
    if (entry.id == null || known.has(entry.id)) continue
    known.add(entry.id)
    list.push(entry)
  }
  return list
}
