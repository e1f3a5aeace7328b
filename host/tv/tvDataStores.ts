import type { SavedTv } from '../../shared/bridge/settings'
import { isSameTv, type TvKey } from '../../shared/tvKeys'
import type { AtomicStorageService } from '../storage/atomicStorageService'

/** A store that keeps data under the keys of TVs. */
interface TvStore {
  changeTvKey(from: TvKey, to: TvKey): Promise<unknown>
}

interface TvStores {
  /** The stores in which earlier versions of Orvella kept data under the TVs' addresses. */
  withOldAddressKeys(): TvStore[]
  others(): TvStore[]
}

const HAS_LEFT_ADDRESSES = 'tvRecordsHaveKeys'

/** All stores of the host that keep data under the keys of TVs. */
export class TvDataStores {
  constructor(
    private readonly stores: TvStores,
    private readonly storage: Pick<AtomicStorageService, 'view' | 'atomicWrite'>,
  ) {}

  /**
   * Moves all data of a TV to its new key. A TV that was added by its address gets a new key once its device id is
   * known. Never rejects: if a store fails, its data stays under the old key.
   */
  async changeTvKey(from: TvKey, to: TvKey): Promise<void> {
    await moveDataToNewKey([...this.stores.withOldAddressKeys(), ...this.stores.others()], from, to)
  }

  /** Moves the data of each saved TV that has another key in the new list. */
  async changeTvKeys(before: readonly SavedTv[], now: readonly SavedTv[]): Promise<void> {
    for (const tv of before) {
      if (now.some(({ deviceKey }) => deviceKey === tv.deviceKey)) continue
      const renamed = now.find((other) => isSameTv(other, tv))
      if (renamed) await this.changeTvKey(tv.deviceKey, renamed.deviceKey)
    }
  }

  /**
   * Copies the data that earlier versions stored under the addresses of the saved TVs to their keys. Does this only
   * once on each computer, because a new TV may get one of these addresses later.
   */
  async copyDataFromAddressesToKeysOnce(savedTvs: readonly SavedTv[]): Promise<void> {
    if (this.storage.view(HAS_LEFT_ADDRESSES)) return
    for (const { ip, deviceKey } of savedTvs) {
      if (ip) await moveDataToNewKey(this.stores.withOldAddressKeys(), ip, deviceKey)
    }
    await this.storage.atomicWrite(HAS_LEFT_ADDRESSES, true)
  }
}

const moveDataToNewKey = (stores: readonly TvStore[], from: TvKey, to: TvKey) =>
  Promise.allSettled(stores.map((store) => store.changeTvKey(from, to)))
