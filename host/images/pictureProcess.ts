import { fork, type ChildProcess } from 'node:child_process'
import { SerialQueue } from '../../shared/serialQueue'
import { PixelBudget } from './pixelBudget'
import { pictureWorkOf, type PictureJob } from './pictureWork'

export interface PictureQuestion extends PictureJob {
  id: number
}

export interface PictureAnswer {
  id: number
  value?: unknown
  failure?: { message: string; code?: string; stack?: string }
}

interface Options {
  /** The built file of `pictureProgram.ts`. */
  program: string
  tempFolder: string
  /** How long one picture may take. Even the largest pictures take less than half a minute on a slow computer. */
  timeLimit?: number
  /** After this time without work, the process ends. */
  restLimit?: number
}

/** Node.js decodes four pictures at the same time. More would only wait, and their time limit would already count. */
const AT_ONCE = 4

/**
 * Works on pictures in a process of its own. So a decoder that crashes or takes minutes can't harm the host, and all
 * memory is given back afterwards. The process starts with the first picture.
 */
export class PictureProcess {
  readonly work = pictureWorkOf((job) => this.places.run(1, () => this.run(job)))

  private readonly places = new PixelBudget(AT_ONCE)
  private readonly alone = new SerialQueue()
  private readonly options: Required<Options>
  private shared: Connection | null = null

  constructor(options: Options) {
    this.options = { timeLimit: 120_000, restLimit: 60_000, ...options }
  }

  private async run(job: PictureJob): Promise<unknown> {
    if (!this.shared?.isOpen) this.shared = new Connection(this.options)
    try {
      return await this.shared.ask(job)
    } catch (error) {
      if (!(error instanceof ProcessEnded)) throw error
    }
    // Another picture may have ended the process. So this picture gets a process of its own.
    return this.alone.run(async () => {
      const own = new Connection(this.options)
      try {
        return await own.ask(job)
      } catch (error) {
        throw error instanceof ProcessEnded ? unreadable(error) : error
      } finally {
        own.end()
      }
    })
  }
}

class ProcessEnded extends Error {}

const unreadable = (cause: Error) => new Error('Input file contains unsupported image format', { cause })

/** A running picture process. */
class Connection {
  isOpen = true
  private readonly child: ChildProcess
  private readonly waiting = new Map<number, (answer: PictureAnswer | Error) => void>()
  private lastId = 0
  private rest: NodeJS.Timeout | undefined

  constructor(private readonly options: Required<Options>) {
    this.child = fork(options.program, [options.tempFolder], {
      serialization: 'advanced',
      execArgv: [],
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    })
    this.child.on('message', (answer: PictureAnswer) => this.waiting.get(answer.id)?.(answer))
    this.child.on('error', (error) => this.close(error))
    this.child.on('exit', (code, signal) => this.close(new Error(`It ended with ${signal ?? code}`)))
    this.child.unref()
  }

  async ask(job: PictureJob): Promise<unknown> {
    clearTimeout(this.rest)
    this.child.channel?.ref()
    const id = ++this.lastId
    let limit: NodeJS.Timeout | undefined
    const answer = await new Promise<PictureAnswer | Error>((resolve) => {
      this.waiting.set(id, resolve)
      limit = setTimeout(() => {
        resolve(unreadable(new Error(`${job.name} took longer than ${this.options.timeLimit} ms`)))
        this.end()
      }, this.options.timeLimit)
      this.child.send({ id, ...job } satisfies PictureQuestion, (error) => error && resolve(new ProcessEnded()))
    })
    clearTimeout(limit)
    this.waiting.delete(id)
    if (this.waiting.size === 0) this.restUntilNeeded()
    if (answer instanceof Error) throw answer
    if (answer.failure) throw Object.assign(new Error(answer.failure.message), answer.failure)
    return answer.value
  }

  /** Ends the process at once. What it is still working on fails with `ProcessEnded`. */
  end(): void {
    this.close(new Error('It was ended'))
    this.child.kill('SIGKILL')
  }

  private restUntilNeeded(): void {
    this.child.channel?.unref()
    this.rest = setTimeout(() => this.end(), this.options.restLimit).unref()
  }

  private close(cause: Error): void {
    this.isOpen = false
    clearTimeout(this.rest)
    for (const resolve of this.waiting.values()) {
      resolve(new ProcessEnded('The picture process has ended', { cause }))
    }
  }
}
