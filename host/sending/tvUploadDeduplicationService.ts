import { SerialQueue } from '../../shared/serialQueue'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import { computeFileHash } from '../storage/fileHash'
import { isObject } from '../../shared/jsonObject'
import { withMoved } from '../storage/withMoved'
import { tvKeyOf, type TvKey, type TvIdentity } from '../../shared/tvKeys'

/** The piece that a file has become on a TV. */
export interface DedupEntry {
  contentId: string | null
  categoryId: string | null
  uploadedAt: string
  /** The piece's date in the TV's list, if the TV lists dates. A later piece with the same id has another date. */
  version?: string
}

/** The keys are the SHA-256 hashes of the files. */
export type TvUploads = Readonly<Record<string, DedupEntry>>

type Ledger = Readonly<Record<TvKey, TvUploads>>

const LEDGER_KEY = 'tvUploadDeduplication'

/** The upload ledger: stores for each TV which files were sent to it, so that no file is sent twice. */
export class TvUploadDeduplicationService {
  private readonly changes = new SerialQueue()

  constructor(
    private readonly storage: AtomicStorageService,
    private readonly now: () => number = Date.now,
  ) {}

  computeFileHash(filePath: string): Promise<string> {
    return computeFileHash(filePath)
  }

  async getEntry(tv: TvIdentity, hash: string): Promise<DedupEntry | null> {
    return (hash && this.uploadsTo(tvKeyOf(tv))[hash]) || null
  }

  async getEntries(tv: TvIdentity): Promise<Record<string, DedupEntry>> {
    return { ...this.uploadsTo(tvKeyOf(tv)) }
  }

  saveEntry(tv: TvIdentity, hash: string, entry: Partial<DedupEntry>): Promise<boolean> {
    const { contentId, categoryId, uploadedAt, version } = entry
    return this.change(tv, (uploads) =>
      hash
        ? {
            ...uploads,
            [hash]: {
              contentId: contentId || null,
              categoryId: categoryId || null,
              uploadedAt: uploadedAt || new Date(this.now()).toISOString(),
              ...(version && { version }),
            },
          }
        : null,
    )
  }

  removeHash(tv: TvIdentity, hash: string): Promise<boolean> {
    return this.removeWhere(tv, (entryHash) => entryHash === hash)
  }

  removeByContentId(tv: TvIdentity, contentId: string): Promise<boolean> {
    return this.removeByContentIds(tv, [contentId])
  }

  removeByContentIds(tv: TvIdentity, contentIds: readonly string[]): Promise<boolean> {
    const gone = new Set(contentIds)
    return this.removeWhere(tv, (_hash, { contentId }) => Boolean(contentId) && gone.has(contentId!))
  }

  /** Call this when a TV's key has changed. */
  followTv(from: TvKey, to: TvKey): Promise<boolean> {
    return this.changes.run(() =>
      this.storage.atomicWrite(LEDGER_KEY, withMoved(this.ledger(), from, to), isObject),
    )
  }

  private removeWhere(
    tv: TvIdentity,
    isGone: (hash: string, entry: DedupEntry) => boolean,
  ): Promise<boolean> {
    return this.change(tv, (uploads) => {
      const all = Object.entries(uploads)
      const left = all.filter(([hash, entry]) => !isGone(hash, entry))
      return left.length < all.length ? Object.fromEntries(left) : null
    })
  }

  /** Writes the edited entries of a TV. If `edit` returns null, nothing is written and the result is false. */
  private change(tv: TvIdentity, edit: (uploads: TvUploads) => TvUploads | null): Promise<boolean> {
    return this.changes.run(() => {
      const tvKey = tvKeyOf(tv)
      const edited = tvKey && edit(this.uploadsTo(tvKey))
      if (!edited) return false
      const { [tvKey]: _before, ...others } = this.ledger()
      const isEmpty = Object.keys(edited).length === 0
      return this.storage.atomicWrite(LEDGER_KEY, isEmpty ? others : { ...others, [tvKey]: edited }, isObject)
    })
  }

  private uploadsTo(tvKey: TvKey | null): TvUploads {
    const uploads = tvKey && this.ledger()[tvKey]
    return isObject(uploads) ? uploads : {}
  }

  private ledger(): Ledger {
    return this.storage.view<Ledger>(LEDGER_KEY, isObject) ?? {}
  }
}
