import { isIP } from 'node:net'

/**
 * True if the key is only an IP address. Data under such a key is copied to a TV's new key and not moved, because earlier
 * versions of Orvella still read it there.
 */
export const isBareIpAddress = (tvKey: string): boolean => isIP(tvKey) > 0

/**
 * Returns a copy of the record with the value of `from` under the key `to`, unless `to` has a value already. Removes
 * the key `from`, unless it is an IP address: earlier versions of Orvella read it there.
 */
export function withTvKeyRenamed<T>(
  record: Readonly<Record<string, T>>,
  from: string,
  to: string,
): Record<string, T> {
  const { [from]: moved, ...others } = record
  if (moved === undefined) return others
  const left = isBareIpAddress(from) ? record : others
  return { ...left, [to]: Object.hasOwn(others, to) ? others[to]! : moved }
}
