import { readlinkSync, rmSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { isProcessRunning } from '../system/singleInstance'

/**
 * Deletes the lock file that a crashed browser has left in its profile. The file names the computer and the process.
 * Containers and laptops often change their name. The browser then thinks that another computer uses the profile, and
 * doesn't start. Deleting the file is safe, because only one copy of Orvella uses the folder.
 */
export function deleteStaleProfileLock(profile: string): void {
  const lock = join(profile, 'SingletonLock')
  try {
    const [, host, pid] = /^(.*)-(\d+)$/.exec(readlinkSync(lock)) ?? []
    if (host !== hostname() || !isProcessRunning(Number(pid))) rmSync(lock)
  } catch {
    // There is no lock file, for example because the last browser ended normally.
  }
}
