import { isDeepStrictEqual } from 'node:util'
import type { Automation } from '../../../shared/bridge/automations'
import type { TvKey } from '../../../shared/tvKeys'

/**
 * Lets each TV run one automation at a time. Automations for different TVs run at the same time. An automation joins
 * the queues of all its TVs at once, which prevents deadlocks.
 */
export class TvQueues {
  private readonly last = new Map<TvKey, Promise<void>>()

  constructor(private readonly tvKeysOf: (automation: Automation) => TvKey[]) {}

  /** Calls `run` when the automation's TVs are free. `readAutomation` returns the automation's current record. */
  async runWhenTvsAreFree<T>(
    readAutomation: () => Automation | undefined,
    run: () => Promise<T>,
  ): Promise<T> {
    const tvsNow = () => {
      const automation = readAutomation()
      return automation ? this.tvKeysOf(automation) : []
    }
    for (;;) {
      const tvs = tvsNow()
      const turn = await this.runAfterEarlierRuns(tvs, async () =>
        // The user may have chosen other TVs while the automation waited. The automation then joins the queues of the
        // new TVs.
        isDeepStrictEqual(tvsNow(), tvs) ? { result: await run() } : null,
      )
      if (turn) return turn.result
    }
  }

  private runAfterEarlierRuns<T>(tvs: readonly TvKey[], run: () => Promise<T>): Promise<T> {
    const turn = Promise.all(tvs.map((tv) => this.last.get(tv))).then(run)
    const end = turn.then(
      () => {},
      () => {},
    )
    for (const tv of tvs) this.last.set(tv, end)
    return turn
  }
}
