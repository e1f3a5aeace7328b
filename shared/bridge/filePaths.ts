import type { HostConnection } from './pageConnection'

declare global {
  var heldFiles: Record<number, File> | undefined
}

let lastHeld = 0

/**
 * Web pages can't read the path of a file that was dropped on them. So the page stores the file in the global
 * `heldFiles` under a number, and the host reads the path through the browser. The path is empty if it can't be read.
 */
export const createGetPathForFile = (connection: HostConnection) => async (file: File) => {
  const held = (lastHeld += 1)
  const files = (globalThis.heldFiles ??= {})
  files[held] = file
  try {
    return (await connection.ask('page.pathOfFile', [held])) as string
  } catch (error) {
    console.warn(`Could not read the path of ${file.name}:`, error)
    return ''
  } finally {
    delete files[held]
  }
}
