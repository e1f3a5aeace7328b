import { readlinkSync, rmSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { isAlive } from './singleInstance'

/**
 * Deletes the lock that a crashed browser has left in its profile. It contains the computer's name and the process id.
 * If the name has changed since, as in containers and on laptops, the browser thinks that another computer uses the
 * profile, and never starts. This can't be, because only one copy of Orvella runs on the folder.
 */
export function dropStaleLock(profile: string): void {
  const lock = join(profile, 'SingletonLock')
  try {
    const [, host, pid] = /^(.*)-(\d+)$/.exec(readlinkSync(lock)) ?? []
    if (host !== hostname() || !isAlive(Number(pid))) rmSync(lock)
  } catch {
    // There is no lock, as after each normal end.
  }
}
