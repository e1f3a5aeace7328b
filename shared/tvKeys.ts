declare const kind: unique symbol

/**
 * A TV's key: the device id that the TV gives, or `manual:<address>` if it gave none when it was added. All records of a
 * TV are stored under it, here and on the account. A TV's address only says where the TV is now.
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

/** True if the TV gave no device id when it was added, so that its key was made from its address. */
export const isManualKey = (tvKey: TvKey): boolean => tvKey.startsWith('manual:')

/**
 * Compares the keys. A record without a device id stands for any TV at its address. Two device ids at one address are
 * two TVs: one of the records has an outdated address.
 */
export function isSameTv(left: TvIdentity | null | undefined, right: TvIdentity | null | undefined): boolean {
  const [leftKey, rightKey] = [tvKeyOf(left), tvKeyOf(right)]
  if (!leftKey || !rightKey) return false
  return leftKey === rightKey || standsFor(leftKey, left!, right!) || standsFor(rightKey, right!, left!)
}

/** True if the key was made from the other TV's address, and the TV with this key hasn't got a new address since. */
const standsFor = (tvKey: TvKey, { ip }: TvIdentity, other: TvIdentity): boolean =>
  Boolean(other.ip) && tvKey === `manual:${other.ip}` && (!ip || ip === other.ip)
