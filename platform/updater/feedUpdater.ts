import { execFile, spawn, type ChildProcess } from 'node:child_process'
import { copyFile, mkdir, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import type { Desktop } from '../desktop'
import { EventListeners } from '../events'
import type { UpdateDescription, Updater, UpdaterEvents } from '../updater'
import { download } from './download'
import { isHigher, readFeed, type Release, type UpdateFile } from './feed'
import type { SwapOrder } from './swapCopies'

export interface FeedUpdaterOptions {
  desktop: Pick<Desktop, 'on' | 'quit' | 'version'>
  feed: string
  /** Of the makers' signatures, as PEM. */
  publicKey: string
  /** The folder of the running copy. */
  folder: string
  /** Program and script that start a copy, inside its folder. */
  command: [program: string, script: string]
  /** The program that puts a new copy in the old one's place. */
  swapProgram: string
  limits?: typeof defaultLimits
}

export const defaultLimits = { feedMs: 30_000, silentDownloadMs: 60_000, startMs: 60_000 }

const run = promisify(execFile)

/** Updates a copy that lies in one folder, by a feed that its makers sign. */
export class FeedUpdater implements Updater {
  private readonly events = new EventListeners<UpdaterEvents>()
  private readonly limits: typeof defaultLimits
  /** Lies beside the copy, so that renaming is enough to put the new one in its place. */
  private readonly workshop: string
  private found: (UpdateDescription & { file: UpdateFile }) | null = null
  /** The version that is ready to take the old one's place. */
  private ready: string | null = null
  private downloading: Promise<void> | null = null
  private isSwapping = false

  constructor(private readonly options: FeedUpdaterOptions) {
    this.limits = options.limits ?? defaultLimits
    this.workshop = `${options.folder}.update`
    options.desktop.on('will-quit', () => {
      if (!this.ready || this.isSwapping) return
      this.startSwap({ restarts: false }).catch((error: unknown) =>
        console.error('[Updater] The update could not be installed:', error),
      )
    })
  }

  on<E extends keyof UpdaterEvents>(event: E, listener: (...args: UpdaterEvents[E]) => void): () => void {
    return this.events.on(event, listener)
  }

  checkForUpdates(): Promise<void> {
    return this.reporting(async () => {
      this.events.fire('checking-for-update')
      const { file, ...description } = await this.readFeed()
      if (file && isHigher(description.version, this.options.desktop.version)) {
        this.found = { ...description, file }
        this.events.fire('update-available', description)
      } else {
        this.found = null
        await this.clearWorkshop()
        this.events.fire('update-not-available', description)
      }
    })
  }

  downloadUpdate(): Promise<void> {
    this.downloading ??= this.reporting(() => this.fetchFound()).finally(() => (this.downloading = null))
    return this.downloading
  }

  quitAndInstall(): void {
    void this.reporting(async () => {
      this.isSwapping = true
      try {
        await this.startSwap({ restarts: true })
      } catch (cause) {
        this.isSwapping = false
        // What was prepared is of no use. The next download prepares it anew.
        this.ready = null
        throw new Error("The update couldn't be installed. Try again.", { cause })
      }
      this.options.desktop.quit()
    }).catch(() => {})
  }

  private readFeed(): Promise<Release> {
    const { feed, publicKey } = this.options
    const source = { address: feed, publicKey, timeoutMs: this.limits.feedMs }
    return readFeed(source, `${process.platform}-${process.arch}`)
  }

  private async fetchFound(): Promise<void> {
    const { found } = this
    if (!found) throw new Error('There is no update to download. Check for updates first.')
    const { file, ...description } = found
    if (this.ready !== found.version) {
      this.ready = null
      await this.prepare(found.version, file)
      this.ready = found.version
    }
    this.events.fire('update-downloaded', description)
  }

  /** What lies ready may have been taken back by the makers, or left behind by an earlier run. */
  private async clearWorkshop(): Promise<void> {
    if (this.downloading) return
    this.ready = null
    // The program that has put this copy in its place may still be ending in there. Then it goes the next time.
    await rm(this.workshop, { recursive: true, force: true }).catch(() => {})
  }

  /** Afterwards nothing is left to do but two renames. What fails leaves nothing behind. */
  private async prepare(version: string, file: UpdateFile): Promise<void> {
    const { workshop } = this
    const [archive, copy] = [join(workshop, 'archive'), join(workshop, 'new')]
    try {
      await rm(workshop, { recursive: true, force: true })
      await mkdir(copy, { recursive: true }).catch((cause: unknown) => {
        throw new Error(`Orvella may not write to ${dirname(workshop)}, so it can't update itself there.`, {
          cause,
        })
      })
      await download(file, archive, {
        silentMs: this.limits.silentDownloadMs,
        onProgress: (progress) => this.events.fire('download-progress', progress),
      })
      await run('tar', ['-xf', archive, '-C', copy, '--strip-components=1']).catch((cause: unknown) => {
        throw new Error("The update couldn't be unpacked. Make room on the disk and try again.", { cause })
      })
      await rm(archive)
      await this.tryCopy(copy, version)
      // A system may refuse to move a program that runs, so the swap runs on a copy of its own.
      await copyFile(process.execPath, this.swapFiles.runtime)
      await copyFile(this.options.swapProgram, this.swapFiles.script)
    } catch (error) {
      await rm(workshop, { recursive: true, force: true }).catch(() => {})
      throw error
    }
  }

  /** A copy that doesn't start here must not take the place of one that does. */
  private async tryCopy(copy: string, version: string): Promise<void> {
    const [program, script] = this.options.command
    const { stdout } = await run(join(copy, program), [join(copy, script)], {
      env: { ...process.env, ORVELLA_SMOKE_TEST: '1' },
      timeout: this.limits.startMs,
    }).catch((cause: unknown) => {
      throw new Error("The new version doesn't start on this computer.", { cause })
    })
    if (!stdout.includes(`ORVELLA_SMOKE_OK ${version}`)) {
      throw new Error('The downloaded update holds another version than it says.')
    }
  }

  private get swapFiles(): { runtime: string; script: string } {
    return {
      runtime: join(this.workshop, basename(process.execPath)),
      script: join(this.workshop, 'swapCopies.mjs'),
    }
  }

  /** Settles once it waits for the end of this process, in which its input closes. */
  private async startSwap({ restarts }: Pick<SwapOrder, 'restarts'>): Promise<void> {
    const { folder, command } = this.options
    const { runtime, script } = this.swapFiles
    const order: SwapOrder = { folder, workshop: this.workshop, command, restarts }
    const swap = spawn(runtime, [script, JSON.stringify(order)], {
      cwd: dirname(folder),
      detached: true,
      stdio: ['pipe', 'pipe', 'ignore'],
    })
    swap.unref()
    await hasBegun(swap)
  }

  private async reporting(work: () => Promise<void>): Promise<void> {
    try {
      await work()
    } catch (error) {
      this.events.fire('error', error as Error)
      throw error
    }
  }
}

function hasBegun(swap: ChildProcess): Promise<void> {
  return new Promise((resolve, reject) => {
    swap.stdout!.once('data', () => resolve())
    swap.once('error', reject)
    swap.once('exit', (code) => reject(new Error(`It ended with ${code}`)))
  })
}
