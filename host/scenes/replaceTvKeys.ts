import type { SavedTv } from '../../shared/bridge/settings'
import { isSameTv, type TvKey } from '../../shared/tvKeys'

/** Returns the key that replaces a TV's key, or the same key if it stays. */
export type ReplaceTvKey = (tvKey: TvKey) => TvKey

/**
 * Returns a function that translates a TV's key into the one in this computer's settings. Other devices may still use
 * the IP address with which the TV was added.
 */
export const toSavedTvKeys =
  (saved: readonly SavedTv[]): ReplaceTvKey =>
  (tvKey) => {
    if (saved.some((tv) => tv.deviceKey === tvKey)) return tvKey
    const replaced = saved.find((tv) => isSameTv({ deviceKey: tvKey as string }, tv))
    return replaced ? replaced.deviceKey : tvKey
  }

/** Replaces the TV keys in a list. If two entries then have the same key, only the first one stays. */
export function replaceTvKeys<T extends { tvKey: TvKey }>(
  entries: readonly T[],
  newKeyOf: ReplaceTvKey,
): T[] {
  const replaced = entries.map((entry) => ({ ...entry, tvKey: newKeyOf(entry.tvKey) }))
  return replaced.filter(({ tvKey }, index) => replaced.findIndex((one) => one.tvKey === tvKey) === index)
}
