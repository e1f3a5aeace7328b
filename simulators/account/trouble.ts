/*
 * Switches faults of the simulated servers on and off, with at most one condition for each place.
 * `set` registers a fault with one of the two servers and stores the function that ends it, and
 * `at` reads the stored condition. A place without an entry is fine.
 */
import { sourceNames, type SourceName } from '../art/sources'
import type { Fault } from '../web/faults'
import type { WebServer } from '../web/webServer'

export const conditions = ['fine', 'slow', 'failing', 'silent'] as const
export type Condition = (typeof conditions)[number]
export type Place = SourceName | 'pictures'
export const places: readonly Place[] = [...sourceNames, 'pictures']

const faults: Record<Exclude<Condition, 'fine'>, Fault> = {
  slow: { delayMs: 5000 },
  failing: { status: 502 },
  silent: { silent: 'at once' },
}

/** The faults that somebody who tries out the application has chosen on the account server's page. */
export class Trouble {
  private readonly now = new Map<Place, { condition: Condition; end(): void }>()

  constructor(
    private readonly account: WebServer,
    private readonly art: WebServer,
  ) {}

  at = (place: Place): Condition => this.now.get(place)?.condition ?? 'fine'

  set(place: Place, condition: Condition): void {
    // The old fault must end before its entry is replaced, because the entry holds the only
    // reference to its `end` function.
    this.now.get(place)?.end()
    this.now.delete(place)
    if (condition === 'fine') return
    const fault = faults[condition]
    const end =
      place === 'pictures'
        ? this.art.fault('GET /*', fault)
        : this.account.fault(`GET /api/${place}/search`, fault)
    this.now.set(place, { condition, end })
  }
}
