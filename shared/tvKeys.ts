declare const kind: unique symbol

/**
 * A TV's key. It is the TV's device id, or `manual:<address>` if the TV reported no id when it was added. Orvella and
 * the account store a TV's data under this key, because the TV's address may change.
 */
export type TvKey = string & { readonly [kind]?: 'tv' }

/** The fields of a TV's record that identify the TV. */
export interface TvIdentity {
  ip?: string | null
  deviceKey?: TvKey | null
  deviceInfo?: { id?: string | null } | null
}

/** Returns the TV's key, or null if the record has neither a device id nor an address. */
export function tvKeyOf(tv: TvIdentity | null | undefined): TvKey | null {
  return tv?.deviceKey || tv?.deviceInfo?.id || (tv?.ip ? `manual:${tv.ip}` : null)
}

/** True if the key was made from the TV's address, because the TV reported no device id when it was added. */
export const isAddressBasedTvKey = (tvKey: TvKey): boolean => tvKey.startsWith('manual:')

/**
 * True if both records are of the same TV. A record without a device id has a key that contains an address. It matches
 * any TV that has this address now, unless the record's own `ip` is already a different one. Two different device ids
 * are always two TVs, even at the same address, because one of the addresses is outdated.
 */
export function isSameTv(left: TvIdentity | null | undefined, right: TvIdentity | null | undefined): boolean {
  const [leftKey, rightKey] = [tvKeyOf(left), tvKeyOf(right)]
  if (!leftKey || !rightKey) return false
  return (
    leftKey === rightKey ||
    isMadeFromAddressOf(leftKey, left!, right!) ||
    isMadeFromAddressOf(rightKey, right!, left!)
  )
}

/**
 * True if `tvKey` was made from the current address of `other`. False if the TV with this key has another address
 * (`ip`) now.
 */
const isMadeFromAddressOf = (tvKey: TvKey, { ip }: TvIdentity, other: TvIdentity): boolean =>
  Boolean(other.ip) && tvKey === `manual:${other.ip}` && (!ip || ip === other.ip)
