import { randomUUID } from 'node:crypto'
import { closeSync, openSync, renameSync, rmSync } from 'node:fs'
import { rename, rm, writeFile } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'

/** The new content takes the old one's place whole or not at all. */
export async function replaceFile(path: string, content: string | Uint8Array): Promise<void> {
  const temp = `${path}.${process.pid}-${randomUUID()}.tmp`
  try {
    await writeFile(temp, content)
    await renameOnceFree(temp, path)
  } catch (error) {
    await rm(temp, { force: true }).catch(() => {})
    throw error
  }
}

/** The same within its call, and for its user's eyes only. `write` puts the new content into the open file. */
export function replaceFileSync(path: string, temp: string, write: (file: number) => void): void {
  try {
    const file = openSync(temp, 'w', 0o600)
    try {
      write(file)
    } finally {
      closeSync(file)
    }
    renameOnceFreeSync(temp, path)
  } catch (error) {
    rmSync(temp, { force: true })
    throw error
  }
}

/** On Windows nothing can be renamed while anybody reads it, be it a virus scanner. */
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

export function renameOnceFreeSync(from: string, to: string): void {
  for (const pauseMs of PAUSES_MS) {
    try {
      return renameSync(from, to)
    } catch (error) {
      if (!isHeld(error)) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pauseMs)
    }
  }
  renameSync(from, to)
}

const PAUSES_MS = [5, 10, 20, 40, 80]

const isHeld = (error: unknown) =>
  ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '')
