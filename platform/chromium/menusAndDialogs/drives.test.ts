import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { stepTimeoutMs } from '../../../script/stepTimeout'
import { findReachableWindowsDrives } from './drives'

it('only existing drives are returned, and none on systems other than Windows', async () => {
  const drive = mkdtempSync(join(tmpdir(), 'drive-'))
  const letters = [join(drive, 'missing'), drive]
  expect(await findReachableWindowsDrives('win32', letters, stepTimeoutMs)).toEqual([drive])
  expect(await findReachableWindowsDrives('linux', letters, stepTimeoutMs)).toEqual([])
})
