import type { SavedTv } from '../../shared/bridge/settings'
import type { Pushes } from '../bridge/pushes'

/** Keeps something of each TV under its address. */
interface AddressBook {
  exchangeAddresses(left: string, right: string): Promise<unknown>
}

/** All that host and window keep under the addresses of TVs. */
export class AddressBooks {
  constructor(
    private readonly books: () => (AddressBook | null)[],
    private readonly pushes: Pick<Pushes, 'toActiveWindow'>,
  ) {}

  /** Two saved TVs may have exchanged their addresses, which this computer has found out itself or the account tells. */
  async follow(before: readonly SavedTv[], now: readonly SavedTv[]): Promise<void> {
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
