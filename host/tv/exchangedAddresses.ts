import type { SavedTv, TvPreferences } from '../../shared/bridge/settings'
import type { TvRecord } from '../../shared/bridge/tv'
import type { AccountState } from '../account/accountState'
import type { Pushes } from '../bridge/pushes'
import type { AppSettingsService } from '../storage/appSettingsService'
import { asSavedTv } from './identity'

interface Context {
  settings: AppSettingsService
  accountState: Pick<AccountState, 'tvPreferencesChanged'>
  pushes: Pick<Pushes, 'toActiveWindow'>
}

/**
 * Corrects the saved TVs when a router has given two of them each other's addresses, as after a power cut. Otherwise, a
 * picture for one TV would be sent to the other.
 */
export class ExchangedAddresses {
  constructor(private readonly context: Context) {}

  /**
   * Returns `tv` with its new address if another saved TV now answers at the old one, and otherwise null. `deviceId` is
   * the id of the TV that answers. The result is also null if the user has added `tv` by its address, because that
   * record stands for any TV there.
   */
  async findMovedTv(tv: TvRecord, deviceId: string | null): Promise<TvRecord | null> {
    const { settings } = this.context
    const before = settings.current().tv
    const meant = before.selectedTVs.find((saved) => saved === asSavedTv(tv, before.selectedTVs))
    const answering = before.selectedTVs.find(({ deviceKey }) => deviceKey === deviceId)
    if (!meant || !answering || meant === answering || meant.deviceKey.startsWith('manual:')) return null
    if (meant.ip === tv.ip && answering.ip !== tv.ip) await this.exchange(before, meant, answering)
    return { ...tv, ip: asSavedTv(meant, settings.current().tv.selectedTVs).ip }
  }

  private async exchange(before: TvPreferences, one: SavedTv, other: SavedTv): Promise<void> {
    const { settings, accountState, pushes } = this.context
    const newIp = (ip: string) => (ip === one.ip ? other.ip : ip === other.ip ? one.ip : ip)
    await settings.rejecting().updateTvPreferences({
      selectedTVs: before.selectedTVs.map((tv) => ({ ...tv, ip: newIp(tv.ip) })),
      primaryTvIp: before.primaryTvIp && newIp(before.primaryTvIp),
    })
    pushes.toActiveWindow('settings.onTvsChanged')
    void accountState.tvPreferencesChanged(before)
  }
}
