/*
 * Turns errors and events into JSON entries and keeps them in log files. The capture methods build
 * an entry, print it and hand it to `append`, which reads the day's file, adds the entry and
 * writes the whole file again. Reading joins the files of several days, sorts their entries by
 * timestamp and keeps the newest. No entries stay in memory between calls, and all file access is
 * synchronous, so two calls in one process can't mix their changes.
 */
import { existsSync, readdirSync, readFileSync, statSync, unlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { TvRecord } from '../../shared/bridge/tv'
import { createLogFolder, logFilePath, serializeLogEntries, lastEntries } from './logFolder'
import { toLoggable } from './toLoggable'

export type ErrorLogKind = 'tv-connection-errors' | 'general-errors' | 'scheduler-events'

interface LogContext {
  platform: string
  arch: string
  nodeVersion: string
  [member: string]: unknown
}

export interface TvConnectionErrorEntry {
  timestamp: string
  errorMessage: string
  errorType: string
  /**
   * Unknown parts are null, because JSON leaves out members that are undefined.
   */
  tv: {
    name: string | null
    ip: string | null
    model: string | null
    wsUrl: string | null
    deviceInfo: unknown
  }
  context: LogContext
}

export interface GeneralErrorEntry {
  timestamp: string
  message: string
  stack: string | null
  context: LogContext
}

const DAY_MS = 24 * 60 * 60 * 1000
const KEPT_MS = 7 * DAY_MS

/**
 * Logs errors and events for later reports, in one file for each kind and day. Each file keeps its newest 100 entries.
 * Never throws.
 */
export class ErrorLogService {
  private readonly folder: string
  private readonly now: () => number

  constructor({ home, now = Date.now }: { home: string; now?: () => number }) {
    this.folder = createLogFolder(home)
    this.now = now
    this.clearOldLogs()
  }

  captureTvConnectionError(
    errorMessage: string,
    errorType: string,
    tv: (Partial<TvRecord> & { wsUrl?: string | null }) | null,
    additionalContext: Record<string, unknown> = {},
  ): TvConnectionErrorEntry {
    const entry = toLoggable({
      timestamp: this.timestamp(),
      errorMessage,
      errorType,
      tv: {
        name: tv?.name ?? null,
        ip: tv?.ip ?? null,
        model: tv?.modelName ?? null,
        wsUrl: tv?.wsUrl ?? null,
        deviceInfo: tv?.deviceInfo ?? null,
      },
      context: contextWith(additionalContext),
    }) as TvConnectionErrorEntry
    console.error(
      [
        '── TV connection error ──',
        `  Type: ${entry.errorType}`,
        `  Message: ${entry.errorMessage}`,
        `  TV: ${entry.tv.name ?? 'Unknown'} (${entry.tv.ip ?? 'Unknown'})`,
      ].join('\n'),
      toLoggable(additionalContext),
    )
    this.append('tv-connection-errors', entry)
    return entry
  }

  /** Logs an error. `context.scope` is the name of the operation that failed. */
  captureError(error: unknown, context: Record<string, unknown> = {}): GeneralErrorEntry {
    // Anything can be thrown: the text 'timeout' becomes the message itself, with null as its
    // stack.
    const { message, stack } = error instanceof Error ? error : { message: String(error), stack: null }
    const entry = toLoggable({
      timestamp: this.timestamp(),
      message,
      stack: stack ?? null,
      context: contextWith(context),
    }) as GeneralErrorEntry
    console.error('[Error]', entry.stack ?? entry.message, toLoggable(context))
    this.append('general-errors', entry)
    return entry
  }

  /** Appends an entry to today's log of this kind. It needs a `timestamp`, by which `getRecentErrors` sorts. */
  writeToLogFile(kind: ErrorLogKind, data: unknown): void {
    this.append(kind, toLoggable(data))
  }

  /** Returns the newest `count` entries of the last `days` days, sorted from old to new. */
  getRecentErrors(kind: ErrorLogKind = 'general-errors', count = 10, days = 3): unknown[] {
    try {
      const entries: unknown[] = []
      // 0, NaN and negative numbers count as 1, which is today's file alone; 2.5 reads three
      // files.
      for (let day = 0; day < Math.max(Number(days) || 1, 1); day++) {
        entries.push(...readEntries(logFilePath(this.folder, kind, this.now() - day * DAY_MS)))
      }
      // Today's file was added first, so the joined list isn't in order until it is sorted.
      return lastEntries(entries.sort(byTimestamp), count)
    } catch (error) {
      console.error('[Logs] Could not read the recent errors:', error)
      return []
    }
  }

  /** Deletes the log files that nothing was written to for a week. */
  private clearOldLogs(): void {
    try {
      for (const name of readdirSync(this.folder)) {
        const file = join(this.folder, name)
        // The age counts from the last write, and a file of exactly seven days stays. The folder
        // is listed whole, so old files that other services keep in it are removed too.
        if (this.now() - statSync(file).mtimeMs <= KEPT_MS) continue
        unlinkSync(file)
        console.log(`[Logs] Removed the old ${name}`)
      }
    } catch (error) {
      console.error('[Logs] Could not clear old logs:', error)
    }
  }

  private append(kind: ErrorLogKind, entry: unknown): void {
    try {
      // The time is read again here, so an entry made just before midnight can land in the next
      // day's file. `getRecentErrors` sorts by timestamp, so it still finds its place.
      const file = logFilePath(this.folder, kind, this.now())
      writeFileSync(file, serializeLogEntries(lastEntries([...readEntries(file), entry])))
    } catch (error) {
      console.error(`[Logs] Could not write to ${kind}:`, error)
    }
  }

  private timestamp(): string {
    return new Date(this.now()).toISOString()
  }
}

/**
 * The caller's members come last, so a `platform` in the context replaces the one of the process.
 */
const contextWith = (context: Record<string, unknown>): LogContext => ({
  platform: process.platform,
  arch: process.arch,
  nodeVersion: process.version,
  ...context,
})

/** Returns an empty list for a damaged file, so the next entry replaces the file. */
function readEntries(file: string): unknown[] {
  // This is normal before the first entry of a day, so there is no warning.
  if (!existsSync(file)) return []
  try {
    const entries: unknown = JSON.parse(readFileSync(file, 'utf8'))
    if (Array.isArray(entries)) return entries
    console.warn(`[Logs] ${file} holds no list`)
  } catch (error) {
    console.warn(`[Logs] ${file} can't be read:`, error)
  }
  return []
}

/**
 * Timestamps from `toISOString` are in UTC and equally long, so comparing them as text gives their
 * order in time.
 */
function byTimestamp(left: unknown, right: unknown): number {
  const [first, second] = [timestampOf(left), timestampOf(right)]
  return first < second ? -1 : first > second ? 1 : 0
}

/**
 * An entry without a timestamp, even null, gets an empty text. It sorts before the dated ones and
 * is cut first.
 */
const timestampOf = (entry: unknown): string =>
  String((entry as { timestamp?: unknown } | null)?.timestamp ?? '')
