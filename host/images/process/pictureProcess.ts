import { spawn, type ChildProcess } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { existingNodePath } from '../../../platform/nodeProgram'
import { messageOf } from '../../../shared/messageOf'
import { SerialQueue } from '../../../shared/serialQueue'
import { isBackgroundWork } from './backgroundWork'
import { PictureQueue, TrialEnded } from './pictureQueue'
import { createPictureWorkProxy, type PictureJob } from './pictureWork'
import { runtimeNotLoadedError } from '../decoding/sharpLoader'
import { UnreadableFiles } from './unreadableFiles'
import { assertStillWanted } from './wantedWork'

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
  /** How long one picture may take. The largest pictures can take some minutes on a slow computer. */
  timeLimit?: number
  /** After this time, a picture counts as slow, so that others don't wait for it. */
  slowAfter?: number
  /** After this time without work, the process ends. */
  restLimit?: number
}

/**
 * How many pictures are worked on at the same time. Slow pictures don't count, but together with them, there are never
 * more than twice as many.
 */
const AT_ONCE = 4

/**
 * How often a picture is tried if the process crashes each time. From the second attempt on, it gets a process of its
 * own.
 */
const ATTEMPTS = 3

/**
 * Works on pictures in a process of its own. So a decoder that crashes or takes minutes can't harm the host, and all
 * memory is given back afterwards. The process starts with the first picture.
 */
export class PictureProcess {
  readonly work = createPictureWorkProxy((job) =>
    this.queue.runInTurn(isBackgroundWork(), (isTrial) => this.runUnlessUnreadable(job, isTrial)),
  )

  private readonly options: Required<Options>
  private readonly queue: PictureQueue
  private readonly alone = new SerialQueue()
  private readonly unreadable = new UnreadableFiles()
  /** The program's code, or the error if it can't be read. */
  private readonly code: string | Error
  private shared: Connection | null = null

  constructor(options: Options) {
    this.options = { timeLimit: 300_000, slowAfter: 5000, restLimit: 60_000, ...options }
    this.queue = new PictureQueue(AT_ONCE, this.options.slowAfter)
    // Reads the code now, because an update may replace the file later. The process must not be newer than the host.
    this.code = readProgram(options.program)
  }

  private async runUnlessUnreadable(job: PictureJob, isTrial: boolean): Promise<unknown> {
    assertStillWanted()
    const [source] = job.args
    const path = typeof source === 'string' ? source : null
    if (path && (await this.unreadable.includesSameBytesAs(path).catch(() => false))) {
      throw new UnreadableError(`${job.name} has failed before`)
    }
    try {
      return await (isTrial ? this.runUnlessSlow(job) : this.runWithRetries(job))
    } catch (error) {
      if (path && error instanceof UnreadableError)
        await this.unreadable.rememberForAnHour(path).catch(() => {})
      throw error
    }
  }

  private async runWithRetries(job: PictureJob): Promise<unknown> {
    for (let attempt = 1; ; attempt++) {
      try {
        // If the shared process has crashed, any of its pictures may be the cause. So each of them gets its own process
        // for the next attempt.
        return await (attempt === 1 ? this.getSharedConnection().ask(job) : this.runInOwnProcess(job))
      } catch (error) {
        if (!(error instanceof ProcessEnded)) throw error
        if (attempt < ATTEMPTS) continue
        throw error.hasStarted
          ? new UnreadableError(messageOf(error.cause))
          : runtimeNotLoadedError(error.cause)
      }
    }
  }

  private getSharedConnection(): Connection {
    if (!this.shared?.isOpen) this.shared = this.connect()
    return this.shared
  }

  private runInOwnProcess(job: PictureJob): Promise<unknown> {
    return this.alone.run(async () => {
      const own = this.connect()
      try {
        return await own.ask(job)
      } finally {
        own.end()
      }
    })
  }

  /**
   * Tries a picture in a process of its own. If it is slow, ends this process, so that the picture is tried again
   * later.
   */
  private async runUnlessSlow(job: PictureJob): Promise<unknown> {
    const own = this.connect()
    // The limit is doubled, because it may take some seconds until the process has started.
    const limit = setTimeout(() => own.end(), 2 * this.options.slowAfter)
    try {
      return await own.ask(job)
    } catch (error) {
      throw error instanceof ProcessEnded ? new TrialEnded() : error
    } finally {
      clearTimeout(limit)
      own.end()
    }
  }

