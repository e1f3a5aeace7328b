/*
 * Temporary folders stand in for drives here, so the branches for Windows, Linux and Mac can be
 * checked without real drives. The platform and the paths are passed as arguments and replace the
 * defaults.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { stepTimeoutMs } from '../../../script/stepTimeout'
import { findMountedDrives, findReachableWindowsDrives } from './drives'

it('only existing drives are returned, and none on systems other than Windows', async () => {
  const drive = mkdtempSync(join(tmpdir(), 'drive-'))
  const letters = [join(drive, 'missing'), drive]
  expect(await findReachableWindowsDrives('win32', letters, stepTimeoutMs)).toEqual([drive])
  expect(await findReachableWindowsDrives('linux', letters, stepTimeoutMs)).toEqual([])
})

it.runIf(process.platform !== 'win32')(
  'the drives are found on a computer that is slow to start a program',
  async () => {
    const drive = mkdtempSync(join(tmpdir(), 'drive-'))
    const slowNode = join(drive, 'node')
    // The script sleeps longer than the default patience of one second. The test passes because
    // that second starts with the child's first output, not with the launch.
    writeFileSync(slowNode, `#!/bin/sh\nsleep 1.5\nexec '${process.execPath}' "$@"\n`, { mode: 0o755 })
    const program = vi.spyOn(process, 'execPath', 'get').mockReturnValue(slowNode)
    expect(await findReachableWindowsDrives('win32', [drive])).toEqual([drive])
    program.mockRestore()
  },
)

it('the memory card of a Mac is found, but not the Mac’s own disk', async () => {
  const volumes = mkdtempSync(join(tmpdir(), 'volumes-'))
  for (const name of ['EOS_DIGITAL', '.timemachine']) mkdirSync(join(volumes, name))
  // A directory entry for a link reports `isDirectory()` as false, even if the link leads to a
  // directory.
  symlinkSync('/', join(volumes, 'Macintosh HD'), 'junction')
  expect(await findMountedDrives('darwin', [volumes, join(volumes, 'missing')])).toEqual([
    { name: 'EOS_DIGITAL', path: join(volumes, 'EOS_DIGITAL') },
  ])
})
