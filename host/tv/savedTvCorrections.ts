import { isDeepStrictEqual } from 'node:util'
import type { Lan } from '../../platform/lan'
import type { SavedTv } from '../../shared/bridge/settings'
import type { Orientation } from '../../shared/bridge/pictures'
import type { TvRecord } from '../../shared/bridge/tv'
import { stringOrNull } from '../../shared/jsonObject'
import { isAddressBasedTvKey, isSameTv, tvKeyOf, type TvKey } from '../../shared/tvKeys'
import type { AccountDataSync } from '../account/accountDataSync'
import type { Pushes } from '../window/pushes'
import type { AppSettingsService } from '../storage/appSettingsService'
import { fetchDeviceAnswerOrThrow } from './deviceInformation'
import type { TvDataStores } from './tvDataStores'

interface Context {
  lan: Lan
  settings: AppSettingsService
  accountDataSync: Pick<AccountDataSync, 'syncChangedTvs'>
  records: Pick<TvDataStores, 'changeTvKey'>
  pushes: Pick<Pushes, 'toMainOrOnboardingWindow'>
}

const ANSWER_MS = 2000

/** Corrects the records of saved TVs when a TV answers at a new address, or sends its device id for the first time. */
export class SavedTvCorrections {
  constructor(private readonly context: Context) {}

  /**
   * Call this when the device at the address `ip` has sent this device id. If a saved TV with this id has another
   * address and no longer answers there, `ip` becomes its address.
   *
   * If another TV was saved with the address `ip`, that TV gets the first TV's old address, because routers often
   * exchange two addresses. If this guess is wrong, the next attempt to connect that TV fails, and Orvella searches for
   * it.
   */
  async correctAddressIfMoved(ip: string, deviceId: string): Promise<void> {
    const { settings } = this.context
    const movedTv = () =>
      settings.current().tv.selectedTVs.find((tv) => tv.deviceKey === deviceId && tv.ip !== ip)
    const oldIp = movedTv()?.ip
    if (oldIp === undefined) return
    // A device can send another device's id. So the address is changed only if the TV no longer answers at its saved
    // address.
    if (oldIp && (await this.deviceIdAt(oldIp)) === deviceId) return
    // Another TV's answer may have changed the saved addresses meanwhile. In that case, starts again.
    if (movedTv()?.ip !== oldIp) return this.correctAddressIfMoved(ip, deviceId)
    await this.updateSavedTvs((tv) => {
      if (tv.deviceKey === deviceId) return { ip }
      return tv.ip === ip && oldIp ? { ip: oldIp } : null
    })
  }

  /**
   * If a TV was saved by its address only, the device id that it has sent becomes its key. Returns the new key, or null
   * if the key stays the same.
   */
  async replaceAddressBasedKey(tv: TvRecord, deviceId: string): Promise<TvKey | null> {
    const { settings, records } = this.context
    const tvKey = tvKeyOf(tv)
    const isSaved = (key: TvKey) => settings.current().tv.selectedTVs.some((one) => one.deviceKey === key)
    if (!tvKey || !isAddressBasedTvKey(tvKey) || !isSaved(tvKey) || isSaved(deviceId)) return null
    await records.changeTvKey(tvKey, deviceId)
    await this.updateSavedTvs(({ deviceKey }) => (deviceKey === tvKey ? { deviceKey: deviceId } : null))
    return isSaved(deviceId) ? deviceId : null
  }

  /** Saves how the TV says it hangs. An orientation that the user has chosen still takes precedence. */
  async saveReportedOrientation(tv: TvRecord, reported: Orientation): Promise<void> {
    const { settings } = this.context
    const turned = (saved: SavedTv): SavedTv => {
      // After an update from an earlier version, the user's choice of an orientation may be stored only in the page.
      // Until the page has sent it (see `copyOldSettingsToHost`), the saved orientation counts as chosen.
      const mayBeChosen = settings.current().pictures === null
      const chosen = saved.orientationOverride ?? (mayBeChosen ? saved.orientation : null)
      return { ...saved, reportedOrientation: reported, orientation: chosen ?? reported }
    }
    const needsUpdate = (saved: SavedTv) => isSameTv(saved, tv) && !isDeepStrictEqual(saved, turned(saved))
    if (!settings.current().tv.selectedTVs.some(needsUpdate)) return
    await this.updateSavedTvs((saved) => (needsUpdate(saved) ? turned(saved) : null))
  }

  private async updateSavedTvs(edit: (tv: SavedTv) => Partial<SavedTv> | null): Promise<void> {
    const { settings, accountDataSync, pushes } = this.context
    const before = settings.current().tv
    const selectedTVs = before.selectedTVs.map((tv) => ({ ...tv, ...edit(tv) }))
    await settings.updateTvPreferences({ selectedTVs })
    pushes.toMainOrOnboardingWindow('settings.onTvsChanged')
    void accountDataSync.syncChangedTvs(before)
  }

  private async deviceIdAt(ip: string): Promise<string | null> {
    const answer = await fetchDeviceAnswerOrThrow(this.context.lan, ip, ANSWER_MS).catch(() => null)
    return stringOrNull(answer?.device?.id)
  }
}
