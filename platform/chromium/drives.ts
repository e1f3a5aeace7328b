import { spawn } from 'node:child_process'
import type { PlatformName } from '../desktop'

const PATIENCE_MS = 1000
const ROOTS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `${letter}:\\`)

const ASK = `
  for (const root of process.argv.slice(1)) {
    require('fs').access(root, (error) => error || console.log(root))
  }
`

/**
 * The drives of Windows that answer within a second. A network drive that is away can take half a minute. In our own
 * process, a few of them would hold up everything that reads a file, so another process asks them.
 */
export function answeringDrives(
  platform: PlatformName,
  roots = ROOTS,
  patienceMs = PATIENCE_MS,
): Promise<string[]> {
  if (platform !== 'win32') return Promise.resolve([])
  return new Promise((resolve) => {
    const child = spawn(process.execPath, ['-e', ASK, ...roots], {
      // One thread for each drive.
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
