import type { SavedTv, TvPreferences } from '../../shared/bridge/settings'
import type { TvRecord } from '../../shared/bridge/tv'
import type { AccountState } from '../account/accountState'
import type { AppSettingsService } from '../storage/appSettingsService'
import type { AddressBooks } from './addressBooks'
import { asSavedTv, isAddedByAddress } from './identity'

interface Context {
  settings: AppSettingsService
  accountState: Pick<AccountState, 'tvPreferencesChanged'>
  addressBooks: AddressBooks
}

/**
 * After a power cut, a router may give two TVs each other's addresses. What is meant for one of them would then hang
 * on the other.
 */
export class ExchangedAddresses {
  constructor(private readonly context: Context) {}

  /**
   * For a TV at whose address another saved one answers, under `deviceId`: the TV's record with its address by now.
   * Null for every other TV. One that was added by its address is whatever TV answers there.
   */
  async whereIs(tv: TvRecord, deviceId: string | null): Promise<TvRecord | null> {
    const { settings } = this.context
    const before = settings.current().tv
    const meant = before.selectedTVs.find((saved) => saved === asSavedTv(tv, before.selectedTVs))
    const answering = before.selectedTVs.find(({ deviceKey }) => deviceKey === deviceId)
    if (!meant || !answering || meant === answering || isAddedByAddress(meant)) return null
    if (meant.ip === tv.ip && answering.ip !== tv.ip) await this.exchange(before, meant, answering)
    return { ...tv, ip: asSavedTv(meant, settings.current().tv.selectedTVs).ip }
  }

  private async exchange(before: TvPreferences, one: SavedTv, other: SavedTv): Promise<void> {
    const { settings, accountState, addressBooks } = this.context
    const newIp = (ip: string) => (ip === one.ip ? other.ip : ip === other.ip ? one.ip : ip)
    const { tv: now } = await settings.rejecting().updateTvPreferences({
      selectedTVs: before.selectedTVs.map((tv) => ({ ...tv, ip: newIp(tv.ip) })),
      primaryTvIp: before.primaryTvIp && newIp(before.primaryTvIp),
    })
    await addressBooks.follow(before.selectedTVs, now.selectedTVs)
    void accountState.tvPreferencesChanged(before)
  }
}
