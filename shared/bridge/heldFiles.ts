import type { Connection } from './connection'

declare global {
  var heldFiles: Record<number, File> | undefined
}

let lastHeld = 0

/** A browser tells no page where a file lies, but it tells the host, who looks at the file in the page. */
export const pathFinder = (connection: Connection) => async (file: File) => {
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
