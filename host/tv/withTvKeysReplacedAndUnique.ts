import type { SavedTv } from '../../shared/bridge/settings'
import { isSameTv, type TvKey } from '../../shared/tvKeys'

/** Returns a TV's new key, or the same key if the TV keeps it. */
export type ReplaceTvKey = (tvKey: TvKey) => TvKey

/**
 * Returns a function that translates any key of a TV into the key under which this computer has saved that TV. For
 * example, other devices may still use the TV's first IP address as its key.
 */
export const createTvKeyTranslator =
  (saved: readonly SavedTv[]): ReplaceTvKey =>
  (tvKey) => {
    if (saved.some((tv) => tv.deviceKey === tvKey)) return tvKey
    const replaced = saved.find((tv) => isSameTv({ deviceKey: tvKey }, tv))
    return replaced ? replaced.deviceKey : tvKey
  }

/** Replaces the TV keys in a list. If two entries then have the same key, only the first one stays. */
export function withTvKeysReplacedAndUnique<T extends { tvKey: TvKey }>(
  entries: readonly T[],
  newKeyOf: ReplaceTvKey,
): T[] {
  const replaced = entries.map((entry) => ({ ...entry, tvKey: newKeyOf(entry.tvKey) }))
  return replaced.filter(({ tvKey }, index) => replaced.findIndex((one) => one.tvKey === tvKey) === index)
}
