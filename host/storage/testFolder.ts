import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { onTestFinished } from 'vitest'

/** Creates a folder for the running test and deletes it afterwards. */
export function testFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'orvella-test-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

/** An address at which a test's server can listen: a named pipe on Windows, a socket file elsewhere. */
export const testSocketAddress = (folder: string): string =>
  process.platform === 'win32' ? `\\\\.\\pipe\\${basename(folder)}` : join(folder, 'a.sock')
