import type { AtomicStorageService } from '../../storage/atomicStorageService'
import { tvAt, type SentPicture } from './sentDates'

interface UnconfirmedUpload extends Pick<SentPicture, 'date'> {
  /** Its own id: after a power cut, another TV may be at its address. */
  tv: string
  /** SHA-256 of the file. */
  hash: string
}

const STORE_KEY = 'unconfirmedUploads'
const MOST_KEPT = 50

/**
 * What is on its way to a TV, and what failed after it had left: the TV may have got it without a word to us. It
 * outlives the process, which may end in the middle of an upload.
 */
export class UnconfirmedUploads {
  private known: readonly UnconfirmedUpload[] | null = null

  constructor(private readonly store: Pick<AtomicStorageService, 'view' | 'atomicWrite'>) {}

  find(tvIp: string, hash: string): SentPicture[] {
    const ofTv = this.all.filter((upload) => upload.tv === tvAt(tvIp) && upload.hash === hash)
    return ofTv.map(({ date }) => ({ tvIp, date }))
  }

  async add({ tvIp, date }: SentPicture, hash: string): Promise<void> {
    this.known = [...this.all, { tv: tvAt(tvIp), date, hash }].slice(-MOST_KEPT)
    await this.store.atomicWrite(STORE_KEY, this.known)
  }

  /** Written down with the next upload: one that is remembered too long costs a look into the TV's list. */
  remove({ tvIp, date }: SentPicture): void {
    this.known = this.all.filter((upload) => upload.tv !== tvAt(tvIp) || upload.date !== date)
  }

  private get all(): readonly UnconfirmedUpload[] {
    return (this.known ??= this.store.view<UnconfirmedUpload[]>(STORE_KEY, Array.isArray) ?? [])
  }
}
