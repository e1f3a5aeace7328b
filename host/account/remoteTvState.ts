import { isDeepStrictEqual } from 'node:util'
import type { SavedTv, TvPreferences } from '../../shared/bridge/settings'
import { isSameTv, tvKeyOf, type TvKey } from '../../shared/tvKeys'

/** A TV as the account stores it. Fields that only this computer knows may be missing. */
export type RemoteTv = Partial<SavedTv> & { deviceInfo?: { id?: string } }

/** The user's TVs as the account keeps them for all their computers. */
export interface RemoteTvState {
  tvs: RemoteTv[]
  primaryDeviceKey: TvKey | null
  autoReconnectEnabled: boolean
}

/** TV preferences without `primaryTvIp`, whose TVs may lack fields. `normalizeSettings` adds what is missing. */
export type TvPreferencesDraft = Omit<TvPreferences, 'selectedTVs' | 'primaryTvIp'> & {
  selectedTVs: Partial<SavedTv>[]
}

/** Fields of a TV that this computer keeps if the account's list lacks them. */
const LOCAL_ONLY_TV_FIELDS = [
  'orientation',
  'reportedOrientation',
  'orientationOverride',
] as const satisfies (keyof SavedTv)[]

/** Leaves out TVs without a key: other devices couldn't tell them apart. */
function withDeviceKeys(tvs: readonly RemoteTv[]): (RemoteTv & { deviceKey: TvKey })[] {
  return tvs.flatMap((tv) => {
    const deviceKey = tvKeyOf(tv)
    return deviceKey ? [{ ...tv, deviceKey }] : []
  })
}

/** Converts this computer's TVs into the form in which they are sent to the account. Leaves out TVs without a key. */
export function buildRemoteTvStatePayload(tv: TvPreferencesDraft): RemoteTvState {
  return {
    tvs: withDeviceKeys(tv.selectedTVs),
    primaryDeviceKey: tv.primaryTvKey,
    autoReconnectEnabled: Boolean(tv.autoReconnectEnabled),
  }
}

/**
 * Converts the account's TVs into the form of this computer. If the primary TV isn't in the list, there is no primary
 * TV, and auto-reconnect is off.
 */
export function mapRemoteTvStateToLocalPreferences(remote: RemoteTvState): TvPreferencesDraft {
  const selectedTVs = remote.tvs.map((tv) => ({ ...tv, deviceKey: tvKeyOf(tv) ?? undefined }))
  const isListed = selectedTVs.some(({ deviceKey }) => deviceKey && deviceKey === remote.primaryDeviceKey)
  return {
    selectedTVs,
    primaryTvKey: isListed ? remote.primaryDeviceKey : null,
    autoReconnectEnabled: isListed && remote.autoReconnectEnabled,
  }
}

/**
 * Returns the account's list without duplicates, and with this computer's TVs that it lacks. If the account has no
 * primary TV, it gets this computer's primary TV, provided that this TV was added. `removed` is the number of
 * duplicates.
 */
export function mergeLocalTvsIntoRemote(
  remote: RemoteTvState,
  local: Partial<TvPreferences> | null,
): { state: RemoteTvState; added: number; removed: number } {
  const tvs: RemoteTv[] = []
  let { primaryDeviceKey = null } = remote
  let autoReconnectEnabled = Boolean(remote.autoReconnectEnabled)
  for (const tv of remote.tvs) {
    const kept = tvs.find((other) => isSameTv(other, tv))
    if (!kept) tvs.push(tv)
    else if (primaryDeviceKey && primaryDeviceKey === tvKeyOf(tv)) {
      primaryDeviceKey = tvKeyOf(kept)
    }
  }
  const removed = remote.tvs.length - tvs.length

  const added: RemoteTv[] = []
  for (const tv of withDeviceKeys(local?.selectedTVs ?? [])) {
    if (tvs.some((other) => isSameTv(other, tv))) continue
    tvs.push(tv)
    added.push(tv)
  }
  if (!primaryDeviceKey && added.some((tv) => tvKeyOf(tv) === local?.primaryTvKey)) {
    primaryDeviceKey = local!.primaryTvKey!
    autoReconnectEnabled = Boolean(local!.autoReconnectEnabled)
  }
  return { state: { tvs, primaryDeviceKey, autoReconnectEnabled }, added: added.length, removed }
}