  private connect(): Connection {
    if (this.code instanceof Error) throw runtimeNotLoadedError(this.code)
    return new Connection(this.code, this.options)
  }
}

function readProgram(path: string): string | Error {
  try {
    return readFileSync(path, 'utf8')
  } catch (error) {
    return error as Error
  }
}

class ProcessEnded extends Error {
  constructor(
    cause: Error,
    /** False if the process ended before it could work on any picture. */
    readonly hasStarted: boolean,
  ) {
    super('The picture process has ended', { cause })
  }
}

class UnreadableError extends Error {
  constructor(reason: string) {
    super('Input file contains unsupported image format', { cause: new Error(reason) })
  }
}

/**
 * This code runs in the new process. The first message has the code of the picture program, and the argument is the
 * program's file name, from which `require` finds packages.
 */
const startProgram = `
  const file = process.argv[1]
  const load = require('node:module').createRequire(file)
  process.once('message', (code) => new Function('require', '__filename', code)(load, file))
`

/** A running picture process. */
class Connection {
  /** False if the process takes no further pictures. */
  isOpen = true
  private readonly child: ChildProcess
  private readonly waiting = new Map<number, (answer: PictureAnswer | Error) => void>()
  private hasStarted = false
  private lastId = 0
  private rest: NodeJS.Timeout | undefined

  constructor(
    code: string,
    private readonly options: Required<Options>,
  ) {
    this.child = spawn(existingNodePath(), ['-e', startProgram, options.program], {
      serialization: 'advanced',
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      // On Windows, the process would otherwise open a console window.
      windowsHide: true,
      env: {
        ...process.env,
        // Each picture needs a thread, and there can be twice as many as `AT_ONCE` if some of them are slow.
        UV_THREADPOOL_SIZE: String(2 * AT_ONCE),
        // On Linux, each thread would otherwise keep the memory of its last picture.
        MALLOC_ARENA_MAX: '2',
      },
    })
    this.child.on('message', (answer: PictureAnswer) => {
      this.hasStarted = true
      this.waiting.get(answer.id)?.(answer)
    })
    this.child.on('error', (error) => this.failAllWaiting(error))
    this.child.on('exit', (code, signal) => this.failAllWaiting(new Error(`It ended with ${signal ?? code}`)))
    this.child.unref()
    this.send(code)
  }

  async ask(job: PictureJob): Promise<unknown> {
    clearTimeout(this.rest)
    this.child.channel?.ref()
    const id = ++this.lastId
    let stopLimit = () => {}
    const answer = await new Promise<PictureAnswer | Error>((resolve) => {
      this.waiting.set(id, resolve)
      stopLimit = afterTimeAwake(this.options.timeLimit, () => {
        // The process ends as soon as its other pictures are done.
        this.isOpen = false
        resolve(new UnreadableError(`${job.name} took longer than ${this.options.timeLimit} ms`))
      })
      this.send({ id, ...job } satisfies PictureQuestion)
    })
    stopLimit()
    this.waiting.delete(id)
    if (this.waiting.size === 0) {
      if (this.isOpen) this.endAfterIdleTime()
      else this.end()
    }
    if (answer instanceof Error) throw answer
    if (answer.failure) throw Object.assign(new Error(answer.failure.message), answer.failure)
    return answer.value
  }

  /**
   * Ends the process at once. Its unfinished pictures fail with `ProcessEnded` as soon as the process is gone. Before
   * that, Windows wouldn't let the next attempt write the same file.
   */
  end(): void {
    this.isOpen = false
    clearTimeout(this.rest)
    this.child.kill('SIGKILL')
  }

  private send(message: string | PictureQuestion): void {
    this.child.send(message, (error) => error && this.failAllWaiting(error))
  }

  private endAfterIdleTime(): void {
    this.child.channel?.unref()
    this.rest = setTimeout(() => this.end(), this.options.restLimit).unref()
  }

  private failAllWaiting(cause: Error): void {
    this.isOpen = false
    clearTimeout(this.rest)
    for (const resolve of this.waiting.values()) resolve(new ProcessEnded(cause, this.hasStarted))
  }
}

/**
 * Calls `act` after the computer has been awake for `ms` milliseconds. A simple timer would also count the time in
 * which it sleeps. Returns a function that stops the timer.
 */
function afterTimeAwake(ms: number, act: () => void): () => void {
  let stepsLeft = 20
  const timer = setInterval(() => {
    if (--stepsLeft > 0) return
    clearInterval(timer)
    act()
  }, ms / stepsLeft)
  return () => clearInterval(timer)
}
