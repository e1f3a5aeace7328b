import { existsSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { testFolder } from '../storage/testFolder'
import { contentOf, leaveLibrary, refuseWrites, startLibrary, takePhoto } from './testLibrary'

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
})

/** A guest's collection, as the window makes one. */
const guest = { name: 'Holidays', isLocalOnly: true, isSystemCollection: false, isProtected: false }

test('Without its store the library comes back from its folder: collections, order and pictures', async () => {
  const saveFolder = testFolder()
  const first = await startLibrary({ saveFolder })
  const { library, pictures: imageProcessor, photos, desktop, root } = first
  await library.convertToLocal({ collectionId: 'local-1', collectionMeta: guest, imageProcessor })
  await library.appendToLocalCollection({
    collectionId: 'local-1',
    localInputs: await photos(3, 1, 2),
    imageProcessor,
  })
  const before = await library.getCollectionSummaries()
  expect(before.map(({ name }) => name)).toEqual(['Downloads', 'Holidays'])

  rmSync(join(desktop.paths.userData, 'orvella-storage'))
  const after = await startLibrary({ root, saveFolder })
  expect(await after.library.getCollectionSummaries()).toEqual(before)
  const files = before[1]!.localArtifacts.map(({ localPath }) => readFileSync(localPath))
  expect(files).toEqual([await takePhoto(3), await takePhoto(1), await takePhoto(2)])
})
