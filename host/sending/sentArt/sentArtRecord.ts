import type { Artwork } from '../../../shared/artwork'
import type { ArtworkPresence, TrackedArtwork, TvPresence } from '../../../shared/bridge/sending'
import type { DisplayLabels, PieceVersions } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import { SerialQueue } from '../../../shared/serialQueue'
import type { AtomicStorageService } from '../../storage/atomicStorageService'
import { storedFieldsOf } from './storedArtwork'
import {
  withTvKeyChanged,
  withoutPieces,
  withoutMissingPieces,
  withoutReplacedPieces,
  withPieces,
} from './sentArtChanges'
import { artworkKeysOf } from '../../../shared/artwork/artworkKeys'
import {
  RecordsByOriginal,
  findPieceOfLibraryFile,
  listArtworksOnTv,
  findTvsPerArtworkInAnyFraming,
  findTvsPerArtworkInSameFraming,
} from './sentArtLookups'
import type { SentArtState } from './sentArtState'
import { SentArtStore } from './sentArtStore'
import { withDisplayTitle } from './pieceTitles'
import { tvKeyOf, type TvKey, type TvIdentity } from '../../../shared/tvKeys'
import { type NamedTv, tvNameOf } from '../../../shared/tvName'

/** The fields of a TV's record that are needed to record its art. */
export type TrackedTv = TvIdentity & NamedTv

export interface SentPiece {
  contentId: string | null
  categoryId?: string | null
  lastSentAt?: string | null
  /** The piece's date in the TV's list, if it is known. */
  version?: string | null
}

/**
 * `SentArtRecord` calls these methods when pieces were sent to a TV or removed from it. `SentArtCloudSync` implements
 * them, and tells the account.
 */
export interface SentArtListener {
  onPieceSent(artwork: Artwork, tv: TrackedTv, piece: SentPiece): void
  onPiecesRemoved(tv: TrackedTv, contentIds: readonly string[]): void
}

/**
 * Stores which artworks are on which TVs, so that the window can mark these artworks and show their titles. An artwork
 * is recognised by its ids and addresses. Which files were sent is stored in `UploadLedger`.
 */
export class SentArtRecord {
  private readonly changes = new SerialQueue()
  private readonly store: SentArtStore
  private readonly recordsByOriginal = new RecordsByOriginal()
  private listener: SentArtListener | null = null

  constructor(
    storage: AtomicStorageService,
    private readonly now: () => number = Date.now,
  ) {
    this.store = new SentArtStore(storage)
  }

  setListener(listener: SentArtListener | null): void {
    this.listener = listener
  }

  /** Returns the current state. Later changes don't modify it, but create new states. */
  async readState(): Promise<SentArtState> {
    return this.store.read()
  }

  writeState(state: SentArtState): Promise<boolean> {
    return this.store.write(state)
  }

  /**
   * Records that an artwork is on a TV. Returns false if nothing was recorded, because the artwork has no id or address
   * by which it could be recognised. Set `fromCloud` if the account has reported the piece, so that the listener
   * doesn't tell the account again.
   */
  recordPresent(
    artwork: Artwork,
    tv: TrackedTv,
    { fromCloud = false, ...piece }: SentPiece & { fromCloud?: boolean },
  ): Promise<boolean> {
    return this.changes.run(async () => {
      const tvKey = tvKeyOf(tv)
      const artworkKeys = artworkKeysOf(artwork)
      if (!tvKey || artworkKeys.keys.length === 0) return false
      await this.writeState(
        withPieces(this.store.read(), tvKey, [
          {
            artworkKeys,
            snapshot: storedFieldsOf(artwork),
            presence: this.presenceOf(tvKey, tvNameOf(tv), piece),
          },
        ]),
      )
      if (!fromCloud) this.tellListenerOfPiece(artwork, tv, piece)
      return true
    })
  }

  /** Records many pieces with a single write to the disk. */
  recordAllPresent(pieces: readonly { artwork: Artwork; piece: SentPiece }[], tv: TrackedTv): Promise<void> {
    return this.changes.run(async () => {
      const tvKey = tvKeyOf(tv)
      const tracked = pieces.flatMap(({ artwork, piece }) => {
        const artworkKeys = artworkKeysOf(artwork)
        return artworkKeys.keys.length > 0 ? [{ artwork, piece, artworkKeys }] : []
      })
      if (!tvKey || tracked.length === 0) return
      const name = tvNameOf(tv)
      const added = tracked.map(({ artwork, piece, artworkKeys }) => ({
        artworkKeys,
        snapshot: storedFieldsOf(artwork),
        presence: this.presenceOf(tvKey, name, piece),
      }))
      await this.writeState(withPieces(this.store.read(), tvKey, added))
      for (const { artwork, piece } of tracked) this.tellListenerOfPiece(artwork, tv, piece)
    })
  }

  /**
   * Removes the records of pieces that are no longer on a TV, also those of the account. Returns whether this computer
   * had a record of them.
   */
  removeByContentIds(tv: TrackedTv, contentIds: readonly string[]): Promise<boolean> {
    return this.changes.run(() => {
      const tvKey = tvKeyOf(tv)
      if (!tvKey || contentIds.length === 0) return false
      this.callListener('removed', (listener) => listener.onPiecesRemoved(tv, contentIds))
      return this.change((state) => withoutPieces(state, tvKey, contentIds))
    })
  }

