/** Runs tasks one after another, in the order they came. A failed task fails its own caller only. */
export class SerialQueue {
  private last: Promise<unknown> = Promise.resolve()
  private waiting = 0

  /** Tasks that have not ended yet. */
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

  /** Settles when everything queued so far has ended. */
  async idle(): Promise<void> {
    await this.last
  }
}
