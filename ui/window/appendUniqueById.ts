type Id = string | number

/**
 * Adds new entries to a list. Leaves out those without an id, and those whose id is already in the list. With `reset`,
 * starts a new list.
 */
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
