import type * as fileSystem from 'node:fs/promises'
import { existsSync, mkdirSync, rmSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { testFolder } from '../../storage/testFolder'
import { guest, startLibrary, writeLibrary } from '../testLibrary'

/**
 * Simulates a cloud program that locks all files until this time (in milliseconds since 1970). They can't be replaced,
 * and no text can be read.
 */
let heldUntil = 0
const throwIfHeld = () => {
  if (Date.now() < heldUntil) throw Object.assign(new Error('held'), { code: 'EPERM' })
}
/** A folder whose files can't be listed at the moment. */
let busyFolder = ''
/** A folder for which a network drive can't say at the moment whether it exists. */
let unknownFolder = ''
vi.mock('node:fs/promises', async (importOriginal) => {
  const fs = await importOriginal<typeof fileSystem>()
  const readdir = async (...request: Parameters<typeof fs.readdir>) => {
    if (request[0] === busyFolder) throw Object.assign(new Error('busy'), { code: 'EMFILE' })
    return fs.readdir(...request)
  }
  const access: typeof fs.access = async (...request) => {
    if (request[0] === unknownFolder) throw Object.assign(new Error('no answer'), { code: 'EIO' })
    return fs.access(...request)
  }
  const rename: typeof fs.rename = async (from, to) => {
    throwIfHeld()
    return fs.rename(from, to)
  }
  const readFile = async (...request: Parameters<typeof fs.readFile>) => {
    throwIfHeld()
    return fs.readFile(...request)
  }
  return { ...fs, access, readdir, rename, readFile }
})

test('photos are saved although a cloud program holds the collection’s manifest for half a second', async () => {
  const { library, photos, pictures: imageProcessor } = await startLibrary({ saveFolder: testFolder() })
  await library.convertToLocal({ collectionId: 'local-1', collectionMeta: guest, imageProcessor })
  const localInputs = await photos(1, 2)
  heldUntil = Date.now() + 500
  await library.appendToLocalCollection({ collectionId: 'local-1', localInputs, imageProcessor })
  expect((await library.getCollectionSummaries())[1]!.localArtifacts).toHaveLength(2)
})

test('a photo that another computer adds while a collection is being read isn’t reported as missing', async () => {
  const saveFolder = testFolder()
  await writeLibrary(saveFolder, { trip: { photos: [1] } })
  const { library } = await startLibrary({ saveFolder })
  heldUntil = Infinity
  const reading = library.getCollectionStates(['trip'])
  await writeLibrary(saveFolder, { trip: { photos: [1, 2] } })
  heldUntil = 0
  const { trip } = await reading
  expect(trip!.localArtifacts).toHaveLength(2)
  expect(trip).not.toHaveProperty('missingFiles')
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

test.each([
  ['its collection is deleted while the folder with its photos', 'Collections/trip/artifacts', 'delete'],
  ['it is removed while the library’s folder', 'Collections', 'remove'],
])('a collage’s photo stays if %s can’t be listed', async (_, folder, action) => {
  const saveFolder = testFolder()
  const photo = join(saveFolder, 'Collections/trip/artifacts/1.jpg')
  await writeLibrary(saveFolder, { trip: { photos: [1] } })
  const { library: earlier, photos, pictures: imageProcessor } = await startLibrary({ saveFolder })
  const cells = [{ image: { localPath: photo }, cropPct: null }]
  const recipe = { version: 1, kind: 'collage', orientationMode: 'landscape', collage: {}, cells }
  const localInputs = [{ ...(await photos(2))[0]!, recipe: recipe as never }]
  const request = { collectionId: 'collages', collectionMeta: guest, imageProcessor, localInputs }
  await earlier.appendToLocalCollection(request)

  // A new computer knows the collage only from the library's files.
  const { library } = await startLibrary({ saveFolder })
  busyFolder = join(saveFolder, folder)
  await (action === 'delete'
    ? library.deleteCollection('trip')
    : library.removeLocalArtifact('trip', 'trip-1'))
  busyFolder = ''
  expect(existsSync(photo)).toBe(true)
})

test('photos don’t count as removed by another computer while their folder can’t be listed', async () => {
  const saveFolder = join(testFolder(), 'Dropbox')
  mkdirSync(saveFolder)
  const { library, photos, pictures: imageProcessor } = await startLibrary({ saveFolder })
  const add = async (number: number) => {
    const localInputs = await photos(number)
    await library.appendToLocalCollection({
      collectionId: 'trip',
      collectionMeta: guest,
      imageProcessor,
      localInputs,
    })
  }
  await add(1)
  rmSync(join(saveFolder, 'Collections/trip/manifest.json'))
  busyFolder = join(saveFolder, 'Collections/trip/artifacts')
  await add(2).catch(() => {})
  busyFolder = ''
  expect((await library.getCollectionState('trip')).localArtifacts.map(({ title }) => title)).toContain(
    'Photo 1',
  )
})

test('a guest’s collection keeps its photos if it can’t be found while it becomes part of an account', async () => {
  const saveFolder = testFolder()
  const { library, photos, pictures: imageProcessor } = await startLibrary({ saveFolder })
  const localInputs = await photos(1)
  await library.appendToLocalCollection({
    collectionId: 'local-1',
    collectionMeta: guest,
    imageProcessor,
    localInputs,
  })
  const request = { sourceCollectionId: 'local-1', targetCollectionId: 'a1', userId: 'anna' }
  unknownFolder = join(saveFolder, 'Collections/local-1')
  await expect(library.promoteLocalOnlyCollection(request)).rejects.toThrow()
  unknownFolder = ''
  await library.promoteLocalOnlyCollection(request)
  const [photo] = (await library.getCollectionState('a1')).localArtifacts
  expect(existsSync(photo!.localPath)).toBe(true)
})
