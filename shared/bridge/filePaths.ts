import type { HostConnection } from './pageConnection'

declare global {
  var heldFiles: Record<number, File> | undefined
}

let lastHeld = 0

/** A page can't see the path of a file. So it holds the file under a number, and the host finds out the path. */
export const createPathFinder = (connection: HostConnection) => async (file: File) => {
  const held = (lastHeld += 1)
  const files = (globalThis.heldFiles ??= {})
  files[held] = file
  try {
    return (await connection.ask('page.pathOfFile', [held])) as string
  } catch (error) {
    console.warn(`Nobody knows where ${file.name} lies:`, error)
    return ''
  } finally {
    delete files[held]
  }
}
