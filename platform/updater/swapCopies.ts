import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { moveContents } from './moveContents'

// This script replaces the installed copy of Orvella by a new one. It runs as a process of its own, which waits until
// Orvella has ended.

export interface SwapOrder {
  folder: string
  /** Contains the new copy. The old copy is moved here too, and deleted after the swap. */
  updateFolder: string
  command: [program: string, script: string]
  restarts: boolean
  /**
   * The argument that the old copy gets when it is started again after a failed installation. It is passed to this
   * script, because an import would make the build split the script into two files, and only one file is copied to the
   * update folder.
   */
  failedFlag: string
}

const TRIES = 100
const TRIES_AS_A_WHOLE = 30
const TRY_AGAIN_MS = 100

const { folder, updateFolder, command, failedFlag, ...order } = JSON.parse(process.argv[2]!) as SwapOrder
const [newCopy, oldCopy] = [join(updateFolder, 'new'), join(updateFolder, `old-${process.pid}`)]

// Writing to stdout fails if the application has already ended. Nobody needs the text then, so the error is ignored.
process.stdout.on('error', () => {})
process.stdout.write('waiting\n')
let { restarts } = order
// The application writes to this script if the user has started it again while it was ending. The application must then
// start again after the swap.
process.stdin.on('data', () => (restarts = true))
await once(process.stdin, 'close')

// This file marks a complete update. It is deleted first, so that Orvella never installs what an interrupted swap has
// left behind.
rmSync(join(updateFolder, 'ready'), { force: true })

let isInstalled = false
// The names of the application's own files and folders. Everything else in `folder` stays there, because users may keep
// their photos in it.
let ownNames: readonly string[] = []
try {
  ownNames = readdirSync(newCopy)
  await moveWithRetries(folder, oldCopy)
  await moveWithRetries(newCopy, folder)
  isInstalled = true
} catch (error) {
  // Some or all files of the old copy may already have been moved, so they are moved back.
  if (existsSync(oldCopy)) await moveWithRetries(oldCopy, folder)
  throw error
} finally {
  // The user expects a restart, so this starts the copy that is there now, even if it is still the old one.
  if (restarts) {
    const [program, script] = command
    const args = [join(folder, script), ...(isInstalled ? [] : [failedFlag])]
    spawn(join(folder, program), args, { detached: true, stdio: 'ignore' }).unref()
  }
  // Keeps `updateFolder` if `folder` has no application: `updateFolder` then contains the only copies that are left.
  if (existsSync(join(folder, command[1]))) removeQuietly(updateFolder)
}

/**
 * Renames a folder. Tries again for ten seconds, because an ending process or a virus scanner may still use its files.
 * After three seconds, it moves the folder's contents instead, because Windows doesn't rename a folder while a program
 * in it is running. If a folder also contains other files, such as the user's photos, it moves the contents at once.
 */
async function moveWithRetries(from: string, to: string): Promise<void> {
  const isOwn = (name: string) => ownNames.includes(name)
  const hasOnlyOwn = [from, to].every((path) => !existsSync(path) || readdirSync(path).every(isOwn))
  for (let tries = 1; ; tries++) {
    try {
      return hasOnlyOwn && tries < TRIES_AS_A_WHOLE
        ? renameSync(from, to)
        : moveContents(from, to, renameSync, isOwn)
    } catch (error) {
      const isGone = (error as NodeJS.ErrnoException).code === 'ENOENT'
      if (isGone || tries === TRIES) throw error
      await setTimeout(TRY_AGAIN_MS)
    }
  }
}

/** Deletes a folder. On Windows, this fails while a program in it is running. Orvella then deletes the folder later. */
function removeQuietly(path: string): void {
  try {
    rmSync(path, { recursive: true, force: true })
  } catch (error) {
    console.error(error)
  }
}
