import { readlinkSync, rmSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { isAlive } from './onlyCopy'

/**
 * A browser marks its profile with its computer and process. After a crash it takes a mark from another computer's
 * name, which containers and laptops change, for somebody else at work and waits for ever. Nobody else is: this copy
 * is the only one on its data.
 */
export function dropStaleLock(profile: string): void {
  const lock = join(profile, 'SingletonLock')
  try {
    const [, host, pid] = /^(.*)-(\d+)$/.exec(readlinkSync(lock)) ?? []
    if (host !== hostname() || !isAlive(Number(pid))) rmSync(lock)
  } catch {
    // There is none, as after every good end.
  }
}
