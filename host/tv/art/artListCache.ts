import type { TvArtItem } from '../../../shared/bridge/tv'
import { isSamePiece, pieceOf } from './samePiece'

/** A TV's art list as it came. An unreadable one looks like an empty library, and mustn't be taken for one. */
export interface ArtList {
  items: TvArtItem[]
  readable: boolean
}

/** One TV's last art list, kept true to what this computer changes meanwhile. */
export class ArtListCache {
  /** How often others have changed the art on the TV, as far as it has told. */
  changesByOthers = 0
  private held: (ArtList & { tvIp: string; timestamp: number; changesByOthers: number }) | null = null

  constructor(
    private readonly freshMs: number,
    private readonly now: () => number,
  ) {}

  /** However old, unless the TV has told of others' changes since. */
  last(tvIp: string | null): ArtList | null {
    const held = this.held
    return held?.tvIp === tvIp && held?.changesByOthers === this.changesByOthers ? held : null
  }

  fresh(tvIp: string | null): ArtList | null {
    return this.held && this.now() - this.held.timestamp < this.freshMs ? this.last(tvIp) : null
  }

  /** `changesByOthers` is from the moment at which the list was asked for. */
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

  /** The new piece may have the id of one that was deleted since the list was read. */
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
