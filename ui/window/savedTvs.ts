import type { SavedTv } from '../../shared/bridge/settings'
import type { TvDeviceInfo } from '../../shared/bridge/tv'
import { decodeHtmlEntities } from '../../shared/htmlEntities'
import { isSameTv, tvKeyOf, type TvKey } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'

/** A saved TV in the window: the host's record, and fields that only the window stores. */
export interface WindowTv extends Partial<SavedTv> {
  ip: string
  deviceInfo?: Partial<TvDeviceInfo> | null
  apiVersion?: string | null
}

/** The path of a TV's screen. */
export const tvScreenPath = (tv: WindowTv): string => `/tv/${encodeURIComponent(tvKeyOf(tv) ?? '')}`

/**
 * Finds a TV by the key in a path. Also finds a TV that has got another key since the path was opened, because its
 * device id became known.
 */
export const findTvByKey = (tvs: readonly WindowTv[], tvKey: TvKey | undefined): WindowTv | undefined =>
  tvs.find((tv) => isSameTv(tv, { deviceKey: tvKey }))

/** The name of a TV on a wall, or "Missing TV" if the user has removed the TV from the saved ones. */
export const wallTvLabel = (tv: WindowTv | null | undefined): string => (tv ? tvNameOf(tv) : 'Missing TV')

export const tvsByKey = (tvs: readonly WindowTv[]): ReadonlyMap<TvKey, WindowTv> =>
  new Map(tvs.map((tv) => [tvKeyOf(tv) ?? '', tv]))

/** Adds the key to a record of a saved TV, and decodes HTML entities in its names. */
export function normalizeSavedTv<T>(tv: T): T
export function normalizeSavedTv(tv: WindowTv): unknown {
  if (typeof tv !== 'object' || tv === null) return tv
  return {
    ...tv,
    deviceKey: tvKeyOf(tv),
    name: withDecodedEntities(tv.name),
    customName: withDecodedEntities(tv.customName),
    deviceName: withDecodedEntities(tv.deviceName),
    modelName: withDecodedEntities(tv.modelName),
  }
}

/** Adds the keys to records of saved TVs, and decodes their names. Returns an empty list if there is no list. */
export function normalizeSavedTvList<T>(list: readonly T[] | null | undefined): T[] {
  return Array.isArray(list) ? list.map((tv: T) => normalizeSavedTv(tv)) : []
}

const withDecodedEntities = <T>(text: T) => (typeof text === 'string' ? decodeHtmlEntities(text) : text)
