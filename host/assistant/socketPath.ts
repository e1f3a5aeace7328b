import { createHash } from 'node:crypto'
import { posix } from 'node:path'

interface Place {
  platform: NodeJS.Platform
  /** The folder for the socket file. Not the data folder, because a socket's path may have only about 100 bytes. */
  tempDir: string
  login: string
  developmentMode: boolean
  /**
   * The data folder, or null if it is the default one. The socket's path depends on it, so that copies of Orvella with
   * different data folders don't share a socket.
   */
  ownDataFolder: string | null
}

/** The address at which AI apps reach this copy of Orvella: a socket file, or on Windows a named pipe. */
export function socketPathFor({ platform, tempDir, login, developmentMode, ownDataFolder }: Place): string {
  const mode = developmentMode ? '-dev' : ''
  const run = ownDataFolder ? `-${createHash('sha256').update(ownDataFolder).digest('hex').slice(0, 8)}` : ''
  if (platform === 'win32') {
    const user = login.replace(/[^\w-]/g, '') || 'user'
    return `\\\\.\\pipe\\orvella-assistant${mode}-${user}${run}`
  }
  return posix.join(tempDir, `orvella-assistant${mode}${run}.sock`)
}
