import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import type { AiPaintingOrder } from './aiPaintings'

/** What a worker paints: a work from `works` in a certain size, or a new AI painting. */
export type PaintingJob = { id: string; width: number; height: number } | AiPaintingOrder

/** Up to four worker threads. Each one paints one picture at a time. */
export class PaintingWorkerPool {
  private readonly idle: Worker[]
  private readonly waiting: ((thread: Worker) => void)[] = []

  constructor(workerFile: URL) {
    const count = Math.max(1, Math.min(4, Math.floor(availableParallelism() / 2)))
    this.idle = Array.from({ length: count }, () => new Worker(workerFile))
    // The threads must not keep the process running when everything else has ended.
    for (const thread of this.idle) thread.unref()
  }

  async paint(job: PaintingJob): Promise<Buffer> {
    const thread = this.idle.pop() ?? (await new Promise<Worker>((resolve) => this.waiting.push(resolve)))
    try {
      const picture = new Promise<Uint8Array | string>((resolve) => thread.once('message', resolve))
      thread.postMessage(job)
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
