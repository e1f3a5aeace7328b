import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testFolder } from '../../storage/testFolder'
import type { LibraryRecord } from '../records/libraryRecord'
import { LibraryDisk } from './libraryDisk'
import { realDisks } from './moveFolder'

test.each<[NodeJS.Platform, string, boolean]>([
  ['win32', 'Documents', true],
  ['darwin', 'Documents', false],
  ['darwin', 'Pictures', true],
  ['win32', 'OneDrive - Family', false],
  ['win32', 'My Drive', false],
  ['linux', 'Nextcloud', false],
  ['linux', 'Syncopation', true],
])('on %s, only this computer can change a library in %s: %s', async (platform, name, isPrivate) => {
  const home = testFolder()
  const saveFolder = join(home, name, 'Art')
  mkdirSync(saveFolder, { recursive: true })
  const record = { readState: () => ({ folderOnOwnDisk: saveFolder }) } as LibraryRecord
  const places = { home, downloads: join(home, 'Downloads') }
  const disk = new LibraryDisk(record, realDisks, home, places, platform)
  expect(await disk.existsOnlyOnThisComputer(saveFolder)).toBe(isPrivate)
})
