import { spawn } from 'node:child_process'
import type { PlatformName } from '../../desktop'

const PATIENCE_MS = 1000
const DRIVES = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `${letter}:\\`)

const ASK = `
  for (const path of process.argv.slice(1)) {
    require('fs').access(path, (error) => error || console.log(path))
  }
`

/** Returns the drives of a Windows computer that answer within a second. On other systems, the list is empty. */
export const findReachableWindowsDrives = (
  platform: PlatformName,
  drives = DRIVES,
  patienceMs = PATIENCE_MS,
): Promise<string[]> => (platform === 'win32' ? findReachablePaths(drives, patienceMs) : Promise.resolve([]))

/**
 * Returns those of the `paths` that exist and answer in time. A disconnected network drive can take half a minute, and
 * a few of them would block all file access of this process. So a child process checks them.
 */
export function findReachablePaths(paths: readonly string[], patienceMs = PATIENCE_MS): Promise<string[]> {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, ['-e', ASK, ...paths], {
      // Gives each path its own thread, so that a slow drive doesn't delay the others.
      env: { ...process.env, UV_THREADPOOL_SIZE: String(paths.length) },
      stdio: ['ignore', 'pipe', 'ignore'],
      windowsHide: true,
    })
    let answers = ''
    child.stdout.on('data', (text: Buffer) => (answers += text.toString()))
    const finish = () => {
      clearTimeout(timer)
      child.kill()
      resolve(paths.filter((path) => answers.split(/\r?\n/).includes(path)))
    }
    const timer = setTimeout(finish, patienceMs)
    child.on('close', finish)
    child.on('error', finish)
  })
}
