import {
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { MANIFEST_LOCKED_MESSAGE, type LocalArtifact } from '../../../shared/bridge/library'
import { buildCollageRecipe } from '../../../shared/collageLayouts'
import { FileSystemService } from '../../storage/fileSystemService'
import { testFolder } from '../../storage/testFolder'
import { readAllFiles, guest, writeLibrary, startLibrary, encodeNumberedPhoto } from '../testLibrary'

const contentsOf = (artifacts: LocalArtifact[]) => artifacts.map(({ localPath }) => readFileSync(localPath))

async function withHolidays() {
  const saveFolder = testFolder()
  const computer = await startLibrary({ saveFolder })
  const { library, pictures: imageProcessor, photos } = computer
  await library.convertToLocal({ collectionId: 'local-1', collectionMeta: guest, imageProcessor })
  const localInputs = await photos(3, 1, 2)
  await library.appendToLocalCollection({ collectionId: 'local-1', localInputs, imageProcessor })
  return { ...computer, saveFolder }
}

describe('A library’s folder is enough to read it', () => {
  test('when the store is lost: collections, order and pictures are the same', async () => {
    const { library, desktop, root, saveFolder } = await withHolidays()
    const before = await library.getCollectionSummaries()
    expect(before.map(({ name }) => name)).toEqual(['Downloads', 'Holidays'])

    rmSync(join(desktop.paths.userData, 'orvella-storage'))
    const next = await startLibrary({ root, saveFolder })
    const after = await next.library.getCollectionSummaries()
    expect(after).toEqual(before)
    expect(contentsOf(after[1]!.localArtifacts)).toEqual(
      await Promise.all([3, 1, 2].map(encodeNumberedPhoto)),
    )
  })

  test('when the user has copied it: the copy shows and deletes its own files, not the original ones', async () => {
    const { library, saveFolder } = await withHolidays()
    const copy = testFolder()
    cpSync(saveFolder, copy, { recursive: true })
    const first = readAllFiles(saveFolder)

    await library.updateLibraryPreferences({ saveFolderPath: copy, moveExistingLibrary: false })
    const { localArtifacts } = await library.getCollectionState('local-1')
    for (const { localPath, thumbnailPath, localUrl } of localArtifacts) {
      expect(localPath.startsWith(copy)).toBe(true)
      expect(thumbnailPath).toBe(localPath)
      expect(localUrl).toBe(`local-file://${encodeURIComponent(localPath)}`)
    }
    const { assetId, localPath } = localArtifacts[1]!
    await library.removeLocalArtifact('local-1', assetId)
    expect(existsSync(localPath)).toBe(false)
    expect(readAllFiles(saveFolder)).toEqual(first)
  })

  test('when Windows has written it; a listed file outside the library is neither shown nor deleted', async () => {
    const saveFolder = testFolder()
    const { library, photos } = await startLibrary({ saveFolder })
    const [secret] = await photos(9)
    await writeLibrary(saveFolder, {
      trip: { photos: [1, 2], writtenAt: 'D:\\Art\\Collections\\trip' },
      trap: { photos: [] },
    })
    const { localPath } = secret!
    const stray = {
      assetId: 'x',
      localPath,
      thumbnailPath: localPath,
      localUrl: `local-file://${encodeURIComponent(localPath)}`,
    }
    const manifest = join(saveFolder, 'Collections', 'trap', 'manifest.json')
    writeFileSync(manifest, JSON.stringify({ localArtifacts: [stray, null, { assetId: 'no path' }] }))

    const { trip, trap } = await library.getCollectionStates(['trip', 'trap'])
    expect(contentsOf(trip!.localArtifacts)).toEqual([
      await encodeNumberedPhoto(1),
      await encodeNumberedPhoto(2),
    ])
    for (const path of [localPath, encodeURIComponent(localPath)]) {
      expect(JSON.stringify(trap)).not.toContain(path)
    }
    expect((await library.listArtifactsAndMissingFiles('trap')).missing).toHaveLength(1)
    await library.removeLocalArtifact('trap', 'x')
    await library.deleteCollection('trap')
    expect(existsSync(localPath)).toBe(true)
  })
})

describe('The list of collections', () => {
  test('starts with system collections, then sorts by name, ignoring case and accents', async () => {
    const saveFolder = testFolder()
    await writeLibrary(saveFolder, {
      a: { name: 'Zoo', photos: [] },
      b: { name: 'école', photos: [] },
      c: { name: 'Dune', photos: [] },
      d: { name: 'elm', photos: [1], collectionId: 'another', shareDisabled: false, type: 'remote' },
    })
    const base = join(saveFolder, 'Collections')
    mkdirSync(join(base, 'no manifest'))
    writeFileSync(join(base, 'a file'), '')
    cpSync(join(base, 'a'), join(base, 'a.0f8fad5b-d9cb-469f-a165-70867728950e.tmp'), { recursive: true })

    const { library } = await startLibrary({ saveFolder })
    const listed = await library.getCollectionSummaries()
    expect(listed.map(({ id }) => id)).toEqual(['system-downloads', 'c', 'b', 'd', 'a'])
    expect(listed[1]).toMatchObject({ type: 'local', shareDisabled: true, emoji: '🖼️', color: '#4E637D' })
    expect(listed[3]).toMatchObject({ type: 'remote', shareDisabled: false, localArtifacts: { length: 1 } })
    expect(listed[3]!.updatedAt).toBeTypeOf('number')
  })

  test('contains only strings as texts, even if a manifest has other types', async () => {
    const saveFolder = testFolder()
    const odd = { name: 2024, emoji: { a: 1 }, description: ['b'], color: null } as never
    await writeLibrary(saveFolder, { a: { ...(odd as object), photos: [] } })
    const { library } = await startLibrary({ saveFolder })
    expect((await library.getCollectionSummaries())[1]).toMatchObject({
      name: '2024',
      emoji: '🖼️',
      description: '',
    })
    const { a } = await library.getCollectionStates(['a'])
    expect(a).toMatchObject({ name: '2024', emoji: null, description: '' })
  })

  test('is read without writing anything', async () => {
    const { library, saveFolder } = await withHolidays()
    const before = readAllFiles(saveFolder)
    await library.getCollectionSummaries()
    expect(readAllFiles(saveFolder)).toEqual(before)
  })

  test('is empty without a save folder', async () => {
    const { library } = await startLibrary()
    expect(await library.getCollectionSummaries()).toEqual([])
  })
})

test('a damaged manifest is renamed, not overwritten', async () => {
  const { library, saveFolder } = await withHolidays()
  const folder = join(saveFolder, 'Collections', 'local-1')
  const half = readFileSync(join(folder, 'manifest.json'), 'utf8').slice(0, 900)
  writeFileSync(join(folder, 'manifest.json'), half)
  expect((await library.getCollectionSummaries()).map(({ id }) => id)).toEqual(['system-downloads'])

  await library.updateCollectionMetadata('local-1', { name: 'Summer' })
  const aside = readdirSync(folder).find((name) => name.startsWith('manifest.json.damaged-'))
  expect(readFileSync(join(folder, aside!), 'utf8')).toBe(half)
  expect((await library.getCollectionSummaries())[1]).toMatchObject({
    name: 'Summer',
    localArtifacts: { length: 3 },
  })
})

test('a manifest that a cloud folder can’t download keeps the pictures that another computer has added', async () => {
  const { library, saveFolder, settings, photos } = await withHolidays()
  const ids = ['system-downloads', 'local-1']
  // Replaces the library by another computer's version, in which this computer's photos were removed.
  rmSync(join(saveFolder, 'Collections'), { recursive: true })
  await writeLibrary(saveFolder, {
    'system-downloads': { photos: [1, 2] },
    'local-1': { ...guest, photos: [3, 4, 5, 6] },
  })
  const manifests = ids.map((id) => join(saveFolder, 'Collections', id, 'manifest.json'))
  for (const manifest of manifests) {
    renameSync(manifest, `${manifest}.online`)
    // Replaces the manifest by a link to itself. It then exists, but can't be read.
    symlinkSync(manifest, manifest)
  }
  const before = readAllFiles(saveFolder)

  await library.configureLibrary(settings.current().library)
  expect((await library.getCollectionSummaries()).map(({ id }) => id)).toEqual(ids)
  expect((await library.getCollectionStates(ids))['local-1']!.localArtifacts).toHaveLength(3)
  const [photo] = await photos(7)
  for (const change of [
    () => library.savePreparedImageToDownloads({ imagePath: photo!.localPath }),
    () => library.updateCollectionMetadata('local-1', { name: 'Summer' }),
    () => library.deleteCollection('local-1'),
    () =>
      library.promoteLocalOnlyCollection({
        sourceCollectionId: 'local-1',
        targetCollectionId: 'account-1',
        userId: 'u',
      }),
  ]) {
    await expect(change()).rejects.toThrow(MANIFEST_LOCKED_MESSAGE)
  }
  expect(readAllFiles(saveFolder)).toEqual(before)

  for (const manifest of manifests) renameSync(`${manifest}.online`, manifest)
  const online = await library.getCollectionSummaries()
  expect(online.map(({ localArtifacts }) => localArtifacts.length)).toEqual([2, 4])
})

test('when two computers save pictures at the same time, the collection gets those of both', async () => {
  const { library, saveFolder, photos, pictures: imageProcessor } = await withHolidays()
  const folder = join(saveFolder, 'Collections', 'local-1')
  const manifest = join(folder, 'manifest.json')
  const listed = () => library.getLocalArtifacts('local-1')
  const shared = readFileSync(manifest)
  const [removed, ...others] = await listed()

  const localInputs = await photos(4, 5)
  await library.appendToLocalCollection({ collectionId: 'local-1', localInputs, imageProcessor })
  const late = (await listed()).at(-1)!.localPath
  // The cloud folder renames this computer's manifest and keeps the other computer's, in which one picture was removed
  // and another added. One of this computer's files isn't downloaded yet.
  renameSync(manifest, join(folder, 'manifest (Anna’s conflicted copy 2026-12-31).json'))
  // Another computer, which doesn't know the collection yet, waits for the other manifest. If it wrote one itself, the
  // collection would have no name.
  await (await startLibrary({ saveFolder })).library.getCollectionSummaries()
  expect(existsSync(manifest)).toBe(false)
  renameSync(late, `${saveFolder}/late`)
  rmSync(removed!.localPath)
  const added = { ...others[0]!, assetId: 'added elsewhere' }
  writeFileSync(manifest, JSON.stringify({ ...JSON.parse(`${shared}`), localArtifacts: [...others, added] }))

  expect(await listed()).toHaveLength(4)
  renameSync(`${saveFolder}/late`, late)
  const merged = await listed()
  expect(merged.map(({ title }) => title)).toEqual([1, 2, 1, 4, 5].map((number) => `Photo ${number}`))
  expect(merged.every(({ localPath }) => existsSync(localPath))).toBe(true)
  const { assetId, localPath } = merged.at(-1)!
  await library.removeLocalArtifact('local-1', assetId)
  // Puts the photo's file back, as if a collage still needed it. The photo must stay removed from the collection.
  writeFileSync(localPath, '')
  expect(await listed()).toHaveLength(4)
})

test('a photo stays in its collection if another computer with the same NAS saves one at the same moment', async () => {
  const { library, saveFolder, photos, pictures: imageProcessor } = await withHolidays()
  const other = await startLibrary({ saveFolder })
  const manifest = join(saveFolder, 'Collections', 'local-1', 'manifest.json')
  const readByOther = readFileSync(manifest)
  const add = (computer: typeof library, localInputs: Awaited<ReturnType<typeof photos>>) =>
    computer.appendToLocalCollection({ collectionId: 'local-1', localInputs, imageProcessor })
  const titles = async () => (await other.library.getLocalArtifacts('local-1')).map(({ title }) => title)

  const { localArtifacts } = await add(library, await photos(4))
  writeFileSync(manifest, readByOther)
  await add(other.library, await other.photos(5))
  expect(await titles()).toEqual([3, 1, 2, 5].map((number) => `Photo ${number}`))
  await library.getCollectionSummaries()
  expect(await titles()).toEqual([3, 1, 2, 5, 4].map((number) => `Photo ${number}`))

  const { assetId, localPath } = localArtifacts.at(-1)!
  await other.library.removeLocalArtifact('local-1', assetId)
  // Puts the photo's file back, as if a collage still needed it. The photo must stay removed from the collection.
  writeFileSync(localPath, '')
  await library.getCollectionSummaries()
  expect(await titles()).toEqual([3, 1, 2, 5].map((number) => `Photo ${number}`))
})

describe('A collection id', () => {
  test.each(['', '.', '..', 'a/b', 'a\\b', 'a\0b', '__proto__', null, {}])(
    'like %j is invalid: reading returns the defaults, everything else throws',
    async (id) => {
      const { library, saveFolder, pictures: imageProcessor } = await withHolidays()
      const before = readAllFiles(saveFolder)
      const bad = id as string
      expect(await library.getCollectionState(bad)).toMatchObject({ type: 'remote', localArtifacts: [] })
      const refused = [
        library.deleteCollection(bad),
        library.removeLocalArtifact(bad, 'x'),
        library.updateCollectionMetadata(bad, { name: 'x' }),
        library.appendToLocalCollection({ collectionId: bad, imageProcessor }),
        library.updateTvSyncStatus(bad, '192.168.77.21', {}),
        library.promoteLocalOnlyCollection({
          sourceCollectionId: 'local-1',
          targetCollectionId: bad,
          userId: 'u',
        }),
      ]
      for (const outcome of await Promise.allSettled(refused)) {
        expect(outcome).toMatchObject({
          reason: { message: expect.stringMatching(/^Invalid collection id$|^Missing collection/) },
        })
      }
      expect(readAllFiles(saveFolder)).toEqual(before)
    },
  )

  test('may be called "constructor"', async () => {
    const { library } = await startLibrary({ saveFolder: testFolder() })
    expect((await library.getCollectionStates(['constructor'])).constructor).toMatchObject({ name: null })
    await library.updateCollectionMetadata('constructor', { name: 'Builder' })
    expect(await library.getCollectionState('constructor')).toMatchObject({ name: 'Builder' })
  })
})

test('a metadata update changes only the given fields', async () => {
  const { library } = await withHolidays()
  const { updatedAt } = await library.getCollectionState('local-1')
  expect(await library.updateCollectionMetadata('local-1', {})).toMatchObject({ updatedAt })
  await library.updateCollectionMetadata('local-1', { emoji: '🌊', color: '#112233' })
  expect(await library.updateCollectionMetadata('local-1', { name: null, description: null })).toMatchObject({
    name: null,
    description: '',
    emoji: '🌊',
    color: '#112233',
    isLocalOnly: true,
  })
})

test('a photo in the temporary folder isn’t deleted while a collage uses it, even if the store is lost', async () => {
  const { library, root, saveFolder, files, desktop, storage, ...computer } = await withHolidays()
  const { pictures: imageProcessor, photos } = computer
  const [used, unused] = await Promise.all(
    [4, 5].map(async (number) => files.writeTempFromBytes('photo.jpg', await encodeNumberedPhoto(number))),
  )
  const cells = [{ image: { id: used!, original: null, localPath: used! } }]
  const localInputs = (await photos(6)).map((photo) => ({ ...photo, recipe: buildCollageRecipe({ cells }) }))
  const { localArtifacts } = await library.appendToLocalCollection({
    collectionId: 'local-1',
    localInputs,
    imageProcessor,
  })

  const twoDaysLater = new FileSystemService(desktop, storage, () => Date.now() + 48 * 60 * 60 * 1000)
  await twoDaysLater.deleteOldTempFiles(library.findPhotosInUse)
  expect([used!, unused!].map(existsSync)).toEqual([true, false])

  const store = join(desktop.paths.userData, 'orvella-storage')
  renameSync(store, `${store}.away`)
  for (const chosen of [undefined, saveFolder]) {
    const { library: next } = await startLibrary({ root, saveFolder: chosen })
    await twoDaysLater.deleteOldTempFiles(next.findPhotosInUse)
    expect(existsSync(used!)).toBe(true)
  }
  await library.removeLocalArtifact('local-1', localArtifacts.at(-1)!.assetId)
  await twoDaysLater.deleteOldTempFiles(library.findPhotosInUse)
  expect(existsSync(used!)).toBe(false)
})
