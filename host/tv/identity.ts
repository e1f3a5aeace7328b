import type { SavedTv } from '../../shared/bridge/settings'
import type { TvRecord } from '../../shared/bridge/tv'
import type { HostTvKey, PoolTvKey, TvDeviceKey } from '../../shared/tvKeys'

/** Any record of a TV, as far as it tells which TV it is. */
export type TvIdentity = Partial<Pick<TvRecord, 'ip' | 'id' | 'deviceKey' | 'deviceInfo'>>

export const getTvDisplayName = ({ customName, name, ip }: Partial<TvRecord>): string =>
  customName || name || ip || 'TV'

const deviceIdOf = (tv: TvIdentity): string | null => tv.deviceInfo?.id || tv.id || null

/** The key under which the host keeps what it knows about a TV: its uploads, its tracked art, its thumbnails. */
export function getTvIdentityKey(tv: TvIdentity | null | undefined): HostTvKey | null {
  return (tv && (deviceIdOf(tv) || tv.ip)) || null
}

/** The key of a TV that gave no device id when it was saved. */
export const isAddedByAddress = ({ deviceKey }: TvIdentity): boolean =>
  Boolean(deviceKey?.startsWith('manual:'))

/** Ids tell two TVs apart only when both records have one. */
export function isSameTv(left: TvIdentity | null | undefined, right: TvIdentity | null | undefined): boolean {
  if (!left || !right) return false
  const [leftId, rightId] = [left, right].map(
    (tv) => deviceIdOf(tv) ?? (isAddedByAddress(tv) ? null : tv.deviceKey),
  )
  if (leftId && rightId) return leftId === rightId
  return Boolean(left.ip) && left.ip === right.ip
}

export function buildTvDeviceKey(tv: TvIdentity | null | undefined): TvDeviceKey | null {
  return tv?.deviceKey || tv?.deviceInfo?.id || (tv?.ip ? `manual:${tv.ip}` : null)
}

/**
 * The host's own record of a TV that the window names, also when the TV has got another address since. The window may
 * know a device id that the saved record lacks; a host key made from it would be forgotten at the next start, and the
 * TV's records with it.
 */
export function asSavedTv<T extends TvIdentity>(tv: T, savedTvs: readonly SavedTv[]): T | SavedTv {
  const deviceKey = buildTvDeviceKey(tv)
  return (
    savedTvs.find((saved) => saved.ip && saved.deviceKey === deviceKey) ??
    savedTvs.find((saved) => saved.ip && saved.ip === tv.ip) ??
    tv
  )
}

/** The window names a saved TV in its pool, and on its walls, by the key that the account has for it. */
export const poolKeyOf = ({ deviceKey }: SavedTv): PoolTvKey => deviceKey as string
