import { readFileSync, renameSync } from 'node:fs'
import { readFile, rename } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'

/**
 * Renames a file or folder. Keeps trying for three seconds if it is in use: for example, Windows refuses to rename a
 * file while a virus scanner or the program of a cloud folder reads it.
 */
export const renameWithRetries = (from: string, to: string): Promise<void> =>
  retryWhileInUse(() => rename(from, to))

/** Reads a text file. Keeps trying for three seconds if another program, such as a backup, has locked it. */
export const readTextWithRetries = (path: string): Promise<string> =>
  retryWhileInUse(() => readFile(path, 'utf8'))

async function retryWhileInUse<T>(task: () => Promise<T>): Promise<T> {
  for (const pauseMs of LONG_PAUSES_MS) {
    try {
      return await task()
    } catch (error) {
      if (!isFileInUse(error)) throw error
      await pause(pauseMs)
    }
  }
  return task()
}

/** Like `renameWithRetries`, but gives up after a fifth of a second, because the whole process waits meanwhile. */
export const renameWithRetriesSync = (from: string, to: string): void =>
  retryWhileInUseSync(() => renameSync(from, to))

/**
 * Like `readTextWithRetries`, but the whole process waits meanwhile. It is worth this wait, because some callers treat
 * an unreadable file as a missing one.
 */
export const readWithRetriesSync = (path: string): Buffer =>
  retryWhileInUseSync(() => readFileSync(path), LONG_PAUSES_MS)

function retryWhileInUseSync<T>(task: () => T, pauses = PAUSES_MS): T {
  for (const pauseMs of pauses) {
    try {
      return task()
    } catch (error) {
      if (!isFileInUse(error)) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pauseMs)
    }
  }
  return task()
}

const PAUSES_MS = [5, 10, 20, 40, 80]
const LONG_PAUSES_MS = [...PAUSES_MS, 200, 400, 800, 1600]

const isFileInUse = (error: unknown) =>
  ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '')
