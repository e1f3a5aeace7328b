import { spawn } from 'node:child_process'
import type { PlatformName } from '../../desktop'

const PATIENCE_MS = 1000
const ROOTS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `${letter}:\\`)

const ASK = `
  for (const root of process.argv.slice(1)) {
    require('fs').access(root, (error) => error || console.log(root))
  }
`

/**
 * Returns the drives on Windows that answer within a second. A disconnected network drive can take half a minute, and a
 * few of them would block all file access of this process. So a child process checks them.
 */
export function findReachableDrives(
  platform: PlatformName,
  roots = ROOTS,
  patienceMs = PATIENCE_MS,
): Promise<string[]> {
  if (platform !== 'win32') return Promise.resolve([])
  return new Promise((resolve) => {
    const child = spawn(process.execPath, ['-e', ASK, ...roots], {
      // Gives each drive its own thread, so that a slow drive doesn't delay the others.
      env: { ...process.env, UV_THREADPOOL_SIZE: String(roots.length) },
      stdio: ['ignore', 'pipe', 'ignore'],
      windowsHide: true,
    })
    let answers = ''
    child.stdout.on('data', (text: Buffer) => (answers += text.toString()))
    const finish = () => {
      clearTimeout(timer)
      child.kill()
      resolve(roots.filter((root) => answers.split(/\r?\n/).includes(root)))
    }
    const timer = setTimeout(finish, patienceMs)
    child.on('close', finish)
    child.on('error', finish)
  })
}