/** Completes the account's TVs with what only this computer knows about them. */
export function withLocalOnlyFields(
  incoming: Partial<SavedTv>[],
  saved: readonly SavedTv[],
): Partial<SavedTv>[] {
  return incoming.map((tv) => {
    const known = saved.find(({ deviceKey }) => deviceKey && deviceKey === tvKeyOf(tv))
    const learned = LOCAL_ONLY_TV_FIELDS.filter((field) => tv[field] == null && known?.[field] != null)
    return { ...tv, ...Object.fromEntries(learned.map((field) => [field, known?.[field]])) }
  })
}

/** The saved TVs before and after a change by the user. */
export interface TvChanges {
  before: TvPreferences
  after: TvPreferences
}

type IsNewerInTarget = (tv: Partial<SavedTv>, field: keyof SavedTv) => boolean

/**
 * Returns `target` with the changes that the user made between `before` and `after`. If `isNewerInTarget` returns true
 * for a field of a TV, this field keeps the target's value.
 */
export function applyTvPreferenceChanges(
  before: TvPreferences,
  after: TvPreferences,
  target: TvPreferencesDraft,
  isNewerInTarget?: IsNewerInTarget,
): TvPreferencesDraft {
  const { primaryTvKey, autoReconnectEnabled } = after
  return {
    selectedTVs: applyTvListChanges(
      before.selectedTVs,
      after.selectedTVs,
      target.selectedTVs,
      isNewerInTarget,
    ),
    primaryTvKey: primaryTvKey === before.primaryTvKey ? target.primaryTvKey : primaryTvKey,
    autoReconnectEnabled:
      autoReconnectEnabled === before.autoReconnectEnabled
        ? target.autoReconnectEnabled
        : autoReconnectEnabled,
  }
}

/**
 * Returns `target` without those changes between `before` and `after` that other devices may still undo by accident.
 * `isPrimarySafe` is true if the choice of the primary TV and the auto-reconnect setting are no longer at risk.
 */
export function withoutChangesAtRisk(
  target: TvPreferences,
  { before, after }: TvChanges,
  isSafeFromAccidentalUndo: (tv: SavedTv) => boolean,
  isPrimarySafe: boolean,
): TvPreferencesDraft {
  const onlyAtRisk = (tv: TvPreferences): TvPreferences => ({
    ...(isPrimarySafe ? target : tv),
    selectedTVs: tv.selectedTVs.filter((one) => !isSafeFromAccidentalUndo(one)),
  })
  return applyTvPreferenceChanges(onlyAtRisk(after), onlyAtRisk(before), target)
}

/**
 * Returns the TVs in `target` with the changes that the user made to their TVs between `before` and `after`. If
 * `isNewerInTarget` returns true for a field of a TV, this field keeps the target's value.
 */
export function applyTvListChanges(
  before: readonly Partial<SavedTv>[],
  after: readonly Partial<SavedTv>[],
  target: readonly Partial<SavedTv>[],
  isNewerInTarget: IsNewerInTarget = () => false,
): Partial<SavedTv>[] {
  const find = (tvs: readonly Partial<SavedTv>[], tv: Partial<SavedTv>) =>
    tvs.find((other) => isSameTv(other, tv))
  const isGone = (tv: Partial<SavedTv>) => find(before, tv) && !find(after, tv)
  const isNew = (tv: Partial<SavedTv>) => !find(before, tv) && !find(target, tv)
  // Applies only the changed fields, because another computer may have changed the other fields.
  const changesOf = (tv: Partial<SavedTv>) => {
    const was = find(before, tv)
    const is = find(after, tv) ?? {}
    const fields = Object.keys(is) as (keyof SavedTv)[]
    const changed = fields.filter(
      (field) => !isDeepStrictEqual(is[field], was?.[field]) && !isNewerInTarget(tv, field),
    )
    return Object.fromEntries(changed.map((field) => [field, is[field]]))
  }
  const left = target.filter((tv) => !isGone(tv))
  return [...left.map((tv) => ({ ...tv, ...changesOf(tv) })), ...after.filter(isNew)]
}
