/*
 * Creates and reads real temporary folders, and checks the texts that users see when something is
 * refused. The functions of `node:fs/promises` are spies that still do their work, so one test can
 * let a single call fail.
 */
import { mkdirSync, mkdtempSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createFolder, readFolder } from './folders'

vi.mock('node:fs/promises', { spy: true })

test('a new folder with a name that exists, or that leads elsewhere, is refused with a reason', async () => {
  const parent = mkdtempSync(join(tmpdir(), 'folders-'))
  mkdirSync(join(parent, 'Art'))
  await expect(createFolder(parent, 'Art')).rejects.toThrow('There is already a folder or file called "Art".')
  // This joins to a sibling of `parent`, whose `dirname` isn't `parent`, so it is refused before
  // `mkdir` runs.
  await expect(createFolder(parent, '../Art')).rejects.toThrow("can't lead elsewhere")
  expect(await createFolder(parent, 'New')).toBe(join(parent, 'New'))
})

test('the library of a Mac’s Photos app isn’t listed, but says how to get its photos', async () => {
  const library = join(mkdtempSync(join(tmpdir(), 'pictures-')), 'Photos Library.photoslibrary')
  mkdirSync(join(library, 'originals'), { recursive: true })
  // The ending of the path decides this before the folder is read, so "originals" can't show up.
  const { entries, problem } = await readFolder(library, { places: [], drives: [] })
  expect(entries).toEqual([])
  expect(problem).toContain('drag them from Photos')
})

test('a memory card shows the camera’s photos, but not the folders that Windows hides on each drive', async () => {
  const card = mkdtempSync(join(tmpdir(), 'card-'))
  for (const name of ['DCIM', '$RECYCLE.BIN', 'System Volume Information', '.Trashes'])
    mkdirSync(join(card, name))
  const { entries } = await readFolder(card, { places: [], drives: [] })
  expect(entries.map(({ name }) => name)).toEqual(['DCIM'])
})

test('if the user has refused a Mac’s question about a folder, the file dialog says where to allow it', async () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
  // Restores the real platform even if an expectation below fails.
  onTestFinished(() => void vi.restoreAllMocks())
  // Only the next call fails, so the path needn't exist.
  vi.mocked(readdir).mockRejectedValueOnce(Object.assign(new Error(), { code: 'EPERM' }))
  const { problem } = await readFolder('/Users/ada/Desktop', { places: [], drives: [] })
  expect(problem).toContain('Privacy & Security > Files & Folders')
})
