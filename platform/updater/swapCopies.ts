import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'

export interface SwapOrder {
  folder: string
  /** Holds the new copy, and for a moment the old one. */
  workshop: string
  command: [program: string, script: string]
  restarts: boolean
}

const TRIES = 100
const TRY_AGAIN_MS = 100

const { folder, workshop, command, restarts } = JSON.parse(process.argv[2]!) as SwapOrder
const [newCopy, oldCopy] = [join(workshop, 'new'), join(workshop, 'old')]

// An application that quits by itself may have ended before anybody could hear this.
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
  // Whichever copy lies there now: its user has been promised that it comes back.
  if (restarts) {
    const [program, script] = command
    spawn(join(folder, program), [join(folder, script)], { detached: true, stdio: 'ignore' }).unref()
  }
  // Otherwise the old copy is in there.
  if (existsSync(folder)) rmSync(workshop, { recursive: true, force: true })
}

/** Files may be held for a moment: of the old copy by its last process, of the new one by a virus scanner. */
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
