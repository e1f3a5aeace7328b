import { execFile, spawn, type ChildProcess, type ExecFileOptions } from 'node:child_process'
import { copyFile, mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import type { Desktop } from '../desktop'
import { EventListeners } from '../events'
import { UPDATE_FAILED_FLAG, type UpdateDescription, type Updater, type UpdaterEvents } from '../updater'
import { downloadUpdateToFile } from './downloadUpdateToFile'
import { isNewerVersion, readLatestRelease, type Release, type UpdateFile } from './feed'
import type { SwapOrder } from './swapCopies'

export interface FeedUpdaterOptions {
  desktop: Pick<Desktop, 'on' | 'quit' | 'version'>
  feed: string
  /** The public key for the developers' signatures, as PEM. */
  publicKey: string
  /** The folder of the running copy. */
  folder: string
  /** The program and script that start the application, as paths inside its folder. */
  command: [program: string, script: string]
  /** The script that replaces the old copy with the new one. */
  swapProgram: string
  limits?: typeof defaultLimits
}

export const defaultLimits = { feedMs: 30_000, silentDownloadMs: 60_000, startMs: 60_000 }

/** Runs a program. On Windows, it doesn't open a console window. */
const run = (program: string, args: string[], options: ExecFileOptions = {}) =>
  promisify(execFile)(program, args, { ...options, encoding: 'utf8', windowsHide: true })

interface Prepared {
  version: string
  file: UpdateFile
}

const readyFileContent = ({ version, file }: Prepared) => JSON.stringify([version, file.sha512])

/** Updates a copy of Orvella that is a plain folder. Its feed of releases is signed by the developers. */
export class FeedUpdater implements Updater {
  private readonly events = new EventListeners<UpdaterEvents>()
  private readonly limits: typeof defaultLimits
  /**
   * The folder in which the new copy is prepared. This folder is next to the old copy, so that the update can be
   * installed by renaming both copies.
   */
  private readonly updateFolder: string
  private found: (UpdateDescription & { file: UpdateFile }) | null = null
  /** The version that is ready to be installed. */
  private ready: string | null = null
  private downloading: Promise<void> | null = null
  private isSwapping = false
  /** The running swap script. It waits for the end of this process. */
  private swap: ChildProcess | null = null

  constructor(private readonly options: FeedUpdaterOptions) {
    this.limits = options.limits ?? defaultLimits
    this.updateFolder = `${options.folder}.update`
    options.desktop.on('will-quit', () => {
      if (!this.ready || this.isSwapping) return
      this.startSwap({ restarts: false }).catch((error: unknown) =>
        console.error('[Updater] The update could not be installed:', error),
      )
    })
    // A copy that started now would run in the folder that is being replaced. So the swap script starts the new
    // version.
    options.desktop.on('launch-while-ending', (event) => {
      if (!this.swap) return
      event.preventDefault()
      this.swap.stdin!.write('restart')
    })
  }

  on<E extends keyof UpdaterEvents>(event: E, listener: (...args: UpdaterEvents[E]) => void): () => void {
    return this.events.on(event, listener)
  }

  checkForUpdates(): Promise<void> {
    return this.runAndReportErrors(async () => {
      this.events.fire('checking-for-update')
      const { file, ...description } = await this.readLatestRelease()
      if (file && isNewerVersion(description.version, this.options.desktop.version)) {
        this.found = { ...description, file }
        const isReady = await this.reusePreparedUpdate(this.found)
        this.events.fire(isReady ? 'update-downloaded' : 'update-available', description)
      } else {
        this.found = null
        await this.clearUpdateFolder()
        this.events.fire('update-not-available', description)
      }
    })
  }

  downloadUpdate(): Promise<void> {
    this.downloading ??= this.runAndReportErrors(() => this.prepareFoundUpdate()).finally(
      () => (this.downloading = null),
    )
    return this.downloading
  }

  quitAndInstall(): void {
    void this.runAndReportErrors(async () => {
      this.isSwapping = true
      try {
        await this.startSwap({ restarts: true })
      } catch (cause) {
        this.isSwapping = false
        // The prepared copy can't be used, so the next download must prepare a new one.
        this.ready = null
        await rm(this.readyFile, { force: true })
        throw new Error("The update couldn't be installed. Try again.", { cause })
      }
      this.options.desktop.quit()
    }).catch(() => {})
  }

  private readLatestRelease(): Promise<Release> {
    const { feed, publicKey } = this.options
    const source = { address: feed, publicKey, timeoutMs: this.limits.feedMs }
    return readLatestRelease(source, `${process.platform}-${process.arch}`)
  }

  private async prepareFoundUpdate(): Promise<void> {
    const { found } = this
    if (!found) throw new Error('There is no update to download. Check for updates first.')
    const { file, ...description } = found
    if (this.ready !== found.version) {
      this.ready = null
      await this.downloadAndPrepareCopy(found.version, file)
      this.ready = found.version
    }
    this.events.fire('update-downloaded', description)
  }

  /**
   * If an earlier run has prepared this update, but hasn't installed it, makes it ready to be installed and returns
   * true. This happens on Windows, which ends programs without asking them when the computer shuts down.
   */
  private async reusePreparedUpdate({ version, file }: Prepared): Promise<boolean> {
    if (this.ready || this.downloading) return false
    const prepared = await readFile(this.readyFile, 'utf8').catch(() => null)
    if (prepared !== readyFileContent({ version, file })) return false
    // Starts the copy as a test, because some of its files may be incomplete after a power failure.
    const works = await this.assertCopyStarts(join(this.updateFolder, 'new'), version).then(
      () => true,
      () => false,
    )
    if (works) this.ready = version
    return works
  }

  /**
   * Deletes the prepared update, because the developers may have withdrawn it. Also deletes what is left of the last
   * installed update.
   */
  private async clearUpdateFolder(): Promise<void> {
    if (this.downloading) return
    this.ready = null
    // On Windows, this fails while the script that has installed the last update is still running. A later check or
    // download then deletes the folder.
    await this.deleteUpdateFolder().catch(() => {})
  }

  /** Deletes the ready file first, so that Orvella never installs a half-deleted update. */
  private async deleteUpdateFolder(): Promise<void> {
    await rm(this.readyFile, { force: true })
    await rm(this.updateFolder, { recursive: true, force: true })
  }

  /**
   * Prepares the new copy, so that only two renames are left to install it. If a step fails, the update folder is
   * deleted.
   */
  private async downloadAndPrepareCopy(version: string, file: UpdateFile): Promise<void> {
    const { updateFolder } = this
    const [archive, copy] = [join(updateFolder, 'archive'), join(updateFolder, 'new')]
    try {
      // The folder may still contain the previous copy of Orvella. On Windows, it can't be deleted while a program in
      // that copy is running, such as the adapter that an AI app has started.
      await this.deleteUpdateFolder().catch(() => {})
      await rm(copy, { recursive: true, force: true })
      await mkdir(copy, { recursive: true }).catch((cause: unknown) => {
        throw new Error(
          `Orvella may not write to ${dirname(updateFolder)}, so it can't update itself there.`,
          {
            cause,
          },
        )
      })
      await downloadUpdateToFile(file, archive, {
        silentMs: this.limits.silentDownloadMs,
        onProgress: (progress) => this.events.fire('download-progress', progress),
      })
      await run('tar', ['-xf', archive, '-C', copy, '--strip-components=1']).catch(throwUnpackingFailed)
      await rm(archive)
      await this.assertCopyStarts(copy, version)
      // The swap script gets its own copy of Node.js, because some systems refuse to move a running program.
      await copyFile(process.execPath, this.swapFiles.runtime).catch(throwUnpackingFailed)
      await copyFile(this.options.swapProgram, this.swapFiles.script)
      await writeFile(this.readyFile, readyFileContent({ version, file }))
    } catch (error) {
      await this.deleteUpdateFolder().catch(() => {})
      throw error
    }
  }

  /** Starts the new copy as a test. Rejects if it doesn't work on this computer. */
  private async assertCopyStarts(copy: string, version: string): Promise<void> {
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

  /** Exists while the update folder contains a complete update. */
  private get readyFile(): string {
    return join(this.updateFolder, 'ready')
  }

  private get swapFiles(): { runtime: string; script: string } {
    return {
      runtime: join(this.updateFolder, basename(process.execPath)),
      script: join(this.updateFolder, 'swapCopies.mjs'),
    }
  }

  /**
   * Starts the swap script, and resolves once the script is waiting for this process to end. The script notices the end
   * because its input closes.
   */
  private async startSwap({ restarts }: Pick<SwapOrder, 'restarts'>): Promise<void> {
    const { folder, command } = this.options
    const { runtime, script } = this.swapFiles
    const failedFlag = UPDATE_FAILED_FLAG
    const order: SwapOrder = { folder, updateFolder: this.updateFolder, command, restarts, failedFlag }
    const swap = spawn(runtime, [script, JSON.stringify(order)], {
      cwd: dirname(folder),
      detached: true,
      stdio: ['pipe', 'pipe', 'ignore'],
    })
    swap.unref()
    await waitUntilStarted(swap)
    this.swap = swap
  }

  private async runAndReportErrors(work: () => Promise<void>): Promise<void> {
    try {
      await work()
    } catch (error) {
      this.events.fire('error', error as Error)
      throw error
    }
  }
}

function throwUnpackingFailed(cause: unknown): never {
  throw new Error("The update couldn't be unpacked. Make room on the disk and try again.", { cause })
}

function waitUntilStarted(swap: ChildProcess): Promise<void> {
  return new Promise((resolve, reject) => {
    swap.stdout!.once('data', () => resolve())
    swap.once('error', reject)
    swap.once('exit', (code) => reject(new Error(`It ended with ${code}`)))
  })
}
