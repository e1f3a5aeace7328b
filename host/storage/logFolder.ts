import { chmodSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'

/** The largest number of entries in one log file. */
const MOST_ENTRIES = 100

/**
 * Creates the folder for logs and returns its path, even if this fails: without logs, Orvella can still be used. The
 * folder keeps the name that earlier versions used, so that all logs are in one place.
 */
export function createLogFolder(home: string): string {
  const folder = join(home, '.kelvaro', 'logs')
  try {
    mkdirSync(folder, { recursive: true })
    // Makes the folder private, because logs contain the names of TVs and files. Earlier versions let all users of the
    // computer read them.
    chmodSync(folder, 0o700)
  } catch (error) {
    console.error('[Logs] Could not create the log folder:', error)
  }
  return folder
}

/** The path of the log file for one day (UTC). */
export function logFilePath(folder: string, kind: string, time: number): string {
  return join(folder, `${kind}-${new Date(time).toISOString().slice(0, 10)}.json`)
}

/** The end of a list: at most `count` entries. */
export const lastEntries = <T>(entries: T[], count = MOST_ENTRIES): T[] =>
  entries.slice(Math.max(entries.length - count, 0))

export const serializeLogEntries = (entries: unknown[]): string => JSON.stringify(entries, null, 2)
