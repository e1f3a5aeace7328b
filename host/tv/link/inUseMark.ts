/**
 * Says that somebody works with a connection for longer. What would take it to another TV by itself waits until
 * nobody does.
 */
export class InUseMark {
  private readonly holders = new Set<{ reason: string }>()
  private waiting: (() => void)[] = []

  constructor(private readonly changed: () => void) {}

  get inUse(): boolean {
    return this.holders.size > 0
  }

  async whileInUse<T>(reason: string, work: () => Promise<T>): Promise<T> {
    const holder = { reason }
    this.holders.add(holder)
    if (this.holders.size === 1) this.changed()
    try {
      return await work()
    } finally {
      this.holders.delete(holder)
      if (!this.inUse) this.letGo()
    }
  }

  /** When it settles, nobody works with the connection. Take the mark in the same turn to be the next. */
  async whenFree(): Promise<void> {
    while (this.inUse) {
      console.log(`[Simple] Waiting for: ${[...this.holders].map(({ reason }) => reason).join(', ')}`)
      await new Promise<void>((resolve) => this.waiting.push(resolve))
    }
  }

  private letGo(): void {
    const waiting = this.waiting
    this.waiting = []
    this.changed()
    waiting.forEach((resume) => resume())
  }
}
