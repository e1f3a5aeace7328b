import type { SceneItemSource } from '../../shared/bridge/scenesAndWalls'
import type { TvArtItem } from '../../shared/bridge/tv'
import { isSamePiece, type Piece } from '../../shared/samePiece'
import { SerialQueue } from '../../shared/serialQueue'
import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'
import { isObject } from '../../shared/jsonObject'
import { withTvKeyRenamed } from '../tv/withTvKeyRenamed'
import { tvKeyOf, type TvKey, type TvIdentity } from '../../shared/tvKeys'
import { isStillListed } from './isStillListed'
import {
  addPurpose,
  withCollectionIdChanged,
  withoutCollection,
  type Purpose,
  type Purposes,
} from './purposes'

/** What is stored about a sent file: the piece that it became on the TV, and for which collections it was sent. */
export interface LedgerEntry extends Purposes {
  contentId: string | null
  categoryId: string | null
  uploadedAt: string
  /** The piece's date in the TV's list, if the TV lists dates. A later piece with the same id has another date. */
  version?: string
  /**
   * Where the picture came from. Only for pictures that `SentArtRecord` doesn't contain, such as one TV's part of a
   * picture that spans a wall.
   */
  source?: DeepReadonly<SceneItemSource>
}

/**
 * A synced piece that isn't in the upload ledger yet. An earlier version of Orvella has stored it in the status of a
 * sync, or another computer has sent it.
 */
export interface SyncedPiece {
  /** The SHA-256 hash of the piece's file. */
  hash: string
  entry: LedgerEntry
  purpose: Purpose
  /**
   * True if a sync of the collection has sent the picture. False if the TV already had the picture before that sync.
   */
  wasSentBySync: boolean
}

/** The entries of one TV. Their keys are the SHA-256 hashes of the files. */
export type TvUploads = Readonly<Record<string, LedgerEntry>>

type Ledger = Readonly<Record<TvKey, TvUploads>>

const LEDGER_KEY = 'tvUploadDeduplication'

/**
 * Stores for each TV which files were sent to it and for which collections. So no file is sent twice, and a sync knows
 * which pieces belong to its collection. Files are identified by their hash. `SentArtRecord` stores which artworks are
 * on a TV. Methods that change entries return false if there was nothing to change, or if the change can't be saved.
 */
export class UploadLedger {
  onChanged: (() => void) | null = null

  private readonly changes = new SerialQueue()

  constructor(
    private readonly storage: AtomicStorageService,
    private readonly now: () => number = Date.now,
  ) {}

  async getEntry(tv: TvIdentity, hash: string): Promise<LedgerEntry | null> {
    return (hash && this.uploadsTo(tvKeyOf(tv))[hash]) || null
  }

  async getEntries(tv: TvIdentity): Promise<Record<string, LedgerEntry>> {
    return { ...this.uploadsTo(tvKeyOf(tv)) }
  }

  /** Replaces the whole entry of a file. Fields that `replacement` lacks aren't kept. */
  saveEntry(tv: TvIdentity, hash: string, replacement: Partial<LedgerEntry>): Promise<boolean> {
    const { contentId, categoryId, uploadedAt, version, ...purposes } = replacement
    return this.change(tv, (uploads) =>
      hash
        ? {
            ...uploads,
            [hash]: {
              contentId: contentId || null,
              categoryId: categoryId || null,
              uploadedAt: uploadedAt || new Date(this.now()).toISOString(),
              ...(version && { version }),
              ...purposes,
            },
          }
        : null,
    )
  }

  /**
   * Adds a new purpose to the entry of each picture that wasn't sent, because the TV already has it. `purpose` is null
   * if the picture was to be sent on its own.
   */
  addPurposesOfSkippedPictures(
    tv: TvIdentity,
    pieces: readonly { hash: string; purpose: Purpose | null }[],
  ): Promise<boolean> {
    const wantedAt = new Date(this.now()).toISOString()
    return this.change(tv, (uploads) => {
      const changed: Record<string, LedgerEntry> = {}
      for (const { hash, purpose } of pieces) {
        const entry = changed[hash] ?? uploads[hash]
        if (entry) changed[hash] = { ...entry, ...addPurpose(purpose, entry), wantedAt }
      }
      return Object.keys(changed).length > 0 ? { ...uploads, ...changed } : null
    })
  }

  /** Stores where the picture came from. Does nothing if the file has no entry. */
  addSourceToEntry(tv: TvIdentity, hash: string, source: SceneItemSource): Promise<boolean> {
    return this.change(tv, ({ [hash]: entry, ...others }) =>
      entry ? { ...others, [hash]: { ...entry, source } } : null,
    )
  }

  findSource(tvKey: TvKey, piece: Piece): SceneItemSource | null {
    const entries = Object.values(this.uploadsTo(tvKey))
    const found = entries.find((entry) => entry.source && isSamePiece(entry, piece))
    return found ? (structuredClone(found.source) as SceneItemSource) : null
  }

