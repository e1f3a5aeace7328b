import type { TvArtItem } from '../../../shared/bridge/tv'

/** A TV's art list as it came. An unreadable one looks like an empty library, and mustn't be taken for one. */
export interface ArtList {
  items: TvArtItem[]
  readable: boolean
}

/** One TV's art list for a few seconds, kept true to what this computer changes meanwhile. */
export class ArtListCache {
  private held: (ArtList & { tvIp: string; timestamp: number }) | null = null

  constructor(
    private readonly freshMs: number,
    private readonly now: () => number,
  ) {}

  fresh(tvIp: string | null): ArtList | null {
    const held = this.held
    return held && held.tvIp === tvIp && this.now() - held.timestamp < this.freshMs ? held : null
  }

  store(tvIp: string, { items, readable }: ArtList): void {
    this.held = { items, readable, tvIp, timestamp: this.now() }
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

  add(tvIp: string | null, added: TvArtItem): void {
    this.change(tvIp, (items) =>
      items.some((item) => item.content_id === added.content_id) ? items : [...items, { ...added }],
    )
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
