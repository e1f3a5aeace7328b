import { isDeepStrictEqual } from 'node:util'
import type { Automation } from '../../shared/bridge/automations'

/**
 * Lets each TV run one automation at a time. Automations for different TVs run at the same time. An automation joins
 * the queues of all its TVs at once, which prevents deadlocks.
 */
export class TvTurns {
  private readonly last = new Map<string, Promise<void>>()

  /** `queuesOf` returns the keys of the TVs, and of anything else that only one automation can use at a time. */
  constructor(private readonly queuesOf: (automation: Automation) => string[]) {}

  /** Calls `run` when the automation's TVs are free. `readAutomation` returns the automation's current record. */
  async runWhenTvsAreFree<T>(
    readAutomation: () => Automation | undefined,
    run: () => Promise<T>,
  ): Promise<T> {
    const queuesNow = () => {
      const automation = readAutomation()
      return automation ? this.queuesOf(automation) : []
    }
    for (;;) {
      const queues = queuesNow()
      const turn = await this.after(queues, async () =>
        // The user may have chosen other TVs while the automation waited. The automation then joins the queues of the
        // new TVs.
        isDeepStrictEqual(queuesNow(), queues) ? { result: await run() } : null,
      )
      if (turn) return turn.result
    }
  }

  private after<T>(queues: readonly string[], run: () => Promise<T>): Promise<T> {
    const turn = Promise.all(queues.map((queue) => this.last.get(queue))).then(run)
    const end = turn.then(
      () => {},
      () => {},
    )
    for (const queue of queues) this.last.set(queue, end)
    return turn
  }
}
