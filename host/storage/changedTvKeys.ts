import { isIP } from 'node:net'

/** Earlier versions of Orvella look for a TV's data under its IP address. So what is stored there isn't deleted. */
export const isReadByEarlierVersions = (tvKey: string): boolean => isIP(tvKey) > 0

/** Returns a copy of the record in which the value of `from` belongs to `to`, unless `to` has a value already. */
export function withKeyRenamed<T>(
  record: Readonly<Record<string, T>>,
  from: string,
  to: string,
): Record<string, T> {
  const { [from]: moved, ...others } = record
  if (moved === undefined) return others
  const left = isReadByEarlierVersions(from) ? record : others
  return { ...left, [to]: Object.hasOwn(others, to) ? others[to]! : moved }
}
