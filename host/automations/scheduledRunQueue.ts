import { SerialQueue } from '../../shared/serialQueue'

/**
 * Scheduled runs borrow the user's TV connection one after another. After the last of a burst it goes back to
 * the user, before the next run may begin.
 */
export class ScheduledRunQueue {
  private readonly runs = new SerialQueue()

  constructor(private readonly restoreUserTvConnection: () => Promise<void>) {}

  get scheduleQueueDepth(): number {
    return this.runs.size
  }

  withScheduleConnection<T>(run: () => Promise<T>): Promise<T> {
    return this.runs.run(async () => {
      try {
        return await run()
      } finally {
        if (this.scheduleQueueDepth === 1) await this.restoreUserTvConnection()
      }
    })
  }
}
