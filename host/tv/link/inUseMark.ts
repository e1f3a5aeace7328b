import { AsyncLocalStorage } from 'node:async_hooks'

/** Somebody at work with a connection. */
interface Use {
  reason: string
  /** What is under way in it. */
  works: number
  /** How much of that ends when a person needs the connection. */
  givingWay: number
}

export type Waiter = 'person' | 'host'

export interface UseOptions {
  /** For work that can take an hour and be taken up again: no person waits for its end. */
  givesWay?: boolean
  /** Begins once nobody else is at work. */
  waitsAs?: Waiter
}

/**
 * Says that somebody works with a connection for longer. What would take it to another TV by itself waits until
 * nobody does.
 */
export class InUseMark {
  private readonly uses = new Set<Use>()
  /**
   * What begins in the course of a work is part of it: a sync gives way with its uploads, and nobody waits for
   * themselves.
   */
  private readonly surrounding = new AsyncLocalStorage<Use>()
  private waiting: (() => void)[] = []

  constructor(private readonly changed: () => void) {}

  get inUse(): boolean {
    return this.uses.size > 0
  }

  /** What a person has to wait for. */
  get neededFor(): string | null {
    return this.others('person')[0]?.reason ?? null
  }

  async whileInUse<T>(
    reason: string,
    work: () => Promise<T>,
    { givesWay = false, waitsAs }: UseOptions = {},
  ): Promise<T> {
    // The last look and the mark are one turn, so only one of several who wait comes next.
    while (waitsAs && this.others(waitsAs).length > 0) await this.nextChange(waitsAs)
    const use = this.own() ?? { reason, works: 0, givingWay: 0 }
    this.count(use, 1, givesWay)
    try {
      return await this.surrounding.run(use, work)
    } finally {
      this.count(use, -1, givesWay)
    }
  }

  /** When it settles, nobody works with the connection. */
  async whenFree(): Promise<void> {
    while (this.others('host').length > 0) await this.nextChange('host')
  }

  private count(use: Use, change: 1 | -1, givesWay: boolean): void {
    const wasInUse = this.inUse
    use.works += change
    if (givesWay) use.givingWay += change
    if (use.works > 0) this.uses.add(use)
    else this.uses.delete(use)
    if (this.inUse !== wasInUse) this.changed()
    if (change > 0 && !givesWay) return
    const waiting = this.waiting
    this.waiting = []
    waiting.forEach((look) => look())
  }

  private own(): Use | null {
    const use = this.surrounding.getStore()
    return use && this.uses.has(use) ? use : null
  }

  private others(waiter: Waiter): Use[] {
    const own = this.own()
    return [...this.uses].filter((use) => use !== own && !(waiter === 'person' && use.givingWay > 0))
  }

  private nextChange(waiter: Waiter): Promise<void> {
    const reasons = this.others(waiter).map(({ reason }) => reason)
    console.log(`[Simple] Waiting for: ${reasons.join(', ')}`)
    return new Promise((resolve) => this.waiting.push(resolve))
  }
}
