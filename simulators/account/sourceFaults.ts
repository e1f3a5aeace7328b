import { sourceNames, type SourceName } from '../art/sources'
import type { Fault } from '../web/faults'
import type { WebServer } from '../web/webServer'

export const sourceConditions = ['fine', 'slow', 'failing', 'silent'] as const
export type SourceCondition = (typeof sourceConditions)[number]
export type FaultTarget = SourceName | 'pictures'
export const faultTargets: readonly FaultTarget[] = [...sourceNames, 'pictures']

const faults: Record<Exclude<SourceCondition, 'fine'>, Fault> = {
  slow: { delayMs: 5000 },
  failing: { status: 502 },
  silent: { silent: 'at once' },
}

/**
 * Makes the search in an art source slow, or lets it fail. The target "pictures" does the same for downloads of
 * pictures from all sources. People who try out Orvella choose these faults on the account server's page.
 */
export class SourceFaults {
  private readonly now = new Map<FaultTarget, { condition: SourceCondition; end(): void }>()

  constructor(
    private readonly account: WebServer,
    private readonly art: WebServer,
  ) {}

  conditionOf = (place: FaultTarget): SourceCondition => this.now.get(place)?.condition ?? 'fine'

  setCondition(place: FaultTarget, condition: SourceCondition): void {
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
