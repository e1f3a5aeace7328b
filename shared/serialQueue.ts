/**
 * Runs tasks one after another, in the order of the calls. If a task fails, only the promise of its own call rejects.
 */
export class SerialQueue {
  private last: Promise<unknown> = Promise.resolve()
  private waiting = 0

  /** The number of tasks that haven't ended yet. */
  get size(): number {
    return this.waiting
  }

  run<T>(task: () => T | Promise<T>): Promise<T> {
    this.waiting += 1
    const result = this.last.then(task)
    this.last = result.then(
      () => void (this.waiting -= 1),
      () => void (this.waiting -= 1),
    )
    return result
  }

  /** Resolves when all tasks that were in the queue at the time of this call have ended. */
  async waitForTasksQueuedSoFar(): Promise<void> {
    await this.last
  }
}
