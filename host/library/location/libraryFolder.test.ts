import { mkdirSync } from 'node:fs'
import type * as fileSystem from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { testFolder } from '../../storage/testFolder'
import type { LibraryDisk } from './libraryDisk'
import { LibraryFolder } from './libraryFolder'

const refuse = vi.hoisted(() => ({ error: null as Error | null }))
vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof fileSystem>()
  const opendir = (path: string) => (refuse.error ? Promise.reject(refuse.error) : real.opendir(path))
  return { ...real, opendir }
})

test('a library that the system doesn’t let Orvella read is unavailable, like one on a disconnected drive', async () => {
  const saveFolder = testFolder()
  mkdirSync(join(saveFolder, 'Collections'))
  const files = { withScopedAccess: <T>(_paths: unknown, operation: () => Promise<T>) => operation() }
  const folder = new LibraryFolder(files, saveFolder, {} as LibraryDisk)
  folder.saveFolderPath = saveFolder
  expect(await folder.isAvailable()).toBe(true)
  refuse.error = Object.assign(new Error('EPERM: operation not permitted, opendir'), { code: 'EPERM' })
  expect(await folder.isAvailable()).toBe(false)
  await expect(folder.requireLibrary()).rejects.toThrow('EPERM')
})
