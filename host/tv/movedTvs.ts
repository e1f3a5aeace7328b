import type { AccountState } from '../account/accountState'
import type { Pushes } from '../bridge/pushes'
import type { AppSettingsService } from '../storage/appSettingsService'

interface Context {
  settings: AppSettingsService
  accountState: Pick<AccountState, 'tvPreferencesChanged'>
  pushes: Pick<Pushes, 'toActiveWindow'>
}

/** Corrects the saved addresses when a router has given TVs new ones, as after a power cut. */
export class MovedTvs {
  constructor(private readonly context: Context) {}

  /**
   * Call this when a TV answers at another address than its saved one. If another TV was saved there, the two exchange
   * their addresses. The other one may still be elsewhere, which its next attempt to connect finds out.
   */
  async answered(ip: string, deviceId: string): Promise<void> {
    const { settings, accountState, pushes } = this.context
    const before = settings.current().tv
    const answering = before.selectedTVs.find(({ deviceKey }) => deviceKey === deviceId)
    if (!answering || answering.ip === ip) return
    const selectedTVs = before.selectedTVs.map((tv) =>
      tv === answering ? { ...tv, ip } : tv.ip === ip ? { ...tv, ip: answering.ip } : tv,
    )
    await settings.rejecting().updateTvPreferences({ selectedTVs })
    pushes.toActiveWindow('settings.onTvsChanged')
    void accountState.tvPreferencesChanged(before)
  }
}
