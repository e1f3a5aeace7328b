import { randomUUID } from 'node:crypto'
import { rename, rm, writeFile } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'

/** The new text takes the old one's place whole or not at all. */
export async function replaceFile(path: string, text: string): Promise<void> {
  const temp = `${path}.${process.pid}-${randomUUID()}.tmp`
  try {
    await writeFile(temp, text)
    await renameOnceFree(temp, path)
  } catch (error) {
    await rm(temp, { force: true }).catch(() => {})
    throw error
  }
}

/** On Windows nothing can be renamed while anybody reads it, be it a virus scanner. */
export async function renameOnceFree(from: string, to: string): Promise<void> {
  for (let pauseMs = 5; ; pauseMs *= 2) {
    try {
      return await rename(from, to)
    } catch (error) {
      const { code = '' } = error as NodeJS.ErrnoException
      if (pauseMs > 100 || !['EPERM', 'EACCES', 'EBUSY'].includes(code)) throw error
      await pause(pauseMs)
    }
  }
}
