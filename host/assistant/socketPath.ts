import { createHash } from 'node:crypto'
import { posix } from 'node:path'

interface Place {
  platform: NodeJS.Platform
  /** The system's own: a socket's path may have about 100 bytes, and data folders can lie deep. */
  tempDir: string
  login: string
  developmentMode: boolean
  /** The run's data folder where it isn't the usual one. Such a run must not take the place of another. */
  ownDataFolder: string | null
}

/** Where assistants reach this copy: a file, or on Windows a named pipe. */
export function socketPathFor({ platform, tempDir, login, developmentMode, ownDataFolder }: Place): string {
  const mode = developmentMode ? '-dev' : ''
  const run = ownDataFolder ? `-${createHash('sha256').update(ownDataFolder).digest('hex').slice(0, 8)}` : ''
  if (platform === 'win32') {
    const user = login.replace(/[^\w-]/g, '') || 'user'
    return `\\\\.\\pipe\\orvella-assistant${mode}-${user}${run}`
  }
  return posix.join(tempDir, `orvella-assistant${mode}${run}.sock`)
}
