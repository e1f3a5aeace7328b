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

/** TV preferences whose TVs may lack fields. The settings fill them in. */
export type TvPreferencesDraft = Omit<TvPreferences, 'selectedTVs'> & { selectedTVs: Partial<SavedTv>[] }

/** Fields of a TV that this computer finds out and the account doesn't store. */
const LOCAL_ONLY_TV_FIELDS = ['orientation'] as const satisfies (keyof SavedTv)[]

export const isRemoteTvStateEmpty = ({
  tvs,
  primaryDeviceKey,
  autoReconnectEnabled,
}: Partial<RemoteTvState>): boolean => !tvs?.length && !primaryDeviceKey && !autoReconnectEnabled

/** Leaves out TVs without a key: other devices couldn't tell them apart. */
function withDeviceKeys(tvs: readonly RemoteTv[]): (RemoteTv & { deviceKey: TvKey })[] {
  return tvs.flatMap((tv) => {
    const deviceKey = tvKeyOf(tv)
    return deviceKey ? [{ ...tv, deviceKey }] : []
  })
}

export function buildRemoteTvStatePayload(tv: TvPreferencesDraft): RemoteTvState {
  const primary = tv.selectedTVs.find(({ ip }) => ip === tv.primaryTvIp)
  return {
    tvs: withDeviceKeys(tv.selectedTVs),
    primaryDeviceKey: tvKeyOf(primary),
    autoReconnectEnabled: Boolean(tv.autoReconnectEnabled),
  }
}

export function mapRemoteTvStateToLocalPreferences(remote: RemoteTvState): TvPreferencesDraft {
  const selectedTVs = remote.tvs.map((tv) => ({ ...tv, deviceKey: tvKeyOf(tv) ?? undefined }))
  const primary = remote.primaryDeviceKey
    ? selectedTVs.find(({ deviceKey }) => deviceKey === remote.primaryDeviceKey)
    : undefined
  return {
    selectedTVs,
    primaryTvIp: primary?.ip ?? null,
    autoReconnectEnabled: Boolean(primary && remote.autoReconnectEnabled),
  }
}

/** Removes duplicates from the account's list and adds the TVs of this computer that it lacks. */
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
  if (!primaryDeviceKey && local?.primaryTvIp) {
    const primary = added.find(({ ip }) => ip === local.primaryTvIp)
    if (primary) {
      primaryDeviceKey = tvKeyOf(primary)
      autoReconnectEnabled = Boolean(local.autoReconnectEnabled)
    }
  }
  return { state: { tvs, primaryDeviceKey, autoReconnectEnabled }, added: added.length, removed }
}

/** Fills in the fields that only this computer knows, in TV records that come from the account. */
export function keepLocalOnlyFields(
  incoming: Partial<SavedTv>[],
  saved: readonly SavedTv[],
): Partial<SavedTv>[] {
  return incoming.map((tv) => {
    const known = saved.find(({ deviceKey }) => deviceKey && deviceKey === tvKeyOf(tv))
    const learned = LOCAL_ONLY_TV_FIELDS.filter((field) => tv[field] == null && known?.[field] != null)
    return { ...tv, ...Object.fromEntries(learned.map((field) => [field, known?.[field]])) }
  })
}

/** Applies the user's changes between `before` and `after` to the list `over`. */
export function applyTvChanges(
  before: TvPreferences,
  after: TvPreferences,
  over: TvPreferencesDraft,
): TvPreferencesDraft {
  const find = (tvs: readonly Partial<SavedTv>[], tv: Partial<SavedTv>) =>
    tvs.find((other) => isSameTv(other, tv))
  const gone = before.selectedTVs.filter((tv) => !find(after.selectedTVs, tv))
  const changed = after.selectedTVs.filter(
    (tv) => JSON.stringify(find(before.selectedTVs, tv)) !== JSON.stringify(tv),
  )
  const left = over.selectedTVs.filter((tv) => !find(gone, tv))
  // Takes over only changed fields and new TVs, because another computer may have changed or removed the others.
  const changesOf = (tv: Partial<SavedTv>) => {
    const [was, now] = [find(before.selectedTVs, tv), find(changed, tv) ?? {}]
    const isNew = ([field, value]: [string, unknown]) =>
      !isDeepStrictEqual(value, was?.[field as keyof SavedTv])
    return Object.fromEntries(Object.entries(now).filter(isNew))
  }
  const added = changed.filter((tv) => !find(before.selectedTVs, tv) && !find(left, tv))
  return {
    selectedTVs: [...left.map((tv) => ({ ...tv, ...changesOf(tv) })), ...added],
    primaryTvIp: after.primaryTvIp === before.primaryTvIp ? over.primaryTvIp : after.primaryTvIp,
    autoReconnectEnabled:
      after.autoReconnectEnabled === before.autoReconnectEnabled
        ? over.autoReconnectEnabled
        : after.autoReconnectEnabled,
  }
}
