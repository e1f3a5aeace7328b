import { spawn } from 'node:child_process'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { PlatformName } from '../../desktop'
import { existingNodePath } from '../../nodeProgram'
import type { Folder } from './overlay/messages'

const PATIENCE_MS = 1000
/** The time limit for starting the child process, which can take seconds on a slow or busy computer. */
const START_MS = 10_000
const DRIVES = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `${letter}:\\`)

const CHECK_PATHS_SCRIPT = `
  console.log('started')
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

/** The folders in which a Mac or a Linux desktop has memory cards and external drives. */
const mountFolders = (platform: PlatformName): string[] =>
  platform === 'darwin'
    ? ['/Volumes']
    : platform === 'linux'
      ? ['/media', '/run/media'].map((folder) => join(folder, process.env.USER ?? ''))
      : []

/**
 * Returns the memory cards and external drives of a Mac or a Linux computer, including network drives, even if they are
 * disconnected. File dialogs offer them, because few users know in which folder they are.
 */
export async function findMountedDrives(
  platform: PlatformName,
  folders = mountFolders(platform),
): Promise<Folder['places']> {
  const found = await Promise.all(
    folders.map((folder) => readdir(folder, { withFileTypes: true }).catch(() => [])),
  )
  // Leaves out a Mac's own disk, which is a link, and the folders of its backups.
  const drives = found.flat().filter((one) => one.isDirectory() && !/^(\.|com\.apple\.)/.test(one.name))
  return drives.map(({ parentPath, name }) => ({ name, path: join(parentPath, name) }))
}

/**
 * Returns those of the `paths` that exist and answer in time. A disconnected network drive can take half a minute, and
 * a few of them would block all file access of this process. So a child process checks them.
 */
export function findReachablePaths(paths: readonly string[], patienceMs = PATIENCE_MS): Promise<string[]> {
  return new Promise((resolve) => {
    const child = spawn(existingNodePath(), ['-e', CHECK_PATHS_SCRIPT, ...paths], {
      // Gives each path its own thread, so that a slow drive doesn't delay the others.
      env: { ...process.env, UV_THREADPOOL_SIZE: String(paths.length) },
      stdio: ['ignore', 'pipe', 'ignore'],
      windowsHide: true,
    })
    let answers = ''
    child.stdout.on('data', (text: Buffer) => (answers += text.toString()))
    child.stdout.once('data', () => {
      clearTimeout(timer)
      timer = setTimeout(finish, patienceMs)
    })
    const finish = () => {
      clearTimeout(timer)
      child.kill()
      resolve(paths.filter((path) => answers.split(/\r?\n/).includes(path)))
    }
    let timer = setTimeout(finish, START_MS)
    child.on('close', finish)
    child.on('error', finish)
  })
}