  /**
   * Removes pieces that another device has deleted. The account may still list these pieces, so its entries for them
   * are ignored from now on.
   */
  removeHereAndIgnoreOnAccount(tv: TvIdentity, contentIds: readonly string[]): Promise<boolean> {
    return this.changes.run(() => {
      const tvKey = tvKeyOf(tv)
      return tvKey ? this.change((state) => withoutReplacedPieces(state, tvKey, contentIds)) : false
    })
  }

  /**
   * Removes the record of the deleted piece that had this id before. Call this when the TV has given the id to a new
   * piece.
   */
  async removeRecordOfReusedId(tv: TrackedTv, contentId: string): Promise<void> {
    const tvKey = tvKeyOf(tv)
    if (tvKey && this.store.read().contentIndex[tvKey]?.[contentId])
      await this.removeByContentIds(tv, [contentId])
  }

  /**
   * Removes the records of pieces that the TV's list doesn't contain, and of pieces whose ids have another date in the
   * list, because the TV has reused them. Records of pieces that were just sent are kept, even if the pieces aren't
   * listed yet. Call this method only with a list from the TV.
   */
  removeMissing(
    tv: TvIdentity,
    liveContentIds: readonly string[],
    versions: PieceVersions = {},
  ): Promise<boolean> {
    return this.changes.run(() => {
      const tvKey = tvKeyOf(tv)
      if (!tvKey) return false
      return this.change((state) => withoutMissingPieces(state, tvKey, liveContentIds, versions, this.now()))
    })
  }

  /**
   * True if the piece that was sent at `sentAt` was deleted, and the TV may have given its id to other pieces. Only the
   * last deleted piece with this id is stored, so this is also true for all earlier ones. False if `sentAt` is null.
   */
  wasReplaced(tv: TvIdentity, contentId: string, sentAt: string | null): boolean {
    const tvKey = tvKeyOf(tv)
    const ours = tvKey && this.store.read().replaced?.[tvKey]?.[contentId]
    return Boolean(ours && sentAt) && Date.parse(sentAt!) <= Date.parse(ours!)
  }

  /** Stores the records of a TV's art under its new key. Call this when a TV's key has changed. */
  changeTvKey(from: TvKey, to: TvKey): Promise<boolean> {
    return this.changes.run(() => this.change((state) => withTvKeyChanged(state, from, to)))
  }

  async findTvsWithSameFraming(artworks: readonly Artwork[]): Promise<ArtworkPresence[]> {
    return findTvsPerArtworkInSameFraming(this.store.read(), artworks)
  }

  async findTvsWithAnyFraming(artworks: readonly Artwork[]): Promise<ArtworkPresence[]> {
    return findTvsPerArtworkInAnyFraming(this.store.read(), artworks, this.recordsByOriginal)
  }

  async findPieceOfLibraryFile(tvKey: TvKey, file: Artwork): Promise<TvPresence | null> {
    return findPieceOfLibraryFile(this.store.read(), tvKey, file)
  }

  async getArtworksOnTv(tv: TvIdentity): Promise<TrackedArtwork[]> {
    const tvKey = tvKeyOf(tv)
    return tvKey ? listArtworksOnTv(this.store.read(), tvKey) : []
  }

  async withDisplayTitles<Item extends Record<string, unknown>>(
    tv: TvIdentity | null,
    items: readonly Item[],
  ): Promise<(Item & DisplayLabels)[]> {
    const [state, tvKey] = [this.store.read(), tvKeyOf(tv)]
    return items.map((item) => withDisplayTitle(state, tvKey, item))
  }

  async withDisplayTitle<Item extends Record<string, unknown>>(
    tv: TvIdentity | null,
    item: Item,
  ): Promise<Item & DisplayLabels> {
    return withDisplayTitle(this.store.read(), tvKeyOf(tv), item)
  }

  private presenceOf(
    tvKey: TvKey,
    name: string,
    { contentId, categoryId, lastSentAt, version }: SentPiece,
  ): TvPresence {
    return {
      tvKey,
      name,
      contentId: contentId || null,
      categoryId: categoryId || null,
      lastSentAt: lastSentAt || new Date(this.now()).toISOString(),
      ...(version && { version }),
      state: 'present',
    }
  }

  private tellListenerOfPiece(
    artwork: Artwork,
    tv: TrackedTv,
    { contentId, categoryId, lastSentAt }: SentPiece,
  ): void {
    if (!contentId) return
    const piece = { contentId, categoryId: categoryId || null, lastSentAt: lastSentAt || null }
    this.callListener('present', (listener) => listener.onPieceSent(artwork, tv, piece))
  }

  private async change(edit: (state: SentArtState) => SentArtState): Promise<boolean> {
    const before = this.store.read()
    const after = edit(before)
    if (after === before) return false
    await this.writeState(after)
    return true
  }

  private callListener(change: 'present' | 'removed', call: (listener: SentArtListener) => void): void {
    try {
      if (this.listener) call(this.listener)
    } catch (error) {
      console.warn(`[TvArtworkTracking] mirror ${change} failed:`, messageOf(error))
    }
  }
}
