import type * as fileSystem from 'node:fs/promises'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { testFolder } from '../../storage/testFolder'
import { guest, startLibrary } from '../testLibrary'

/** Until this time (in milliseconds since 1970), no file can be replaced. */
let heldUntil = 0
vi.mock('node:fs/promises', async (importOriginal) => {
  const fs = await importOriginal<typeof fileSystem>()
  const rename: typeof fs.rename = async (from, to) => {
    if (Date.now() < heldUntil) throw Object.assign(new Error('held'), { code: 'EPERM' })
    return fs.rename(from, to)
  }
  return { ...fs, rename }
})

test('photos are saved although a cloud program holds the collection’s manifest for half a second', async () => {
  const { library, photos, pictures: imageProcessor } = await startLibrary({ saveFolder: testFolder() })
  await library.convertToLocal({ collectionId: 'local-1', collectionMeta: guest, imageProcessor })
  const localInputs = await photos(1, 2)
  heldUntil = Date.now() + 500
  await library.appendToLocalCollection({ collectionId: 'local-1', localInputs, imageProcessor })
  expect((await library.getCollectionSummaries())[1]!.localArtifacts).toHaveLength(2)
})

test.each([
  ['EISDIR', 3],
  ['EPERM', 3],
  ['ENOSPC', 0],
])('if a drive can’t confirm that a manifest is written (%s), %i photos are saved', async (code, count) => {
  const { library, photos, pictures: imageProcessor } = await startLibrary({ saveFolder: testFolder() })
  await library.convertToLocal({ collectionId: 'local-1', collectionMeta: guest, imageProcessor })
  const localInputs = await photos(1, 2, 3)
  const file = await open(join(testFolder(), 'any'), 'w')
  await file.close()
  const sync = vi.spyOn(Object.getPrototypeOf(file) as typeof file, 'sync')
  sync.mockImplementation(() => Promise.reject(Object.assign(new Error(code), { code })))
  await library
    .appendToLocalCollection({ collectionId: 'local-1', localInputs, imageProcessor })
    .catch(() => {})
  sync.mockRestore()
  expect((await library.getCollectionSummaries())[1]!.localArtifacts).toHaveLength(count)
})
