import type { SavedTv } from '../../shared/bridge/settings'
import type { TvKey } from '../../shared/tvKeys'
import type { AtomicStorageService } from '../storage/atomicStorageService'

/** A store that keeps data under the keys of TVs. */
interface TvStore {
  followTv(from: TvKey, to: TvKey): Promise<unknown>
}

const HAS_LEFT_ADDRESSES = 'tvRecordsHaveKeys'

/** All stores of the host that keep data under the keys of TVs. */
export class TvRecords {
  constructor(
    private readonly stores: () => TvStore[],
    private readonly storage: Pick<AtomicStorageService, 'view' | 'atomicWrite'>,
  ) {}

  /** Call this when a TV's key has changed. */
  async followTv(from: TvKey, to: TvKey): Promise<void> {
    await Promise.allSettled(this.stores().map((store) => store.followTv(from, to)))
  }

  /** Earlier versions stored this data under the addresses of TVs. This moves it to the keys of the saved TVs, once. */
  async leaveAddresses(savedTvs: readonly SavedTv[]): Promise<void> {
    if (this.storage.view(HAS_LEFT_ADDRESSES)) return
    for (const { ip, deviceKey } of savedTvs) if (ip) await this.followTv(ip, deviceKey)
    await this.storage.atomicWrite(HAS_LEFT_ADDRESSES, true)
  }
}
