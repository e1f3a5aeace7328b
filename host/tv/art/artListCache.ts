import type { TvArtItem } from '../../../shared/bridge/tv'
import { isSamePiece, pieceIdentityOf } from '../../../shared/samePiece'

/**
 * A TV's art list. If the TV's answer had no readable list, `readable` is false and `items` is empty, though the TV may
 * have art.
 */
export interface ArtList {
  items: TvArtItem[]
  readable: boolean
}

/** The last art list of a TV, updated with the changes that this computer makes. */
export class ArtListCache {
  /** How often other devices have changed the TV's art, or may have changed it. */
  changesByOthers = 0
  private held: (ArtList & { timestamp: number; changesByOthers: number }) | null = null

  constructor(
    private readonly freshMs: number,
    private readonly now: () => number,
  ) {}

  /**
   * The last list that was read from the TV, of any age. Null if there is none, or if another device may have changed
   * the TV's art after that.
   */
  lastUnlessChangedByOthers(): ArtList | null {
    return this.held?.changesByOthers === this.changesByOthers ? this.held : null
  }

  /** Like `lastUnlessChangedByOthers`, but null if the list was last read or updated more than `freshMs` ago. */
  freshUnlessChangedByOthers(): ArtList | null {
    return this.held && this.now() - this.held.timestamp < this.freshMs
      ? this.lastUnlessChangedByOthers()
      : null
  }

  /**
   * Stores a list that was read from the TV. If `changesByOthers` has increased since the request, the list is already
   * out of date, and `lastUnlessChangedByOthers` doesn't return it.
   */
  storeReadList({ items, readable }: ArtList, changesByOthersBeforeRequest: number): void {
    const changesByOthers = changesByOthersBeforeRequest
    this.held = { items, readable, timestamp: this.now(), changesByOthers }
  }

  update(contentId: string, updates: Partial<TvArtItem>): void {
    this.change((items) =>
      items.some((item) => item.content_id === contentId)
        ? items.map((item) => (item.content_id === contentId ? { ...item, ...updates } : item))
        : items,
    )
  }

  /**
   * Adds a piece. If the list has another piece with the same id, that piece is removed, because the TV must have
   * deleted it.
   */
  add(added: TvArtItem): void {
    this.change((items) => {
      const others = items.filter(({ content_id }) => content_id !== added.content_id)
      const isListed = items.some((item) => isSamePiece(pieceIdentityOf(item), pieceIdentityOf(added)))
      return isListed ? items : [...others, { ...added }]
    })
  }

  remove(contentIds: readonly string[]): void {
    const gone = new Set(contentIds)
    this.change((items) =>
      items.some((item) => gone.has(item.content_id))
        ? items.filter((item) => !gone.has(item.content_id))
        : items,
    )
  }

  private change(edit: (items: TvArtItem[]) => TvArtItem[]): void {
    if (!this.held) return
    const items = edit(this.held.items)
    if (items !== this.held.items) this.held = { ...this.held, items, timestamp: this.now() }
  }
}
