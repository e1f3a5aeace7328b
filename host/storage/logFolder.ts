import { chmodSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'

/** Logs keep at most this many entries a file. */
const MOST_ENTRIES = 100

/** The logs stay where every version of the application has looked for them. */
export function createLogFolder(home: string): string {
  const folder = join(home, '.kelvaro', 'logs')
  try {
    mkdirSync(folder, { recursive: true })
    // Logs name TVs, files and addresses. Earlier versions let everybody on the computer read them.
    chmodSync(folder, 0o700)
  } catch (error) {
    console.error('[Logs] Could not create the log folder:', error)
  }
  return folder
}

/** A log's file of one day, by the UTC date. */
export function logFile(folder: string, kind: string, time: number): string {
  return join(folder, `${kind}-${new Date(time).toISOString().slice(0, 10)}.json`)
}

export const newest = <T>(entries: T[], count = MOST_ENTRIES): T[] =>
  entries.slice(Math.max(entries.length - count, 0))

export const logText = (entries: unknown[]): string => JSON.stringify(entries, null, 2)
