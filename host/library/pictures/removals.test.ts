/*
 * Checks on real files in test folders what happens to photos, manifests and records when pictures
 * or collections are removed, restored, or moved into an account. Almost every test begins with a
 * guest collection of three photos, then changes it through the library's own methods or by
 * editing the save folder as a cloud service or a user would. Results are read back in two ways:
 * from the library's lists and from the paths that existed before the change. A second library
 * started on the same save folder plays another computer. In many tests the order of steps is the
 * point, because it decides which list is the older one when the library reads the folder again.
 */
import {
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { afterEach, describe, expect, test, vi } from 'vitest'
import type { CollectionState, LocalArtifact } from '../../../shared/bridge/library'
import { testFolder } from '../../storage/testFolder'
import { realDisks } from '../location/moveFolder'
import { readAllFiles, guest, writeLibrary, refuseWrites, startLibrary } from '../testLibrary'

type Computer = Awaited<ReturnType<typeof startLibrary>>
type Library = Computer['library']
/**
 * Serves both as the collection's id and as the name of its folder below `Collections`, so tests
 * can build paths from it.
 */
const ID = 'local-1'
const TV = '192.168.77.21'

afterEach(() => {
  // One test spies on a storage method; without this the spy would still be in place for the tests
  // after it.
  vi.restoreAllMocks()
})

/** Creates a guest's collection with three photos, and stores a status that says that it was sent to a TV. */
async function withGuestCollection(saveFolder = testFolder()) {
  const computer = await startLibrary({ saveFolder })
  const { library, pictures: imageProcessor, photos } = computer
  await library.convertToLocal({ collectionId: ID, collectionMeta: guest, imageProcessor })
  const localInputs = await photos(1, 2, 3)
  const state = await library.appendToLocalCollection({ collectionId: ID, localInputs, imageProcessor })
  // The deletion and promotion tests look for this status later: deleting the collection must drop
  // it, and promoting must carry it over to the new id.
  await library.updateTvSyncStatus(ID, TV, { state: 'completed' })
  // `files` keeps the order of the photos, so `files[0]` belongs to Photo 1. The paths are taken
  // before any removal, which lets a test ask about a file after its record is gone.
  return { ...computer, saveFolder, state, files: state.localArtifacts.map(({ localPath }) => localPath) }
}

const titlesOf = ({ localArtifacts }: CollectionState) => localArtifacts.map(({ title }) => title)

test('a guest’s collection stays when its last picture is removed', async () => {
  const { library, state, files, saveFolder } = await withGuestCollection()
  const [first, ...others] = state.localArtifacts
  expect(titlesOf(await library.removeLocalArtifact(ID, first!.assetId))).toEqual(['Photo 2', 'Photo 3'])
  expect(files.map(existsSync)).toEqual([false, true, true])
  const before = readAllFiles(saveFolder)
  // Removing the same id again filters out nothing, so the edit yields null and no list is saved.
  // The snapshots compare the whole save folder, so even a rewritten timestamp in a manifest would
  // fail here.
  await library.removeLocalArtifact(ID, first!.assetId)
  expect(readAllFiles(saveFolder)).toEqual(before)

  await library.matchWithAccount(ID, { removedAssetIds: others.map(({ assetId }) => assetId) })
  expect(files.map(existsSync)).toEqual([false, false, false])
  // Index 1 is the guest's collection because the Downloads collection is listed too. The
  // collection must still be there with an empty list.
  expect((await library.getCollectionSummaries())[1]).toMatchObject({
    id: ID,
    type: 'local',
    shareDisabled: true,
  })
})

test('a collection that another device has deleted stays if the user is adding a photo or has added one', async () => {
  const { library, pictures: imageProcessor, photos } = await startLibrary({ saveFolder: testFolder() })
  const deleteIfAllowed = () => library.deleteCollection(ID, { unlessItHasOwnPhotos: true })
  const localInputs = await photos(1)
  await library.convertToLocal({ collectionId: ID, collectionMeta: guest, imageProcessor })
  // Deliberately not awaited: the next line has to ask for the deletion while the photo is still
  // being added.
  const adding = library.appendToLocalCollection({ collectionId: ID, localInputs, imageProcessor })
  expect(await deleteIfAllowed()).toBe(false)
  const { localArtifacts } = await adding
  // The adding has finished, so now it is the listed photo itself that prevents the deletion: its
  // `sourceKind` is not `remote`.
  expect(await deleteIfAllowed()).toBe(false)
  expect(localArtifacts.map(({ localPath }) => existsSync(localPath))).toEqual([true])
  await library.removeLocalArtifact(ID, localArtifacts[0]!.assetId)
  // With the list empty and nothing being written, neither reason to keep the collection is left.
  expect(await deleteIfAllowed()).toBe(true)
})

test('a deleted collection’s photos leave the disk although the manifest of another collection is damaged', async () => {
  const { library, files, saveFolder } = await withGuestCollection()
  const other = join(saveFolder, 'Collections', 'other')
  mkdirSync(other)
  // An empty file is not valid JSON, so this manifest can't be parsed. One unreadable neighbour
  // must not keep the deleted collection's photos on the disk.
  writeFileSync(join(other, 'manifest.json'), '')
  await library.deleteCollection(ID)
  expect(files.map(existsSync)).toEqual([false, false, false])
})

test('reporting the same state of the account twice writes it only once', async () => {
  const { library, state, storage } = await withGuestCollection()
  const [first, second, third] = state.localArtifacts.map(({ assetId }) => assetId)
  // Changes two things at once: Photo 1 gets a sync record, and the order becomes 3, 1, 2. The
  // second call with the same request must recognise both as already done.
  const request = {
    syncedArtifacts: [
      { assetId: first!, rowId: 'r', imageId: 'i', imageSource: 'museum', variantKey: '', syncedAt: '' },
    ],
    orderedAssetIds: [third!, first!, second!],
  }
  expect(titlesOf(await library.matchWithAccount(ID, request))).toEqual(['Photo 3', 'Photo 1', 'Photo 2'])
  // The spy is set after the first call, so it counts only writes of the second. Each call passes
  // the current time along, and that alone must not count as a change.
  const write = vi.spyOn(storage, 'atomicWriteAllWithoutCopy')
  await library.matchWithAccount(ID, request)
  expect(write).not.toHaveBeenCalled()
})

// Each row gives the words for the title and the way to remove the photos. The last one starts a
// fresh library on the same save folder, so it has to find out from that folder that a collage
// uses the photo.
test.each([
  ['removed', (library: Library, [sea]: LocalArtifact[]) => library.removeLocalArtifact(ID, sea!.assetId)],
  ['deleted with their collection', (library: Library) => library.deleteCollection(ID)],
  [
    'removed on a new computer',
    async (_: Library, [sea]: LocalArtifact[], saveFolder: string) =>
      (await startLibrary({ saveFolder })).library.removeLocalArtifact(ID, sea!.assetId),
  ],
])('photos of a collage that are %s stay until the collage is deleted', async (_, remove) => {
  const { library, pictures: imageProcessor, photos, state, files, saveFolder } = await withGuestCollection()
  // The collage uses Photos 1 and 2 but not Photo 3, which shows the difference between needed and
  // unneeded files.
  const cells = files.slice(0, 2).map((localPath) => ({ image: { localPath }, cropPct: null }))
  const recipe = { version: 1, kind: 'collage', orientationMode: 'landscape', collage: {}, cells }
  const [collage] = await photos(4)
  // The recipe holds just the fields this test needs, so `as never` gets it past the type check.
  const localInputs = [{ ...collage!, recipe: recipe as never }]
  const meta = { collectionId: 'collages', collectionMeta: guest, imageProcessor }
  const { localArtifacts } = await library.appendToLocalCollection({ ...meta, localInputs })

  await remove(library, state.localArtifacts, saveFolder)
  // True if only Photo 1 was removed, since Photos 2 and 3 are still listed; false if the whole
  // collection was deleted.
  const isListed = (await library.getLocalArtifacts(ID)).length > 0
  // Both collage photos stay in every case. Photo 3 stays only while its collection lists it, so
  // deleting the collection gives true, true, false.
  expect(files.map(existsSync)).toEqual([true, true, isListed])
  await library.removeLocalArtifact('collages', localArtifacts[0]!.assetId)
  // Without the collage, Photo 1 is needed by nothing and goes. Photo 2 goes only if its
  // collection was deleted too: one removed photo ends as false, true, true, a deleted collection
  // as three times false.
  expect(files.map(existsSync)).toEqual([false, isListed, isListed])
})

test('A removal that can’t be saved deletes no file', async () => {
  const { library, state, files, storage } = await withGuestCollection()
  const assetIds = state.localArtifacts.map(({ assetId }) => assetId)
  // Refuses every write until `stop` is called, so a repeated attempt would fail as well.
  const stop = refuseWrites(storage, () => true)
  // The removals are wrapped in functions so that each starts only after the one before has
  // failed.
  for (const removal of [
    () => library.removeLocalArtifact(ID, assetIds[0]!),
    () => library.matchWithAccount(ID, { removedAssetIds: assetIds }),
    () => library.deleteCollection(ID),
  ]) {
    await expect(removal()).rejects.toThrow("Orvella couldn't save your collection changes. Try again.")
  }
  expect(files.every(existsSync)).toBe(true)
  stop()
  // `deleteCollection` removes the manifest before it saves the record. When saving fails it has
  // to write the manifest back, or the collection would be lost although the user was told that
  // nothing was saved.
  expect((await library.getCollectionSummaries()).map(({ id }) => id)).toContain(ID)
})

test('With a full disk, pictures and collections can still be removed', async () => {
  const { root, state, files } = await withGuestCollection()
  // Zero free bytes is below the 16 MiB limit under which a disk counts as full, so a failed save
  // leads to deleting files first and saving again.
  const disks = { ...realDisks, freeBytes: async () => 0 }
  // Starts again with the same `root`, so this library finds the existing collection but sees the
  // full disk.
  const { library, storage } = await startLibrary({ root, disks })
  for (const remove of [
    () => library.removeLocalArtifact(ID, state.localArtifacts[0]!.assetId),
    () => library.deleteCollection(ID),
  ]) {
    // Only the first write fails, as if the deleted files had made room for the second. The
    // refusal is set up anew for each removal, so both have to go through the retry.
    const stop = refuseWrites(storage, (write) => write === 1)
    await remove()
    stop()
  }
  // The first removal takes Photo 1 and the deletion takes the other two, so no file may be left.
  expect(files.some(existsSync)).toBe(false)
  expect((await library.getCollectionSummaries()).map(({ id }) => id)).toEqual(['system-downloads'])
})

test('A removed picture stays removed if another computer, which didn’t know of it yet, replaces the list', async () => {
  const { library, state, saveFolder } = await withGuestCollection()
  const { library: other } = await startLibrary({ saveFolder })
  const folder = join(saveFolder, 'Collections', ID)
  const manifest = join(folder, 'manifest.json')
  // The list from before the removal, which still names all three photos.
  const old = readFileSync(manifest)
  await library.removeLocalArtifact(ID, state.localArtifacts[0]!.assetId)
  const copy = join(folder, 'manifest (conflicted copy).json')
  // Cloud services leave such a copy when two computers change a file at once. Here it holds the
  // newer list, without Photo 1, while the main manifest goes back to the old one.
  copyFileSync(manifest, copy)
  // Both the computer that didn't know of the removal and the one that made it must reach the same
  // two photos and write them back to the manifest, not just show them.
  for (const reader of [other, library]) {
    writeFileSync(manifest, old)
    await reader.getCollectionSummaries()
    expect(titlesOf(await other.getCollectionState(ID))).toEqual(['Photo 2', 'Photo 3'])
    expect(JSON.parse(readFileSync(manifest, 'utf8'))).toMatchObject({ localArtifacts: { length: 2 } })
  }
})

test('A removed picture comes back if the user restores its collection from a backup', async () => {
  const { library, state, saveFolder } = await withGuestCollection()
  const folder = join(saveFolder, 'Collections', ID)
  const backup = testFolder()
  cpSync(folder, backup, { recursive: true })
  await library.removeLocalArtifact(ID, state.localArtifacts[0]!.assetId)
  // Brings back the old list together with Photo 1's file. In the previous test only the list came
  // back, and there the photo had to stay removed.
  cpSync(backup, folder, { recursive: true })
  // Reads the titles through both the state and the summaries, since either could still hide the
  // restored photo.
  const everywhere = async () => [
    titlesOf(await library.getCollectionState(ID)),
    (await library.getCollectionSummaries())
      .find(({ id }) => id === ID)!
      .localArtifacts.map(({ title }) => title),
  ]
  const all = ['Photo 1', 'Photo 2', 'Photo 3']
  expect(await everywhere()).toEqual([all, all])
  // Saves the collection once more: a removal that was still remembered could take the photo out
  // again at this point.
  await library.updateCollectionMetadata(ID, { name: 'Restored' })
  expect(await everywhere()).toEqual([all, all])
})

describe('In a cloud folder that two computers share', () => {
  async function withTwoComputers() {
    const saveFolder = join(testFolder(), 'Dropbox')
    mkdirSync(saveFolder)
    const computer = await withGuestCollection(saveFolder)
    // Shares only the save folder with the first library, so what one does reaches the other
    // through files in that folder.
    const { library: other } = await startLibrary({ saveFolder })
    return { ...computer, other }
  }

  /** Adds a photo to a collection of the account. */
  async function addToSofa({ library, photos, pictures }: Pick<Computer, 'library' | 'photos' | 'pictures'>) {
    const collectionMeta = { name: 'Sofa', userId: 'u', isLocalOnly: false }
    const request = { collectionId: 'sofa', collectionMeta, imageProcessor: pictures }
    const state = await library.appendToLocalCollection({ ...request, localInputs: await photos(4) })
    // The newest photo is the last in the list.
    return state.localArtifacts.at(-1)!
  }

  test('the other computer learns that the last photo was removed', async () => {
    const { other, ...computer } = await withTwoComputers()
    const { assetId } = await addToSofa(computer)
    // Makes the other computer work with the collection while its photo is still listed. It
    // therefore has to replace what it knows, rather than meet the collection for the first time
    // with an empty list.
    await other.updateCollectionMetadata('sofa', { name: 'Couch' })
    await computer.library.removeLocalArtifact('sofa', assetId)
    expect(await other.getLocalArtifacts('sofa')).toEqual([])
  })

  test('a photo that the other computer adds while the last one is removed here is listed', async () => {
    const { saveFolder, ...computer } = await withTwoComputers()
    const { assetId } = await addToSofa(computer)
    const folder = join(saveFolder, 'Collections', 'sofa')
    // Read before the removal, so this list still names the photo that is about to be removed.
    const copy = JSON.parse(readFileSync(join(folder, 'manifest.json'), 'utf8'))
    const added = {
      ...copy.localArtifacts[0],
      assetId: 'added',
      localPath: join(folder, 'artifacts', 'new.jpg'),
    }
    await computer.library.removeLocalArtifact('sofa', assetId)
    writeFileSync(added.localPath, '')
    copy.localArtifacts.push(added)
    // The copy names both the removed photo and the new one. Merging it must take over the new
    // photo without bringing back the other.
    writeFileSync(join(folder, 'manifest (conflicted copy).json'), JSON.stringify(copy))
    expect(await computer.library.getLocalArtifacts('sofa')).toMatchObject([{ assetId: 'added' }])
  })

  test('deleting a collection keeps a new photo of the other computer that isn’t listed yet', async () => {
    const { library, saveFolder } = await withTwoComputers()
    const artifacts = join(saveFolder, 'Collections', ID, 'artifacts')
    // The file lies in the collection's folder but no manifest names it, as when a cloud service
    // delivers a photo before the changed list.
    writeFileSync(join(artifacts, 'new.jpg'), '')
    await library.deleteCollection(ID)
    // The three listed photos are gone, and the folder remains because of the unknown file.
    expect(readdirSync(artifacts)).toEqual(['new.jpg'])
  })

  test.each(['removed', 'deleted with their collection'])(
    'photos stay if they are %s here after the other computer has made a collage of them',
    async (how) => {
      const { library, other, pictures: imageProcessor, photos, state, files } = await withTwoComputers()
      const collages = { collectionId: 'collages', collectionMeta: guest, imageProcessor }
      // This computer thereby knows the collages collection in a state without the collage. The
      // other computer adds it afterwards, so the deletion must look at what is in the shared
      // folder now.
      await library.appendToLocalCollection({ ...collages, localInputs: await photos(4) })
      const cells = [{ image: { localPath: files[0]! }, cropPct: null }]
      const recipe = { version: 1, kind: 'collage', orientationMode: 'landscape', collage: {}, cells }
      const localInputs = [{ ...(await photos(5))[0]!, recipe: recipe as never }]
      await other.appendToLocalCollection({ ...collages, localInputs })

      await (how === 'removed'
        ? library.removeLocalArtifact(ID, state.localArtifacts[0]!.assetId)
        : library.deleteCollection(ID))
      expect(existsSync(files[0]!)).toBe(true)
    },
  )

  test('a photo stays if a collage with it is removed before its collection’s list is downloaded', async () => {
    const { library, pictures: imageProcessor, photos, files, saveFolder } = await withTwoComputers()
    const cells = [{ image: { localPath: files[0]! }, cropPct: null }]
    const recipe = { version: 1, kind: 'collage', orientationMode: 'landscape', collage: {}, cells }
    const localInputs = [{ ...(await photos(4))[0]!, recipe: recipe as never }]
    const collages = { collectionId: 'collages', collectionMeta: guest, imageProcessor }
    const { localArtifacts } = await library.appendToLocalCollection({ ...collages, localInputs })

    const manifest = join(saveFolder, 'Collections', ID, 'manifest.json')
    // Hides the list, as if the cloud service had not delivered it yet, while the photo files are
    // already there.
    renameSync(manifest, `${manifest}.later`)
    const { library: newComputer } = await startLibrary({ saveFolder })
    // The new computer sees a photo that no list it can read mentions. Removing the last collage
    // that uses it would normally delete the file, but here another list may still name it.
    await newComputer.removeLocalArtifact('collages', localArtifacts[0]!.assetId)
    renameSync(`${manifest}.later`, manifest)
    expect(files.map(existsSync)).toEqual([true, true, true])
  })

  test('photos stay listed while macOS keeps them and their list only in iCloud', async () => {
    const { library, pictures: imageProcessor, photos, files, saveFolder } = await withTwoComputers()
    const manifest = join(saveFolder, 'Collections', ID, 'manifest.json')
    // Imitates the placeholders that macOS leaves for files kept only in iCloud: `manifest.json`
    // becomes `.manifest.json.icloud`.
    for (const path of [manifest, ...files])
      renameSync(path, join(dirname(path), `.${basename(path)}.icloud`))
    expect((await library.getCollectionSummaries()).map(({ id }) => id)).toContain(ID)
    const localInputs = await photos(4)
    const state = await library.appendToLocalCollection({ collectionId: ID, localInputs, imageProcessor })
    // The new photo must extend the old list. If the hidden manifest were taken for a missing one,
    // Photo 4 would stand alone.
    expect(titlesOf(state)).toEqual(['Photo 1', 'Photo 2', 'Photo 3', 'Photo 4'])
  })

  test('a deleted collection can be restored, even if the cloud folder downloads its list before its photos', async () => {
    const { library, saveFolder } = await withTwoComputers()
    const folder = join(saveFolder, 'Collections', ID)
    const backup = testFolder()
    cpSync(folder, backup, { recursive: true })
    await library.deleteCollection(ID)
    // The list arrives first and the photos second. After the first round the list names files
    // that don't exist yet, and they must not be dropped for that.
    for (const restored of ['manifest.json', 'artifacts']) {
      cpSync(join(backup, restored), join(folder, restored), { recursive: true })
      await library.getCollectionSummaries()
      expect(titlesOf(await library.getCollectionState(ID))).toEqual(['Photo 1', 'Photo 2', 'Photo 3'])
    }
  })

  test('a deleted collection that the other computer has renamed meanwhile doesn’t list its photos again', async () => {
    const { library, other, saveFolder } = await withTwoComputers()
    const manifest = join(saveFolder, 'Collections', ID, 'manifest.json')
    await other.updateCollectionMetadata(ID, { name: 'Summer' })
    // Keeps an older manifest than the one that is deleted: the other computer renames the
    // collection once more before the deletion.
    const renamed = readFileSync(manifest)
    await other.updateCollectionMetadata(ID, { name: 'Holidays' })
    await library.deleteCollection(ID)
    // Without `recursive` this fails if the folder still exists, so the deletion must have removed
    // it.
    mkdirSync(dirname(manifest))
    writeFileSync(manifest, renamed)
    await library.getCollectionSummaries()
    // The deletion leaves the ids of the removed photos in the record, and these must empty the
    // returning list for the other computer as well.
    expect(await other.getLocalArtifacts(ID)).toEqual([])
  })

  test.each(['before', 'after'])(
    'a photo that is added to a deleted collection brings back no other photo, if it is added %s the cloud reports the deletion',
    async (moment) => {
      const { library, other, pictures: imageProcessor, photos, saveFolder } = await withTwoComputers()
      // Gives the other computer its own knowledge of the collection, with three photos and the
      // name that is expected at the end.
      await other.updateCollectionMetadata(ID, { name: 'Summer' })
      const folder = join(saveFolder, 'Collections', ID)
      const manifest = readFileSync(join(folder, 'manifest.json'))
      await library.deleteCollection(ID)
      // In this case the other computer still sees the old manifest when it adds the photo. In the
      // other case the folder is already gone.
      if (moment === 'before') {
        mkdirSync(folder)
        writeFileSync(join(folder, 'manifest.json'), manifest)
      }
      const localInputs = await photos(4)
      await other.appendToLocalCollection({ collectionId: ID, localInputs, imageProcessor })

      for (const computer of [library, other]) {
        const listed = (await computer.getCollectionSummaries()).find(({ id }) => id === ID)
        expect(listed).toMatchObject({ name: 'Summer', localArtifacts: [{ title: 'Photo 4' }] })
        // The three deleted photos must not be reported as lost files either.
        expect((await computer.getCollectionStates([ID]))[ID]).not.toHaveProperty('missingFiles')
      }
    },
  )
})

test('A collection is deleted with its folder and its syncs; Downloads never is', async () => {
  const { library, saveFolder, photos } = await withGuestCollection()
  const [photo] = await photos(4)
  // Puts a picture into Downloads, so the comparison below would notice if the refused deletion
  // had touched it.
  await library.savePreparedImageToDownloads({ imagePath: photo!.localPath })
  expect(await library.deleteCollection(ID)).toBe(true)
  expect(existsSync(join(saveFolder, 'Collections', ID))).toBe(false)
  expect(await library.listTvSyncStatuses()).toEqual([])
  // Deleting a collection that is already gone succeeds too, so a repeated request does no harm.
  expect(await library.deleteCollection(ID)).toBe(true)

  const before = readAllFiles(saveFolder)
  await expect(library.deleteCollection('system-downloads')).rejects.toThrow(
    'This collection is managed by Orvella and cannot be deleted.',
  )
  expect(readAllFiles(saveFolder)).toEqual(before)
})

/** A library from an untrusted source could contain links to other folders of this computer. */
test.each([
  ['Collections/trip', '', false],
  ['Collections/trip/artifacts', 'artifacts', false],
  ['Collections/trip, if a collage needs one of them', '', true],
  ['Collections/trip/artifacts, if a collage needs one of them', 'artifacts', true],
])('files behind a linked folder are never deleted: %s', async (_, link, hasCollage) => {
  const [saveFolder, documents] = [testFolder(), testFolder()]
  const place = join(saveFolder, 'Collections', 'trip')
  await writeLibrary(documents, { trip: { photos: [1, 2], writtenAt: place } })
  const target = join(documents, 'Collections', 'trip')
  // An extra file that no list names. It must survive as well, because it lies behind the link and
  // not in the library's own folder.
  mkdirSync(join(target, 'thumbnails'))
  writeFileSync(join(target, 'thumbnails', 'other.jpg'), '')
  mkdirSync(dirname(join(place, link)), { recursive: true })
  // If only `artifacts` is linked, `trip` is an ordinary folder and needs a manifest of its own.
  // If `trip` itself is linked, the manifest is found through the link.
  if (link) copyFileSync(join(target, 'manifest.json'), join(place, 'manifest.json'))
  // The `junction` type matters only on Windows, where such links need no special rights; other
  // systems ignore it.
  symlinkSync(join(target, link), join(place, link), 'junction')
  // The manifest is left out because removing a picture may rewrite it through the link. The end
  // of the test checks only that it still exists.
  const { 'manifest.json': _manifest, ...before } = readAllFiles(target)

  const { library, pictures: imageProcessor, photos } = await startLibrary({ saveFolder })
  const [artifact, other] = await library.getLocalArtifacts('trip')
  if (hasCollage) {
    const cells = [{ image: { localPath: other!.localPath }, cropPct: null }]
    const recipe = { version: 1, kind: 'collage', orientationMode: 'landscape', collage: {}, cells }
    const localInputs = [{ ...(await photos(4))[0]!, recipe: recipe as never }]
    const meta = { collectionId: 'collages', collectionMeta: guest, imageProcessor }
    await library.appendToLocalCollection({ ...meta, localInputs })
  }
  await library.removeLocalArtifact('trip', artifact!.assetId)
  // The picture leaves the list although its file has to stay behind the link.
  expect(await library.getLocalArtifacts('trip')).toHaveLength(1)
  await library.deleteCollection('trip')
  // Any file that is missing or changed fails here, while additional ones are allowed.
  expect(readAllFiles(target)).toMatchObject(before)
  expect(existsSync(join(target, 'manifest.json'))).toBe(true)
})

describe('A guest’s collection joins the account', () => {
  const promotion = { sourceCollectionId: ID, targetCollectionId: 'account-1', userId: 'user-1' }

  test('under its new id, with its pictures and syncs', async () => {
    const { library, state, files, saveFolder } = await withGuestCollection()
    const { assetId } = state.localArtifacts[0]!
    const serverSync = { rowId: 'r', imageId: 'i', imageSource: 'museum', variantKey: '', syncedAt: 'then' }
    // Gives Photo 1 a sync record, so the test can see whether it survives the move to the new id.
    await library.matchWithAccount(ID, { syncedArtifacts: [{ assetId, ...serverSync }] })
    const summary = await library.promoteLocalOnlyCollection(promotion)
    expect(summary).toMatchObject({ id: 'account-1', userId: 'user-1', isLocalOnly: false, name: 'Holidays' })
    expect((await library.getCollectionSummaries())[1]).toEqual(summary)
    expect(summary.localArtifacts[0]).toMatchObject({ collectionId: 'account-1', serverSync })
    expect(summary.localArtifacts.map(({ localPath }) => existsSync(localPath))).toEqual([true, true, true])
    // The files were moved and not copied: none is left at its old path.
    expect(files.some(existsSync)).toBe(false)
    expect(existsSync(join(saveFolder, 'Collections', ID))).toBe(false)
    expect(await library.listTvSyncStatuses()).toMatchObject([{ collectionId: 'account-1', tvKey: TV }])

    // The user restores a collection that was deleted from the account on another device.
    const again = { ...promotion, sourceCollectionId: 'account-1', targetCollectionId: 'account-2' }
    // `account-1` is no longer a local-only collection, so promoting it again is refused unless
    // `restoreMissing` is set.
    await expect(library.promoteLocalOnlyCollection(again)).rejects.toThrow(
      'Only user-created local-only collections can be promoted',
    )
    const restored = await library.promoteLocalOnlyCollection({ ...again, restoreMissing: true })
    // Photo 1 loses its sync record here, unlike in the first promotion, because that record
    // belonged to the collection deleted from the account.
    expect(restored.localArtifacts.map(({ serverSync }) => serverSync)).toEqual([null, null, null])
  })

  test('or stays a guest’s collection, unchanged, if a step fails', async () => {
    const {
      library,
      state,
      saveFolder,
      storage,
      pictures: imageProcessor,
      photos,
    } = await withGuestCollection()
    const before = readAllFiles(saveFolder)
    const record = storage.view('localCollectionsState')

    // First failure: the new state can't be saved, so whatever was already moved has to be put
    // back.
    const stop = refuseWrites(storage, (write) => write === 1)
    await expect(library.promoteLocalOnlyCollection(promotion)).rejects.toThrow(
      'Could not persist promoted collection state',
    )
    stop()
    const taken = join(saveFolder, 'Collections', 'account-1')
    // Second failure: a folder with the target's name exists, and the promotion must refuse
    // instead of merging into it.
    mkdirSync(taken)
    await expect(library.promoteLocalOnlyCollection(promotion)).rejects.toThrow(
      'Collection directory already exists for account-1',
    )
    // Removes the test's own folder, since it would otherwise appear as a difference in the
    // comparison.
    rmSync(taken, { recursive: true })
    expect(readAllFiles(saveFolder)).toEqual(before)
    expect(storage.view('localCollectionsState')).toEqual(record)
    expect(await library.getCollectionState(ID)).toEqual(state)

    const localInputs = await photos(4)
    // Not awaited, so the promotion meets a photo that is still being added. It must refuse, and
    // the adding must still finish with four photos.
    const adding = library.appendToLocalCollection({ collectionId: ID, localInputs, imageProcessor })
    await expect(library.promoteLocalOnlyCollection(promotion)).rejects.toThrow('Wait until your photos')
    expect(titlesOf(await adding)).toHaveLength(4)
  })
})
