import type { TvArtItem } from '../../../shared/bridge/tv'
import { isSamePiece, pieceOf } from '../../../shared/samePiece'

/**
 * A TV's art list. If the TV's answer had no readable list, `readable` is false and `items` is empty, though the TV may
 * have art.
 */
export interface ArtList {
  items: TvArtItem[]
  readable: boolean
}

/** The last art list of one TV, updated with the changes that this computer makes. */
export class ArtListCache {
  /** How often the TV has reported changes by other devices. */
  changesByOthers = 0
  private held: (ArtList & { tvIp: string; timestamp: number; changesByOthers: number }) | null = null

  constructor(
    private readonly freshMs: number,
    private readonly now: () => number,
  ) {}

  /**
   * The last list that was read from the TV, of any age. Null if there is none, or if another device has changed the
   * TV's art after that.
   */
  last(tvIp: string | null): ArtList | null {
    const held = this.held
    return held?.tvIp === tvIp && held?.changesByOthers === this.changesByOthers ? held : null
  }

  fresh(tvIp: string | null): ArtList | null {
    return this.held && this.now() - this.held.timestamp < this.freshMs ? this.last(tvIp) : null
  }

  /**
   * Stores a list that was read from the TV. Pass the value that `changesByOthers` had before the request. If it has
   * increased since, the list is already out of date, and `last` doesn't return it.
   */
  store(tvIp: string, { items, readable }: ArtList, changesByOthers: number): void {
    this.held = { items, readable, tvIp, timestamp: this.now(), changesByOthers }
  }

  clear(): void {
    this.held = null
  }

  update(tvIp: string | null, contentId: string, updates: Partial<TvArtItem>): void {
    this.change(tvIp, (items) =>
      items.some((item) => item.content_id === contentId)
        ? items.map((item) => (item.content_id === contentId ? { ...item, ...updates } : item))
        : items,
    )
  }

  /**
   * Adds a piece. If the list has another piece with the same id, that piece is removed, because the TV must have
   * deleted it.
   */
  add(tvIp: string | null, added: TvArtItem): void {
    this.change(tvIp, (items) => {
      const others = items.filter(({ content_id }) => content_id !== added.content_id)
      const isListed = items.some((item) => isSamePiece(pieceOf(item), pieceOf(added)))
      return isListed ? items : [...others, { ...added }]
    })
  }

  remove(tvIp: string | null, contentIds: readonly string[]): void {
    const gone = new Set(contentIds)
    this.change(tvIp, (items) =>
      items.some((item) => gone.has(item.content_id))
        ? items.filter((item) => !gone.has(item.content_id))
        : items,
    )
  }

  private change(tvIp: string | null, edit: (items: TvArtItem[]) => TvArtItem[]): void {
    if (this.held?.tvIp !== tvIp) return
    const items = edit(this.held.items)
    if (items !== this.held.items) this.held = { ...this.held, items, timestamp: this.now() }
  }
}
