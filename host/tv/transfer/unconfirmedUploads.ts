import type { AtomicStorageService } from '../../storage/atomicStorageService'
import type { TvKey } from '../../../shared/tvKeys'
import type { SentPicture } from './sentDates'

/** A picture that was sent to a TV, but not confirmed. */
export interface UnconfirmedUpload extends SentPicture {
  /** The SHA-256 of the picture's file. */
  hash: string
  /**
   * The ids of pieces on the TV that are certainly other pictures. Undefined if they weren't known, or if the TV lists
   * the picture's date, which is enough to find it.
   */
  others?: readonly string[]
  /** True if the TV lists pictures under the dates that Orvella sends along. */
  isDateListed?: boolean
}

interface StoredUpload extends Omit<UnconfirmedUpload, 'tvKey'> {
  /** The TV's device id, or its address if the TV has reported no id. */
  tv: string
}

const STORE_KEY = 'unconfirmedUploads'
const MOST_KEPT = 50

const storedTv = (tvKey: TvKey): string => tvKey.replace(/^manual:/, '')

/**
 * Remembers pictures that were sent to a TV, but not confirmed. The TV may have them, so they are looked for before
 * they are sent again. The list is saved, because Orvella may end in the middle of an upload.
 */
export class UnconfirmedUploads {
  private known: readonly StoredUpload[] | null = null
  /**
   * Confirmed uploads that the upload ledger may not have yet. If Orvella ends before the ledger has them, they count
   * as unconfirmed after the next start.
   */
  private unrecorded: readonly StoredUpload[] = []

  constructor(private readonly store: Pick<AtomicStorageService, 'view' | 'atomicWrite'>) {}

  find(tvKey: TvKey, hash: string): UnconfirmedUpload[] {
    const ofTv = this.all.filter((upload) => upload.tv === storedTv(tvKey) && upload.hash === hash)
    return ofTv.map(({ tv: _tv, ...upload }) => ({ ...upload, tvKey }))
  }

  async add({ tvKey, ...upload }: UnconfirmedUpload): Promise<void> {
    await this.save([...this.all, { tv: storedTv(tvKey), ...upload }].slice(-MOST_KEPT))
  }

  /** The latest date that was sent to the TV along with an unconfirmed picture. Null if there is none. */
  latestDate(tvKey: TvKey): string | null {
    const dates = this.all.flatMap((upload) => (upload.tv === storedTv(tvKey) && upload.date) || [])
    return dates.sort().at(-1) ?? null
  }

  /**
   * Removes a picture from the list in memory. The stored list is updated later, for example by the next upload. If
   * Orvella ends before that and the picture is sent again, Orvella first looks for it on the TV, which does no harm.
   */
  removeInMemory(removed: UnconfirmedUpload): void {
    this.known = this.all.filter((upload) => !isStoredFor(removed, upload))
  }

  /** Like `removeInMemory`, but the picture stays in the stored list until `forgetRecordedUpload` is called. */
  setAsideUntilRecorded(confirmed: UnconfirmedUpload): void {
    const meant = this.all.filter((upload) => isStoredFor(confirmed, upload))
    this.unrecorded = [...this.unrecorded, ...meant]
    this.removeInMemory(confirmed)
  }

  /**
   * Call this when the upload ledger has the picture. Removes it from the stored list at once. If it stayed there,
   * "Send again" would send no second copy after a restart, because Orvella would mistake the first one for an
   * unconfirmed upload.
   */
  async forgetRecordedUpload(tvKey: TvKey, hash: string): Promise<void> {
    this.unrecorded = this.unrecorded.filter(
      (upload) => upload.tv !== storedTv(tvKey) || upload.hash !== hash,
    )
    await this.save(this.all)
  }

  /** Records that a piece on the TV is none of the unconfirmed pictures. */
  async markAsOtherPicture(tvKey: TvKey, contentId: string): Promise<void> {
    const mayBeMeant = ({ tv, others }: StoredUpload) => tv === storedTv(tvKey) && others !== undefined
    if (!this.all.some(mayBeMeant)) return
    const all = this.all.map((upload) =>
      mayBeMeant(upload) ? { ...upload, others: [...upload.others!, contentId] } : upload,
    )
    await this.save(all)
  }

  private async save(uploads: readonly StoredUpload[]): Promise<void> {
    this.known = uploads
    await this.store.atomicWrite(STORE_KEY, [...this.unrecorded, ...uploads])
  }

  private get all(): readonly StoredUpload[] {
    return (this.known ??= this.store.view<StoredUpload[]>(STORE_KEY, Array.isArray) ?? [])
  }
}

const isStoredFor = ({ tvKey, date, hash }: UnconfirmedUpload, upload: StoredUpload): boolean =>
  upload.tv === storedTv(tvKey) && upload.hash === hash && (upload.date === date || upload.date === null)
