import type { SavedTv } from '../../shared/bridge/settings'
import type { TvRecord } from '../../shared/bridge/tv'
import type { HostTvKey, PoolTvKey, TvDeviceKey } from '../../shared/tvKeys'

/** The fields of a TV's record that identify the TV. */
export type TvIdentity = Partial<Pick<TvRecord, 'ip' | 'id' | 'deviceKey' | 'deviceInfo'>>

export const getTvDisplayName = ({ customName, name, ip }: Partial<TvRecord>): string =>
  customName || name || ip || 'TV'

const deviceIdOf = (tv: TvIdentity): string | null => tv.deviceInfo?.id || tv.id || null

/**
 * The key under which the host stores data about a TV, such as its uploads and thumbnails. Null if the record has
 * neither a device id nor an address.
 */
export function getTvIdentityKey(tv: TvIdentity | null | undefined): HostTvKey | null {
  return (tv && (deviceIdOf(tv) || tv.ip)) || null
}

/** True if the TV gave no device id when it was saved, so that its key was made from its address. */
export const isAddedByAddress = ({ deviceKey }: TvIdentity): boolean =>
  Boolean(deviceKey?.startsWith('manual:'))

/** Compares the device ids if both records have one. Otherwise, it compares the addresses. */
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
 * Returns the host's saved record of a TV, or `tv` itself if it isn't saved. Always make host keys from this record.
 * The window's record may have a device id that the saved one lacks. Data under a key with that id wouldn't be found
 * after the next start.
 */
export function asSavedTv<T extends TvIdentity>(tv: T, savedTvs: readonly SavedTv[]): T | SavedTv {
  const deviceKey = buildTvDeviceKey(tv)
  return (
    savedTvs.find((saved) => saved.ip && saved.deviceKey === deviceKey) ??
    savedTvs.find((saved) => saved.ip && saved.ip === tv.ip) ??
    tv
  )
}

/** The key of a saved TV in the pool and on walls. It is the same as on the account server. */
export const poolKeyOf = ({ deviceKey }: SavedTv): PoolTvKey => deviceKey as string
