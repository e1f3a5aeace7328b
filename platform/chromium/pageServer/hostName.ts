import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Returns a host name for the page's server that no other server on this computer has. Browsers send cookies to all
 * ports of a host name. So without this name, the user's own browser would send the cookie that gives access to
 * Orvella's server to other servers too. The name stays the same at each start, because the page's local storage
 * belongs to it.
 */
export function readOrCreateHostName(userData: string): string {
  const file = join(userData, 'host-name')
  const known = existsSync(file) ? readFileSync(file, 'utf8') : ''
  if (/^\w+\.localhost$/.test(known)) return known
  const name = `${randomBytes(8).toString('hex')}.localhost`
  writeFileSync(file, name, { mode: 0o600 })
  return name
}
