import type { SavedTv } from '../../shared/bridge/settings'
import type { Pushes } from '../bridge/pushes'

/** A store that keeps data about TVs under their addresses. */
interface AddressBook {
  exchangeAddresses(left: string, right: string): Promise<unknown>
}

/** All stores of the host and the window that keep data under the addresses of TVs. */
export class AddressBooks {
  constructor(
    private readonly books: () => (AddressBook | null)[],
    private readonly pushes: Pick<Pushes, 'toActiveWindow'>,
  ) {}

  /**
   * Call this with the old and the new list of saved TVs. If two TVs have exchanged their addresses, the stored data
   * moves with them.
   */
  async applyExchanges(before: readonly SavedTv[], now: readonly SavedTv[]): Promise<void> {
    const newIp = (tv: SavedTv) => now.find(({ deviceKey }) => deviceKey === tv.deviceKey)?.ip
    for (const [i, one] of before.entries()) {
      const other = before.slice(i + 1).find((tv) => newIp(one) === tv.ip && newIp(tv) === one.ip)
      if (!other || one.ip === other.ip) continue
      console.log(`[Simple] The TVs at ${one.ip} and ${other.ip} have exchanged their addresses`)
      await Promise.allSettled(this.books().map((book) => book?.exchangeAddresses(one.ip, other.ip)))
      this.pushes.toActiveWindow('settings.onAddressesExchanged', one.ip, other.ip)
    }
  }
}
