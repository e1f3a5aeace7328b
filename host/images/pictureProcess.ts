import { fork, type ChildProcess } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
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
  /** How long one picture may take. The largest pictures can take some minutes on a slow computer. */
  timeLimit?: number
  /** After this time, a picture is slow, and others needn't wait for it. */
  slowAfter?: number
  /** After this time without work, the process ends. */
  restLimit?: number
}

/** How many pictures are worked on at the same time. Besides them, there may be as many slow ones. */
const AT_ONCE = 4

/**
 * Works on pictures in a process of its own. So a decoder that crashes or takes minutes can't harm the host, and all
 * memory is given back afterwards. The process starts with the first picture.
 */
export class PictureProcess {
  readonly work = pictureWorkOf(async (job) => {
    const started = await this.places.run(1, async () => {
      const answer = this.run(job)
      await Promise.race([answer, this.moveToSlowPlace(answer)]).catch(() => {})
      return { answer }
    })
    return started.answer
  })

  private readonly places = new PixelBudget(AT_ONCE)
  private readonly slowPlaces = new PixelBudget(AT_ONCE)
  private readonly alone = new SerialQueue()
  private readonly options: Required<Options>
  private shared: Connection | null = null

  constructor(options: Options) {
    this.options = { timeLimit: 300_000, slowAfter: 10_000, restLimit: 60_000, ...options }
  }

  /** Resolves when the work has become slow and there is a place for slow work. */
  private async moveToSlowPlace(answer: Promise<unknown>): Promise<void> {
    await wait(this.options.slowAfter, undefined, { ref: false })
    await new Promise<void>((resolve) => {
      const held = async () => {
        resolve()
        await answer
      }
      this.slowPlaces.run(1, held).catch(() => {})
    })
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
  /** False if the process takes no further pictures. */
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
      env: {
        ...process.env,
        // Each picture that is being decoded needs one of these threads.
        UV_THREADPOOL_SIZE: String(2 * AT_ONCE),
        // On Linux, each thread would otherwise keep the memory of its last picture.
        MALLOC_ARENA_MAX: '2',
      },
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
        // The process ends as soon as its other pictures are done.
        this.isOpen = false
        resolve(unreadable(new Error(`${job.name} took longer than ${this.options.timeLimit} ms`)))
      }, this.options.timeLimit)
      this.child.send(
        { id, ...job } satisfies PictureQuestion,
        (error) => error && resolve(new ProcessEnded()),
      )
    })
    clearTimeout(limit)
    this.waiting.delete(id)
    if (this.waiting.size === 0) {
      if (this.isOpen) this.restUntilNeeded()
      else this.end()
    }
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
