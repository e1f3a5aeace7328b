import type { AtomicStorageService } from '../../storage/atomicStorageService'
import { tvIdAt, type SentPicture } from './sentDates'

interface UnconfirmedUpload extends Pick<SentPicture, 'date'> {
  /**
   * The TV's device id, because another TV may have its address after a power cut. If the id isn't known, this is the
   * address.
   */
  tv: string
  /** SHA-256 of the file. */
  hash: string
}

const STORE_KEY = 'unconfirmedUploads'
const MOST_KEPT = 50

/**
 * Remembers pictures that were sent to a TV, but not confirmed. The TV may have them, so they are looked for before
 * they are sent again. The list is saved, because Orvella may end in the middle of an upload.
 */
export class UnconfirmedUploads {
  private known: readonly UnconfirmedUpload[] | null = null

  constructor(private readonly store: Pick<AtomicStorageService, 'view' | 'atomicWrite'>) {}

  find(tvIp: string, hash: string): SentPicture[] {
    const ofTv = this.all.filter((upload) => upload.tv === tvIdAt(tvIp) && upload.hash === hash)
    return ofTv.map(({ date }) => ({ tvIp, date }))
  }

  async add({ tvIp, date }: SentPicture, hash: string): Promise<void> {
    this.known = [...this.all, { tv: tvIdAt(tvIp), date, hash }].slice(-MOST_KEPT)
    await this.store.atomicWrite(STORE_KEY, this.known)
  }

  /**
   * Removes a picture from the list. The change is only saved with the next upload. If Orvella ends before that, the
   * TV's list is later read once without need.
   */
  remove({ tvIp, date }: SentPicture): void {
    this.known = this.all.filter((upload) => upload.tv !== tvIdAt(tvIp) || upload.date !== date)
  }

  private get all(): readonly UnconfirmedUpload[] {
    return (this.known ??= this.store.view<UnconfirmedUpload[]>(STORE_KEY, Array.isArray) ?? [])
  }
}
