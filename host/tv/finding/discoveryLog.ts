import { appendFile } from 'node:fs/promises'
import { join } from 'node:path'
import { SerialQueue } from '../../../shared/serialQueue'
import type { BreadcrumbService } from '../../storage/breadcrumbService'
import { createLogFolder } from '../../storage/logFolder'

const CATEGORY = 'tv-discovery'

export interface DiscoveryLogOptions {
  home: string
  breadcrumbs: Pick<BreadcrumbService, 'addBreadcrumbWithStorage'>
  now?: () => number
}

/** Writes each step of a search to a log file, as lines of JSON, to find out later why a TV wasn't found. */
export class DiscoveryLog {
  private readonly folder: string
  private readonly now: () => number
  private readonly writes = new SerialQueue()
  private unwritten = ''

  constructor(private readonly options: DiscoveryLogOptions) {
    this.folder = createLogFolder(options.home)
    this.now = options.now ?? Date.now
  }

  /** Logs a step of a search, and adds a breadcrumb. Resolves when writing has ended or failed. Never rejects. */
  async logDiscovery(
    message: string,
    data: object | null = null,
    level: 'debug' | 'info' | 'warning' = 'info',
  ): Promise<void> {
    const record = { level, category: CATEGORY, message, data }
    this.options.breadcrumbs.addBreadcrumbWithStorage(record).catch(() => {})
    const timestamp = new Date(this.now()).toISOString()
    this.unwritten += `${JSON.stringify({ timestamp, ...record })}\n`
    await this.writes.run(() => this.write(timestamp.slice(0, 10)))
  }

  /** Writes all waiting records together, because a scan creates hundreds at once. */
  private async write(day: string): Promise<void> {
    const lines = this.unwritten
    if (!lines) return
    this.unwritten = ''
    try {
      await appendFile(join(this.folder, `${CATEGORY}-${day}.jsonl`), lines)
    } catch (error) {
      console.error('[TvDiscovery] Failed to write discovery log:', error)
    }
  }
}
