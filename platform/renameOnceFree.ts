import { readFileSync, renameSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'

/**
 * Renames a file, and tries again if it is in use. For example, Windows refuses to rename a file while a virus scanner
 * reads it.
 */
export async function renameOnceFree(from: string, to: string): Promise<void> {
  for (const pauseMs of PAUSES_MS) {
    try {
      return await rename(from, to)
    } catch (error) {
      if (!isHeld(error)) throw error
      await pause(pauseMs)
    }
  }
  await rename(from, to)
}

export const renameOnceFreeSync = (from: string, to: string): void => onceFreeSync(() => renameSync(from, to))

/** Reads a file, and tries again if another program has locked it. */
export const readOnceFreeSync = (path: string): Buffer => onceFreeSync(() => readFileSync(path))

function onceFreeSync<T>(task: () => T): T {
  for (const pauseMs of PAUSES_MS) {
    try {
      return task()
    } catch (error) {
      if (!isHeld(error)) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pauseMs)
    }
  }
  return task()
}

const PAUSES_MS = [5, 10, 20, 40, 80]

const isHeld = (error: unknown) =>
  ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '')
