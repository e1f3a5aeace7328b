import type { openOrvella } from '../script/openOrvella'
import type { SavedTv } from '../shared/bridge/settings'

/** Saves all TVs of the simulated home, as if the user had added them. The first one becomes the primary TV. */
export async function saveTvs({ home, host }: Awaited<ReturnType<typeof openOrvella>>) {
  const tvs = home.tvs.map(({ ip, name }) => ({ ip, name, deviceKey: ip })) as [SavedTv, ...SavedTv[]]
  await host.settings.updateTvPreferences({ selectedTVs: tvs, primaryTvIp: tvs[0].ip })
  return tvs
}
