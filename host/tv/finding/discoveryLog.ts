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

/** Every step of a search for TVs, as lines of JSON: why a TV isn't found can't be seen afterwards. */
export class DiscoveryLog {
  private readonly folder: string
  private readonly now: () => number
  private readonly writes = new SerialQueue()
  private unwritten = ''

  constructor(private readonly options: DiscoveryLogOptions) {
    this.folder = createLogFolder(options.home)
    this.now = options.now ?? Date.now
  }

  /** Settles when the record is on disk. Never fails. */
  async logDiscovery(
    message: string,
    data: object | null = null,
    level: 'debug' | 'info' | 'warning' = 'info',
  ): Promise<void> {
    const record = { level, category: CATEGORY, message, data }
    console.log('[TvDiscovery]', record)
    this.options.breadcrumbs.addBreadcrumbWithStorage(record).catch(() => {})
    const timestamp = new Date(this.now()).toISOString()
    this.unwritten += `${JSON.stringify({ timestamp, ...record })}\n`
    await this.writes.run(() => this.write(timestamp.slice(0, 10)))
  }

  /** A scan leaves hundreds of records in one moment; they go out together. */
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