  /**
   * Adds pieces that earlier versions of Orvella have stored in the statuses of syncs, or that other computers have
   * sent. An existing entry for the same file or content id isn't replaced.
   */
  addMissingPieces(tv: TvIdentity, pieces: readonly SyncedPiece[]): Promise<boolean> {
    return this.change(tv, (uploads) => {
      const all: Record<string, LedgerEntry> = { ...uploads }
      const taken = new Set(Object.values(uploads).map(({ contentId }) => contentId))
      const sentFirst = [...pieces].sort(
        (one, other) => Number(other.wasSentBySync) - Number(one.wasSentBySync),
      )
      for (const { hash, entry, purpose, wasSentBySync } of sentFirst) {
        const known = all[hash] ?? (taken.has(entry.contentId) ? null : entry)
        if (known?.contentId !== entry.contentId) continue
        const earlier = wasSentBySync && !known.collections ? { collections: {} } : known
        all[hash] = { ...known, ...addPurpose(purpose, earlier) }
      }
      return all
    })
  }

  removeEntry(tv: TvIdentity, hash: string): Promise<boolean> {
    return this.removeWhere(tv, (entryHash) => entryHash === hash)
  }

  removeByContentId(tv: TvIdentity, contentId: string): Promise<boolean> {
    return this.removeByContentIds(tv, [contentId])
  }

  removeByContentIds(tv: TvIdentity, contentIds: readonly string[]): Promise<boolean> {
    const gone = new Set(contentIds)
    return this.removeWhere(tv, (_hash, { contentId }) => Boolean(contentId) && gone.has(contentId!))
  }

  /** Records that pictures no longer belong to a collection, although they stay on the TV. */
  removeCollectionFromEntries(
    tv: TvIdentity,
    collectionId: string,
    hashes: readonly string[],
  ): Promise<boolean> {
    return this.change(tv, (uploads) => {
      const left = hashes.filter((hash) => uploads[hash])
      const changed = left.map((hash) => [hash, withoutCollection(uploads[hash]!, collectionId)])
      return left.length > 0 ? { ...uploads, ...Object.fromEntries(changed) } : null
    })
  }

  /**
   * Removes the entries of pieces that the TV no longer has, unless they were sent after `sentBefore`. Some TVs briefly
   * list only a part of their pieces. So if a piece with a known date isn't listed, its entry stays until the TV lists
   * another piece with the same id. The entry of a piece without a date is removed at once, because Orvella couldn't
   * tell this piece apart from a later one with the same id.
   */
  removeSurelyGone(tv: TvIdentity, artList: readonly TvArtItem[], sentBefore: number): Promise<boolean> {
    const listed = new Map(artList.map((item) => [item.content_id, item]))
    return this.removeWhere(tv, (_hash, entry) => {
      const { contentId, version, uploadedAt } = entry
      const hasLeft = contentId && !isStillListed(listed, entry) && (!version || listed.has(contentId))
      return Boolean(hasLeft) && Date.parse(uploadedAt) < sentBefore
    })
  }

  /** Replaces the collection's id in all entries. Call this when a collection has got another id. */
  changeCollectionId(from: string, to: string): Promise<boolean> {
    return this.changeAll((uploads) =>
      Object.fromEntries(
        Object.entries(uploads).map(([hash, entry]) => [hash, withCollectionIdChanged(entry, from, to)]),
      ),
    )
  }

  /** Stores the TV's entries under its new key. Call this when a TV's key has changed. */
  changeTvKey(from: TvKey, to: TvKey): Promise<boolean> {
    return this.changes.run(() => this.save(withTvKeyRenamed(this.storedLedger(), from, to)))
  }

  private removeWhere(
    tv: TvIdentity,
    isGone: (hash: string, entry: LedgerEntry) => boolean,
  ): Promise<boolean> {
    return this.change(tv, (uploads) => {
      const all = Object.entries(uploads)
      const left = all.filter(([hash, entry]) => !isGone(hash, entry))
      return left.length < all.length ? Object.fromEntries(left) : null
    })
  }

  /**
   * Replaces a TV's entries by those that `edit` returns. If `edit` returns null, nothing is written and the result is
   * false.
   */
  private change(tv: TvIdentity, edit: (uploads: TvUploads) => TvUploads | null): Promise<boolean> {
    return this.changes.run(() => {
      const tvKey = tvKeyOf(tv)
      const edited = tvKey && edit(this.uploadsTo(tvKey))
      if (!edited) return false
      const { [tvKey]: _before, ...others } = this.storedLedger()
      const isEmpty = Object.keys(edited).length === 0
      return this.save(isEmpty ? others : { ...others, [tvKey]: edited })
    })
  }

  private changeAll(edit: (uploads: TvUploads) => TvUploads): Promise<boolean> {
    return this.changes.run(() => {
      const all = Object.keys(this.storedLedger()).map((tvKey) => [tvKey, edit(this.uploadsTo(tvKey))])
      return this.save(Object.fromEntries(all))
    })
  }

  private save(ledger: Ledger): Promise<boolean> {
    this.onChanged?.()
    return this.storage.atomicWrite(LEDGER_KEY, ledger, isObject)
  }

  private uploadsTo(tvKey: TvKey | null): TvUploads {
    const uploads = tvKey && this.storedLedger()[tvKey]
    return isObject(uploads) ? uploads : {}
  }

  private storedLedger(): Ledger {
    return this.storage.view<Ledger>(LEDGER_KEY, isObject) ?? {}
  }
}
