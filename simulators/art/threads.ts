import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import type { Order } from './orders'

/** A size of a work in the catalogue, or an order for a new painting. */
export type Commission = { id: string; width: number; height: number } | Order

/** A few worker threads. Each one paints one picture at a time. */
export class PaintingThreads {
  private readonly idle: Worker[]
  private readonly waiting: ((thread: Worker) => void)[] = []

  constructor(program: URL) {
    const count = Math.max(1, Math.min(4, Math.floor(availableParallelism() / 2)))
    this.idle = Array.from({ length: count }, () => new Worker(program))
    // The threads must not keep the process running.
    for (const thread of this.idle) thread.unref()
  }

  async paint(commission: Commission): Promise<Buffer> {
    const thread = this.idle.pop() ?? (await new Promise<Worker>((resolve) => this.waiting.push(resolve)))
    try {
      const picture = new Promise<Uint8Array | string>((resolve) => thread.once('message', resolve))
      thread.postMessage(commission)
      const answer = await picture
      if (typeof answer === 'string') throw new Error(answer)
      return Buffer.from(answer)
    } finally {
      const next = this.waiting.shift()
      if (next) next(thread)
      else this.idle.push(thread)
    }
  }
}
