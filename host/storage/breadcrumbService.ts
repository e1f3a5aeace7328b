import { writeFileSync } from 'node:fs'
import { createLogFolder, logFilePath, serializeLogEntries, lastEntries } from './logFolder'
import { toLoggable } from './toLoggable'

export type BreadcrumbLevel = 'debug' | 'info' | 'warning' | 'error' | 'fatal'

export interface Breadcrumb {
  message: string
  level: BreadcrumbLevel
  category: string
  data?: unknown
}

export interface StoredBreadcrumb extends Breadcrumb {
  timestamp: string
  platform: string
  arch: string
}

export interface BreadcrumbOptions {
  home: string
  now?: () => number
  atExit?: (task: () => void) => void
}

/** The shortest time between two writes of the file. */
const PAUSE_MS = 100

const SYMBOLS: Record<BreadcrumbLevel, string> = {
  debug: '·',
  info: 'ℹ',
  warning: '⚠',
  error: '✖',
  fatal: '☠',
}

/**
 * Records recent events (breadcrumbs) for error reports. A network scan causes hundreds of events per second, so
 * several events are written to the file together, and the last ones when the process exits.
 */
export class BreadcrumbService {
  private readonly folder: string
  private readonly now: () => number
  private trail: StoredBreadcrumb[] = []
  private unsaved = false
  private pause: NodeJS.Timeout | null = null

  constructor({ home, now = Date.now, atExit = (task) => process.once('exit', task) }: BreadcrumbOptions) {
    this.folder = createLogFolder(home)
    this.now = now
    atExit(() => this.save())
  }

  async addBreadcrumbWithStorage(breadcrumb: Breadcrumb): Promise<StoredBreadcrumb> {
    const stored: StoredBreadcrumb = {
      ...(toLoggable(breadcrumb) as Breadcrumb),
      timestamp: new Date(this.now()).toISOString(),
      platform: process.platform,
      arch: process.arch,
    }
    this.trail = lastEntries([...this.trail, stored])
    console.log(`${SYMBOLS[stored.level] ?? SYMBOLS.info} [${stored.category}] ${stored.message}`)
    if (stored.data != null) console.log('  ', stored.data)
    this.unsaved = true
    if (!this.pause) this.saveAndPause()
    return stored
  }

  /** The last 20 events of this run, the newest last. */
  getLatestBreadcrumbs(): StoredBreadcrumb[] {
    return lastEntries(this.trail, 20)
  }

  private saveAndPause(): void {
    this.save()
    this.pause = setTimeout(() => {
      this.pause = null
      if (this.unsaved) this.saveAndPause()
    }, PAUSE_MS).unref()
  }

  private save(): void {
    if (!this.unsaved) return
    this.unsaved = false
    try {
      writeFileSync(logFilePath(this.folder, 'breadcrumbs', this.now()), serializeLogEntries(this.trail))
    } catch (error) {
      console.error('[Logs] Could not write the breadcrumbs:', error)
    }
  }
}
