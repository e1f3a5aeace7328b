import { mkdirSync, renameSync, symlinkSync } from 'node:fs'
import type * as fileSystem from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { testFolder } from '../../storage/testFolder'
import { guest, startLibrary, writeLibrary } from '../testLibrary'
import type { LibraryDisk } from './libraryDisk'
import { LibraryFolder } from './libraryFolder'

const refuse = vi.hoisted(() => ({ error: null as Error | null }))
vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof fileSystem>()
  const opendir = (path: string) => (refuse.error ? Promise.reject(refuse.error) : real.opendir(path))
  return { ...real, opendir }
})

const notPermitted = Object.assign(new Error('EPERM: operation not permitted, opendir'), { code: 'EPERM' })

afterEach(() => {
  refuse.error = null
})

test('a library that the system doesn’t let Orvella read is unavailable, like one on a disconnected drive', async () => {
  const saveFolder = testFolder()
  mkdirSync(join(saveFolder, 'Collections'))
  const files = { withScopedAccess: <T>(_paths: unknown, operation: () => Promise<T>) => operation() }
  const folder = new LibraryFolder(files, saveFolder, {} as LibraryDisk, {
    getInstallationId: () => 'desktop',
  })
  folder.saveFolderPath = saveFolder
  expect(await folder.isAvailable()).toBe(true)
  refuse.error = notPermitted
  expect(await folder.isAvailable()).toBe(false)
  await expect(folder.requireLibrary()).rejects.toThrow('EPERM')
})

test('if the system refuses access to the library, the user can begin a new one in another folder', async () => {
  const { library } = await startLibrary({ saveFolder: testFolder() })
  const saveFolderPath = testFolder()
  refuse.error = notPermitted
  const move = library.updateLibraryPreferences({ saveFolderPath, moveExistingLibrary: true })
  // The window then offers to begin a new library.
  await expect(move).rejects.toMatchObject({ code: 'LIBRARY_AWAY' })
  const begun = await library.updateLibraryPreferences({ saveFolderPath })
  expect(begun.library.saveFolderPath).toBe(saveFolderPath)
})

test('a collection is listed if the system reports its folder as a link, as Windows does in OneDrive', async () => {
  const [saveFolder, elsewhere] = [testFolder(), testFolder()]
  await writeLibrary(saveFolder, { trip: { ...guest, photos: [1] } })
  const [folder, target] = [join(saveFolder, 'Collections', 'trip'), join(elsewhere, 'trip')]
  renameSync(folder, target)
  symlinkSync(target, folder, 'junction')
  const { library } = await startLibrary({ saveFolder })
  expect((await library.getCollectionSummaries()).map(({ id }) => id)).toContain('trip')
})
