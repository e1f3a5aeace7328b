import { SerialQueue } from '../../shared/serialQueue'

/**
 * Scheduled runs borrow the user's TV connection one after another. After the last of a burst it goes back to the
 * user; only the next run waits for that, not whoever has asked for this one.
 */
export class ScheduledRunQueue {
  private readonly runs = new SerialQueue()

  constructor(private readonly restoreUserTvConnection: () => Promise<void>) {}

  get scheduleQueueDepth(): number {
    return this.runs.size
  }

  withScheduleConnection<T>(run: () => Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      void this.runs.run(async () => {
        await run().then(resolve, reject)
        if (this.scheduleQueueDepth === 1) await this.restoreUserTvConnection()
      })
    })
  }
}
