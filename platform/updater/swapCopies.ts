import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'

export interface SwapOrder {
  folder: string
  /** Contains the new copy, and the old one while they are exchanged. */
  updateFolder: string
  command: [program: string, script: string]
  restarts: boolean
}

const TRIES = 100
const TRY_AGAIN_MS = 100

const { folder, updateFolder, command, restarts } = JSON.parse(process.argv[2]!) as SwapOrder
const [newCopy, oldCopy] = [join(updateFolder, 'new'), join(updateFolder, 'old')]

// The application may have ended already. Then writing fails, which doesn't matter, because nobody reads the text.
process.stdout.on('error', () => {})
process.stdout.write('waiting\n')
process.stdin.resume()
await once(process.stdin, 'close')

try {
  await moveOnceFree(folder, oldCopy)
  try {
    await moveOnceFree(newCopy, folder)
  } catch (error) {
    renameSync(oldCopy, folder)
    throw error
  }
} finally {
  // The user expects a restart, so this starts the copy that is there now, even if it is still the old one.
  if (restarts) {
    const [program, script] = command
    spawn(join(folder, program), [join(folder, script)], { detached: true, stdio: 'ignore' }).unref()
  }
  // Keeps `updateFolder` if `folder` is missing, because it then contains the only copies that are left.
  if (existsSync(folder)) rmSync(updateFolder, { recursive: true, force: true })
}

/** Renames a folder, and tries again for ten seconds: an ending process or a virus scanner may still use its files. */
async function moveOnceFree(from: string, to: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      return renameSync(from, to)
    } catch (error) {
      const isGone = (error as NodeJS.ErrnoException).code === 'ENOENT'
      if (isGone || tries === TRIES) throw error
      await setTimeout(TRY_AGAIN_MS)
    }
  }
}
