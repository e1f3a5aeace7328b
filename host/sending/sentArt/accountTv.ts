import type { TvKey } from '../../../shared/tvKeys'
import type { TrackedTv } from './sentArtRecord'

/**
 * A TV, and the user in whose account its art is recorded. Requests are dropped if this user is no longer signed in.
 */
export interface AccountTv {
  userId: string
  deviceKey: TvKey
}

export const mapKeyOfAccountTv = ({ userId, deviceKey }: AccountTv): string => `${userId}\0${deviceKey}`

/** The device id that the TV itself has reported. Null if the record only has keys that Orvella has generated. */
export function deviceKeyFor({ deviceKey, deviceInfo }: TrackedTv): TvKey | null {
  const isOfTheTv = (key: unknown) =>
    typeof key === 'string' && key.trim() !== '' && !/^\s*(manual:|samsung-)/i.test(key)
  return [deviceKey, deviceInfo?.id].find(isOfTheTv) ?? null
}
