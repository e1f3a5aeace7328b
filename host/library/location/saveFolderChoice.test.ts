/*
 * Runs the library on temporary folders and checks where photos and their stored paths end up when
 * the save folder changes, a move is cut off or a drive disappears. Most tests start from
 * `createHousehold`, force a failure by replacing a disk operation, a storage write or a file
 * access, and then compare the folders with their earlier contents. `shownFrom` tells which
 * pictures the library still lists and finds. The `nas` object is shared by all tests, so it is
 * reset after each one.
 */
import { copyFileSync, existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import type * as fileSystem from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { LIBRARY_AWAY_MESSAGE } from '../../../shared/bridge/library'
import { testFolder } from '../../storage/testFolder'
import { realDisks, type Disks } from './moveFolder'
import { readAllFiles, guest, writeLibrary, otherDisks, startLibrary } from '../testLibrary'

/**
 * A folder on a NAS. While it is missing, errors about its files have the code that Node.js reports on Windows.
 * `afterFailure` is called after each of these errors.
 */
const nas = vi.hoisted(() => ({ folder: '', failedAccesses: 0, afterFailure: () => {} }))
// Vitest runs this call before the imports, so the factory can use `nas` only because `vi.hoisted`
// creates it just as early.
vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof fileSystem>()
  type Access = (path: string, ...rest: unknown[]) => Promise<unknown>
  // These six functions look at files or read them. The other functions of the module stay real,
  // and so does `existsSync`, which comes from `node:fs` and can therefore check the folder below.
  const names = ['access', 'opendir', 'readdir', 'readFile', 'realpath', 'stat'] as const
  const replaced = names.map((name): [string, Access] => [
    name,
    async (path, ...rest) => {
      // An empty `folder` turns the simulation off. Once the folder exists again, calls reach the
      // real functions without any reset.
      if (nas.folder && path.startsWith(nas.folder) && !existsSync(nas.folder)) {
        // Counted before the callback, so that `afterFailure` sees a number that includes this
        // failure.
        nas.failedAccesses += 1
        nas.afterFailure()
        throw Object.assign(new Error('unknown error'), { code: 'UNKNOWN' })
      }
      return (real[name] as Access)(path, ...rest)
    },
  ])
  // The replaced functions are spread last, so they win over the real ones with the same names.
  return { ...real, ...Object.fromEntries(replaced) }
})

const ID = 'local-1'

afterEach(() => {
  // `failedAccesses` keeps its value here, so a test that relies on the count must set it to 0
  // itself.
  Object.assign(nas, { folder: '', afterFailure: () => {} })
  vi.restoreAllMocks()
})

const collectionsIn = (saveFolder: string) => join(saveFolder, 'Collections')

/** A library with two photos, and the folder to which it will move. */
async function createHousehold(disks?: Disks) {
  const [saveFolder, next] = [testFolder(), testFolder()]
  const computer = await startLibrary({ saveFolder, disks })
  const { library, pictures: imageProcessor, photos, settings } = computer
  await library.convertToLocal({ collectionId: ID, collectionMeta: guest, imageProcessor })
  const localInputs = await photos(1, 2)
  await library.appendToLocalCollection({ collectionId: ID, localInputs, imageProcessor })
  return {
    ...computer,
    saveFolder,
    next,
    // Without an argument, the library moves to `next`, the empty folder made above.
    move: (saveFolderPath = next) =>
      library.updateLibraryPreferences({ saveFolderPath, moveExistingLibrary: true }),
    // A function, because the tests need the setting at the time of the call and not the one from
    // the start.
    savedFolder: () => settings.current().library.saveFolderPath,
  }
}

/** The titles of the collection's pictures whose files exist in the given save folder. */
async function shownFrom(
  { library }: Pick<Awaited<ReturnType<typeof startLibrary>>, 'library'>,
  saveFolder: string,
  collectionId = ID,
) {
  // If the collection isn't listed, the result is undefined, so a comparison with a list of titles
  // fails.
  const summary = (await library.getCollectionSummaries()).find(({ id }) => id === collectionId)
  // Both conditions matter: a stored path that still leads to the old folder is left out, and so
  // is a path in the right folder whose file is missing.
  return summary?.localArtifacts
    .filter(({ localPath }) => localPath.startsWith(collectionsIn(saveFolder)) && existsSync(localPath))
    .map(({ title }) => title)
}

test('the library can’t move while its drive is disconnected', async () => {
  const { saveFolder, next, move, savedFolder, ...household } = await createHousehold()
  // Renaming the save folder makes all its paths invalid at once, as a disconnected drive would.
  renameSync(saveFolder, `${saveFolder}-away`)
  await expect(move()).rejects.toThrow(LIBRARY_AWAY_MESSAGE)
  renameSync(`${saveFolder}-away`, saveFolder)
  // The refused move must have changed neither the settings nor the target, which would otherwise
  // hold the beginnings of a library.
  expect([savedFolder(), readdirSync(next)]).toEqual([saveFolder, []])
  expect(await shownFrom(household, saveFolder)).toEqual(['Photo 1', 'Photo 2'])
})

test('a folder in which nothing can be saved is refused, and choosing a library’s own folder means the one that contains it', async () => {
  const { saveFolder, savedFolder } = await createHousehold()
  const other = await startLibrary({ saveFolder: testFolder() })
  const choose = (saveFolderPath: string) => other.library.updateLibraryPreferences({ saveFolderPath })
  // This folder doesn't exist, so no trial folder can be created in it.
  await expect(choose(join(saveFolder, 'missing'))).rejects.toMatchObject({ code: 'FOLDER_UNUSABLE' })
  const collections = collectionsIn(saveFolder)
  expect(await other.library.inspectLibraryFolder(collections)).toMatchObject({ hasLibrary: true })
  // The chosen path ends in "Collections" and holds a manifest, so its parent is saved, which is
  // the household's own save folder.
  expect((await choose(collections)).library.saveFolderPath).toBe(savedFolder())
  // This folder is also called "Collections", but it contains no library. So Orvella uses the folder itself as the save
  // folder, and not its parent.
  const stamps = collectionsIn(testFolder())
  // "Europe" looks like a collection's folder but has no manifest, and a manifest is what marks a
  // library.
  mkdirSync(join(stamps, 'Europe'), { recursive: true })
  expect((await choose(stamps)).library.saveFolderPath).toBe(stamps)
})

// Both rows must give the same results, although `otherDisks` makes the move copy the library and
// delete the old one instead of renaming it.
describe.each([
  ['on the same disk', realDisks],
  ['to another disk', otherDisks],
])('The library moves %s', (_where, disks) => {
  test('completely, and all paths are updated', async () => {
    const household = await createHousehold(disks)
    const { saveFolder, next, move, storage, root } = household
    // Only the file names are kept for comparison, because the manifests contain paths and so
    // their contents change with the move.
    const before = Object.keys(readAllFiles(saveFolder))
    // An empty "Collections" folder at the target must not count as a library and must not block
    // the move.
    mkdirSync(collectionsIn(next), { recursive: true })

    expect((await move()).library.saveFolderPath).toBe(next)
    expect(existsSync(collectionsIn(saveFolder))).toBe(false)
    expect(Object.keys(readAllFiles(next))).toEqual(before)
    // A temporary folder left beside the library would show up here.
    expect(readdirSync(next)).toEqual(['Collections'])
    expect(await shownFrom(household, next)).toEqual(['Photo 1', 'Photo 2'])
    const record = JSON.stringify(storage.view('localCollectionsState'))
    expect(record).not.toContain(saveFolder)
    expect(record).not.toContain('pendingLibraryRebase')
    // `readAllFiles` gives the contents in base64, so they are decoded before the search for the
    // old path.
    expect(Object.values(readAllFiles(next)).some((file) => atob(file).includes(saveFolder))).toBe(false)

    // This time the contents are compared too: a start after a completed move must not rewrite any
    // file.
    const settled = readAllFiles(next)
    await startLibrary({ root, disks })
    expect(readAllFiles(next)).toEqual(settled)
  })

  test('not at all if the settings can’t be saved', async () => {
    const household = await createHousehold(disks)
    const { saveFolder, next, move, storage, savedFolder } = household
    const before = readAllFiles(saveFolder)
    // The real method is bound before the spy replaces it. Otherwise the mock would call itself.
    const write = storage.atomicWrite.bind(storage)
    // For the settings, the mock resolves to false without writing anything. Other keys are still
    // written, so the record of the pending move can be saved and the failure comes at the
    // settings.
    const refusing = vi
      .spyOn(storage, 'atomicWrite')
      .mockImplementation(async (key, ...rest) => key !== 'appSettings' && write(key, ...rest))
    await expect(move()).rejects.toThrow("Orvella couldn't save your settings. Try again.")
    refusing.mockRestore()
    // Names and contents must match, so manifests that already had new paths would fail here.
    expect(readAllFiles(saveFolder)).toEqual(before)
    expect(existsSync(collectionsIn(next))).toBe(false)
    expect(savedFolder()).toBe(saveFolder)

    // The second attempt shows that the failed one left nothing behind that blocks a move.
    await move()
    expect(await shownFrom(household, next)).toEqual(['Photo 1', 'Photo 2'])
  })

  test('never into a folder that has a library already', async () => {
    const household = await createHousehold(disks)
    const { saveFolder, next, move, savedFolder } = household
    // The other library shares no collection with this one, and the move is refused all the same,
    // without any attempt to merge them.
    await writeLibrary(next, { other: { photos: [5] } })
    const both = [readAllFiles(saveFolder), readAllFiles(next)]
    await expect(move()).rejects.toThrow('The new save folder already has a Collections library.')
    expect([readAllFiles(saveFolder), readAllFiles(next)]).toEqual(both)
    expect(savedFolder()).toBe(saveFolder)
  })
})

test('before a computer changes to another one’s library, its own photos are copied there, and each photo is listed once', async () => {
  // Both computers start with the same collection id and with Photos 1 and 2, so these two exist
  // twice when the libraries are joined.
  const [laptop, desktop] = [await createHousehold(), await createHousehold()]
  const add = async ({ library, photos, pictures }: typeof laptop, collectionId: string, number: number) => {
    const localInputs = await photos(number)
    await library.appendToLocalCollection({ collectionId, localInputs, imageProcessor: pictures })
  }
  // The laptop now has 1, 2 and 3 in the shared id, and 4 in a collection that the desktop doesn't
  // have. Joined with the desktop's 1 and 2, the first must list 1, 2, 3 and not 1, 2, 1, 2, 3.
  await add(laptop, ID, 3)
  await add(laptop, 'only here', 4)
  const before = readAllFiles(laptop.saveFolder)
  const { saveFolder } = desktop
  await laptop.library.copyCollectionsTo(saveFolder)
  // `moveExistingLibrary` isn't set, so the laptop's old library must stay where it is, as the
  // next check shows.
  await laptop.library.updateLibraryPreferences({ saveFolderPath: saveFolder })

  expect(readAllFiles(laptop.saveFolder)).toEqual(before)
  // The desktop was told nothing about the copy, so it must find the added photos in the shared
  // folder by itself.
  for (const computer of [laptop, desktop]) {
    expect(await shownFrom(computer, saveFolder)).toEqual(['Photo 1', 'Photo 2', 'Photo 3'])
    expect(await shownFrom(computer, saveFolder, 'only here')).toEqual(['Photo 4'])
  }
})

test('if a computer leaves a shared library, both computers keep all photos', async () => {
  const laptop = await createHousehold()
  const { saveFolder, next } = laptop
  const desktop = await startLibrary({ saveFolder })
  // This call comes before the snapshot, so any file that it writes is already part of the
  // expected contents.
  await desktop.library.writeSentFiles({})
  const before = readAllFiles(saveFolder)
  await laptop.move()
  // When one computer uses the library, a move empties the old folder. Here the old files must
  // stay unchanged, because the desktop still reads them.
  expect(readAllFiles(saveFolder)).toEqual(before)
  expect(await shownFrom(desktop, saveFolder)).toEqual(['Photo 1', 'Photo 2'])
  expect(await shownFrom(laptop, next)).toEqual(['Photo 1', 'Photo 2'])
})

test('a photo that two computers had before they shared a library doesn’t come back when it is removed', async () => {
  const [laptop, desktop] = [await createHousehold(), await createHousehold()]
  const { saveFolder } = desktop
  await laptop.library.copyCollectionsTo(saveFolder)
  // Taken before the laptop changes over. It is the first entry, Photo 1, which both computers had
  // on their own.
  const [photo] = (await desktop.library.getCollectionStates([ID]))[ID]!.localArtifacts
  await laptop.library.updateLibraryPreferences({ saveFolderPath: saveFolder })
  // The removal happens on the desktop, while the laptop knew the same photo from its own former
  // library. If the laptop added it again from there, the list would be Photo 1 and Photo 2.
  await desktop.library.removeLocalArtifact(ID, photo!.assetId)
  for (const computer of [laptop, desktop]) expect(await shownFrom(computer, saveFolder)).toEqual(['Photo 2'])
})

test('the library doesn’t move while photos are added, and photos added during a move wait for its end', async () => {
  // Filled in later, because the disks are needed to create the household, and adding a photo
  // needs the finished household.
  let addAnother: (() => Promise<unknown>) | undefined
  let another: Promise<unknown> | undefined
  const household = await createHousehold({
    ...otherDisks,
    copyFolder: async (from, to) => {
      // Starting the addition inside the copy guarantees that the move is under way. It must not
      // be awaited here: the addition waits for the end of the move, and the move waits for this
      // function.
      another = addAnother!()
      await realDisks.copyFolder(from, to)
    },
  })
  const { library, pictures: imageProcessor, photos, saveFolder, next, move, savedFolder } = household
  const [third, fourth] = await photos(3, 4)
  const add = (photo: typeof third) =>
    library.appendToLocalCollection({ collectionId: ID, localInputs: [photo!], imageProcessor })
  addAnother = () => add(fourth)

  // Not awaited, so that the addition is still running when the move is requested.
  const adding = add(third)
  await expect(move()).rejects.toThrow('Wait until your photos have been saved, then try again.')
  expect(savedFolder()).toBe(saveFolder)
  expect(readdirSync(next)).toEqual([])
  // The first addition must be finished before the next move, or that one would be refused too.
  await adding

  await move()
  await another
  // Photo 4 was requested during the copy and must be in the new folder. Had it been saved at the
  // old place, it would be missing here.
  expect(await shownFrom(household, next)).toEqual(['Photo 1', 'Photo 2', 'Photo 3', 'Photo 4'])
  expect(existsSync(collectionsIn(saveFolder))).toBe(false)
})

test('if the new disk is full, the library stays at its old place and leaves no files on the disk', async () => {
  let isFull = true
  const household = await createHousehold({
    ...otherDisks,
    copyFolder: async (from, to) => {
      // The files are really copied before the error is thrown, so the library has something to
      // remove from the target.
      await realDisks.copyFolder(from, to)
      if (isFull) throw Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC' })
    },
  })
  const { saveFolder, next, move, savedFolder } = household
  const before = readAllFiles(saveFolder)
  await expect(move()).rejects.toThrow('ENOSPC')
  expect(readAllFiles(saveFolder)).toEqual(before)
  // The list must be quite empty, so a partial copy under a temporary name would fail the test as
  // well.
  expect(readdirSync(next)).toEqual([])
  expect(savedFolder()).toBe(saveFolder)

  isFull = false
  await move()
  expect(await shownFrom(household, next)).toEqual(['Photo 1', 'Photo 2'])
})

describe('When the host ends in the middle of a move, the next start', () => {
  /**
   * Simulates a host that ended during a move, and starts the host again. `happens` simulates what the host had done
   * with the files before it ended.
   */
  async function cutOff(happens: (from: string, to: string) => void) {
    const household = await createHousehold()
    const { saveFolder, next, storage, root } = household
    // With `recursive`, it is no error that the folder exists already.
    mkdirSync(next, { recursive: true })
    const record = storage.view<object>('localCollectionsState')
    // There is no `isCopied`, so the entry describes a move by renaming. The settings still name
    // the old save folder, because nothing has changed them.
    const pendingLibraryRebase = { from: saveFolder, to: next, startedAt: '2026-01-01T00:00:00.000Z' }
    await storage.atomicWrite('localCollectionsState', { ...record, pendingLibraryRebase })
    happens(collectionsIn(saveFolder), collectionsIn(next))
    // The same `root` gives the new host the stored settings and the record of the one that ended.
    const restarted = await startLibrary({ root })
    // Whichever folder wins, the entry must be gone, or each later start would deal with the same
    // move again.
    expect(JSON.stringify(restarted.storage.view('localCollectionsState'))).not.toContain(
      'pendingLibraryRebase',
    )
    return { ...restarted, saveFolder, next, folder: restarted.settings.current().library.saveFolderPath }
  }

  test('finds the library at its new place', async () => {
    // The files have moved but the settings haven't changed, so the start must see from the files
    // that the new place is right, and save it.
    const restarted = await cutOff((from, to) => renameSync(from, to))
    expect(restarted.folder).toBe(restarted.next)
    expect(await shownFrom(restarted, restarted.next)).toEqual(['Photo 1', 'Photo 2'])
  })

  test('keeps the old library if only a part of it was copied, and deletes the part', async () => {
    // The partial copy has a temporary name beside "Collections". The missing final name shows
    // that the copy wasn't completed.
    const restarted = await cutOff((_from, to) =>
      mkdirSync(join(`${to}.0f8fad5b-d9cb-469f-a165-70867728950e.tmp`, ID), { recursive: true }),
    )
    expect(restarted.folder).toBe(restarted.saveFolder)
    expect(await shownFrom(restarted, restarted.saveFolder)).toEqual(['Photo 1', 'Photo 2'])
    expect(readdirSync(restarted.next)).toEqual([])
  })
})

describe('When the host ends after the whole library was copied to another disk, the next start', () => {
  const moments = ['before the settings', 'before the deletion', 'during the deletion'] as const

  /**
   * Begins to move the library, and blocks the move just before the settings are changed, or just before or while the
   * old library is deleted, as if the host had ended. `restart` starts a new host.
   */
  async function cutOff(moment: (typeof moments)[number]) {
    let arrive = () => {}
    // The function given to a promise runs at once, so `arrive` is already the real resolver when
    // the disks or the storage use it.
    const arrived = new Promise<void>((resolve) => (arrive = resolve))
    // Reports that the chosen moment is reached and then returns a promise that never settles. The
    // move hangs there and does nothing more, like a host that has ended.
    const stop = <T>() => (arrive(), new Promise<T>(() => {}))
    const household = await createHousehold({
      ...otherDisks,
      rename: async (from, to) => {
        // Deleting the old library begins with renaming it inside its own parent folder, which
        // tells this rename from others. `household` is read when a rename happens, so none may go
        // through these disks before `createHousehold` has returned.
        const isDeletion = from === collectionsIn(household.saveFolder) && dirname(from) === dirname(to)
        // For "during the deletion", the old folder gets its new name before the stop. For "before
        // the deletion", the stop comes first and the folder keeps its name.
        if (!isDeletion || moment === 'during the deletion') await otherDisks.rename(from, to)
        if (isDeletion) await stop()
      },
    })
    const { storage, saveFolder, next, root, move } = household
    const write = storage.atomicWrite.bind(storage)
    // For "before the settings", the copy is complete but the settings still name the old folder.
    // The rename above is then never reached.
    vi.spyOn(storage, 'atomicWrite').mockImplementation((key, ...rest) =>
      key === 'appSettings' && moment === 'before the settings' ? stop() : write(key, ...rest),
    )
    // This promise never settles, so the test waits for `arrived` instead.
    void move()
    await arrived
    const restart = () => startLibrary({ root, disks: otherDisks })
    // Read after the stop, when the copy is complete. The tests later check that the restart keeps
    // exactly these files.
    return { saveFolder, next, restart, files: Object.keys(readAllFiles(next)) }
  }

  test.each(moments)('uses the copy and deletes the old library, if the host ended %s', async (moment) => {
    const { saveFolder, next, restart, files } = await cutOff(moment)
    const restarted = await restart()
    expect(restarted.settings.current().library.saveFolderPath).toBe(next)
    expect(await shownFrom(restarted, next)).toEqual(['Photo 1', 'Photo 2'])
    // The old save folder must be empty, which includes the renamed folder from a deletion that
    // had begun.
    expect([readdirSync(saveFolder), Object.keys(readAllFiles(next))]).toEqual([[], files])
  })

  test('keeps using the old library if the new disk is disconnected, and never deletes it', async () => {
    const { saveFolder, next, restart } = await cutOff('before the settings')
    const disk = join(testFolder(), 'disk')
    // Takes the finished copy out of reach, so the restart finds a pending move whose target is
    // missing.
    renameSync(next, disk)
    const { library, photos, pictures: imageProcessor } = await restart()
    // From here on the old library is newer than the copy: it has Photos 1 to 3, and the copy has
    // 1 and 2.
    await library.appendToLocalCollection({ collectionId: ID, localInputs: await photos(3), imageProcessor })
    renameSync(disk, next)
    // The disk is back, and another start must not take up the old move again. If it did, Photo 3
    // would be lost with the old library.
    expect(await shownFrom(await restart(), saveFolder)).toEqual(['Photo 1', 'Photo 2', 'Photo 3'])
  })
})

describe('While the drive with the library is disconnected', () => {
  /**
   * When a drive is disconnected, some systems leave an empty folder (the mount point) in its place, and others leave
   * nothing.
   */
  test.each([
    ['empty mount point, Orvella runs', true, false],
    ['empty mount point, Orvella starts', true, true],
    ['no mount point, Orvella runs', false, false],
    ['no mount point, Orvella starts', false, true],
    ['a NAS is off on Windows, Orvella runs', false, false],
    ['a NAS is off on Windows, Orvella starts', false, true],
  ])('nothing is written, deleted or forgotten: %s', async (how, hasMountPoint, isStart) => {
    const household = await createHousehold(otherDisks)
    const { saveFolder, root } = household
    // Switches on the failing accesses. They begin with the rename below, because the folder still
    // exists until then.
    if (how.includes('NAS')) nas.folder = saveFolder
    const before = readAllFiles(saveFolder)
    const drive = join(testFolder(), 'drive')
    renameSync(saveFolder, drive)
    if (hasMountPoint) mkdirSync(saveFolder)

    // A running host may remember things about the library, while a new one has to judge the drive
    // from what is stored.
    const computer = isStart ? await startLibrary({ root, disks: otherDisks }) : household
    const { library, pictures: imageProcessor, photos } = computer
    const [photo] = await photos(3)
    const listed = await library.getCollectionSummaries()
    // The collections and the two photos are still listed, although no file can be read. An empty
    // list would mean that the photos had been forgotten.
    expect(listed.map(({ name, localArtifacts }) => [name, localArtifacts.length])).toEqual([
      ['Downloads', 0],
      ['Holidays', 2],
    ])
    const { assetId, localPath } = listed[1]!.localArtifacts[0]!
    // The entries are functions, so each change starts after the one before it has been refused,
    // and they can't disturb one another.
    for (const change of [
      () => library.appendToLocalCollection({ collectionId: ID, localInputs: [photo!], imageProcessor }),
      () => library.savePreparedImageToDownloads({ imagePath: photo!.localPath }),
      () => library.convertToLocal({ collectionId: 'local-2', collectionMeta: guest, imageProcessor }),
      () => library.updateCollectionMetadata(ID, { name: 'Summer' }),
      () => library.removeLocalArtifact(ID, assetId),
      () => library.deleteCollection(ID),
      () =>
        library.promoteLocalOnlyCollection({ sourceCollectionId: ID, targetCollectionId: 'a', userId: 'u' }),
      () => library.listArtifactsAndMissingFiles(ID),
      () => library.requireLibraryIfFileIsInIt(localPath),
    ]) {
      await expect(change()).rejects.toThrow(LIBRARY_AWAY_MESSAGE)
    }
    // While the drive is disconnected, the user can still change a collection of the account that has no files in the
    // library.
    await library.updateCollectionMetadata('account-1', { name: 'Winter' })
    // An account collection without files needs no library, so it gives an empty result and not
    // the error for a missing drive.
    expect(await library.listArtifactsAndMissingFiles('account-1')).toEqual({ artifacts: [], missing: [] })
    expect(await library.deleteCollection('account-1')).toBe(true)
    // An empty mount point must still be empty, and a folder that was missing must not have been
    // created.
    expect(hasMountPoint ? readdirSync(saveFolder) : existsSync(saveFolder)).toEqual(
      hasMountPoint ? [] : false,
    )

    // Removes the mount point so that the drive can take its place. `force` covers the rows in
    // which there is none.
    rmSync(saveFolder, { recursive: true, force: true })
    renameSync(drive, saveFolder)
    expect(readAllFiles(saveFolder)).toEqual(before)
    expect(await shownFrom(computer, saveFolder)).toEqual(['Photo 1', 'Photo 2'])
    // The same host can save again as soon as the drive is back. No restart or new choice of
    // folder is needed.
    await library.appendToLocalCollection({ collectionId: ID, localInputs: [photo!], imageProcessor })
    expect(await shownFrom(computer, saveFolder)).toEqual(['Photo 1', 'Photo 2', 'Photo 3'])
  })

  test('a NAS isn’t accessed for each collection, because each access can take seconds', async () => {
    const { library, saveFolder } = await createHousehold()
    renameSync(saveFolder, join(testFolder(), 'drive'))
    Object.assign(nas, { folder: saveFolder, failedAccesses: 0 })
    const { [ID]: holidays } = await library.getCollectionStates([ID, 'system-downloads', 'account-1'])
    expect(holidays!.missingFiles).toHaveLength(2)
    // Three collections were requested and two files are missing, yet only two accesses may fail
    // in all. A check for each collection would raise the number.
    expect(nas.failedAccesses).toBe(2)
  })

  test('if a NAS is switched on while a collection is renamed, photos of another computer stay in it', async () => {
    const { library, saveFolder, pictures: imageProcessor } = await createHousehold(otherDisks)
    await library.convertToLocal({ collectionId: 'trip', collectionMeta: guest, imageProcessor })
    // Writes the manifest directly, as another computer would. This host converted the collection
    // without photos, so its own record doesn't have the two.
    await writeLibrary(saveFolder, { trip: { photos: [1, 2], type: 'local' } })
    const drive = join(testFolder(), 'drive')
    renameSync(saveFolder, drive)
    // The drive returns right after the second failed access, in the middle of the rename. The
    // comparison with exactly 2 makes sure that it is moved back once.
    const afterFailure = () => void (nas.failedAccesses === 2 && renameSync(drive, saveFolder))
    Object.assign(nas, { folder: saveFolder, failedAccesses: 0, afterFailure })
    // The change is refused although the drive is back by now. Going on with what was known while
    // it was away could write a manifest without the other computer's photos.
    await expect(library.updateCollectionMetadata('trip', { name: 'Summer' })).rejects.toThrow(
      LIBRARY_AWAY_MESSAGE,
    )
    expect((await library.getCollectionState('trip')).localArtifacts).toHaveLength(2)
  })

  test('a picture that was already being made isn’t saved into the empty mount point', async () => {
    const { library, saveFolder, photos, pictures: imageProcessor } = await createHousehold(otherDisks)
    const [photo] = await photos(3)
    // Bound before the spy is set, so the mock can still do the real work.
    const fit = imageProcessor.resizeToFillAndDeleteSource.bind(imageProcessor)
    vi.spyOn(imageProcessor, 'resizeToFillAndDeleteSource').mockImplementation(async (picture, ...rest) => {
      const copy = join(testFolder(), 'copy.jpg')
      // The picture is copied before the drive goes away, so that the real method can finish and
      // the test reaches the saving of its result.
      copyFileSync(picture, copy)
      renameSync(saveFolder, join(testFolder(), 'drive'))
      mkdirSync(saveFolder)
      return fit(copy, ...rest)
    })
    // The processing mode makes the library call the method that is replaced above.
    const localInputs = [{ ...photo!, processingMode: 'resize' as const }]
    await expect(
      library.appendToLocalCollection({ collectionId: ID, localInputs, imageProcessor }),
    ).rejects.toThrow(LIBRARY_AWAY_MESSAGE)
    // The empty mount point is an ordinary folder, so writing into it would succeed. The library
    // has to notice by itself that its drive is gone.
    expect(readdirSync(saveFolder)).toEqual([])
  })

  test('choosing the same save folder again creates a new library', async () => {
    const { library, saveFolder, photos } = await createHousehold(otherDisks)
    // Deletes the library but keeps the save folder, which looks just like an empty mount point.
    rmSync(collectionsIn(saveFolder), { recursive: true })
    // Saving another preference isn't a choice of folder, so it must not create a library. Passing
    // `saveFolderPath` below is one, even though the path is the same.
    await library.updateLibraryPreferences({ defaultDownloadsCollectionId: 'system-downloads' })
    expect(existsSync(collectionsIn(saveFolder))).toBe(false)
    await library.updateLibraryPreferences({ saveFolderPath: saveFolder })
    const [photo] = await photos(3)
    const { savedPath } = await library.savePreparedImageToDownloads({ imagePath: photo!.localPath })
    expect(existsSync(savedPath)).toBe(true)
  })
})

// The last column tells whether a missing library may be created again. Where the folder may
// merely be out of reach, it must count as away.
test.each([
  ['the Downloads folder', 'home/Downloads', realDisks, true],
  ['a folder on the computer’s own disk', 'Art', realDisks, true],
  ['another disk, which may have left an empty folder in its place', 'Art', otherDisks, false],
  ['a cloud folder', 'home/Dropbox (Home)', realDisks, false],
])('a library that disappears from %s is created again: %s %j %s', async (_, name, disks, isCreated) => {
  const root = testFolder()
  const saveFolder = join(root, name)
  mkdirSync(saveFolder, { recursive: true })
  const {
    photos,
    pictures: imageProcessor,
    library: before,
  } = await startLibrary({ root, saveFolder, disks })
  const collection = { collectionId: ID, collectionMeta: guest, imageProcessor }
  await before.appendToLocalCollection({ ...collection, localInputs: await photos(1) })
  rmSync(collectionsIn(saveFolder), { recursive: true })
  // The flag may be absent, which means that the library isn't away.
  const { isLibraryAway = false } = (await before.getCollectionStates([ID]))[ID]!
  expect(isLibraryAway).toBe(!isCreated)

  // Only `root` is passed, so the new host must know the save folder, and what kind of place it
  // is, from what was stored before.
  const { library } = await startLibrary({ root })
  const adding = library.appendToLocalCollection({ ...collection, localInputs: await photos(2) })
  // For a library that is away, the test ends here, because the rest needs a library that was
  // created again.
  if (!isCreated) return expect(adding).rejects.toThrow(LIBRARY_AWAY_MESSAGE)
  // Photo 1 keeps its entry although its file was deleted, and the new photo follows it. That is
  // why exactly the first one is reported as missing below.
  const [gone, added] = (await adding).localArtifacts
  expect(existsSync(added!.localPath)).toBe(true)
  expect((await library.getCollectionStates([ID]))[ID]!.missingFiles).toEqual([gone!.assetId])
  rmSync(collectionsIn(saveFolder), { recursive: true })
  const names = async () => (await library.getCollectionSummaries()).map((listed) => listed.name)
  expect(await names()).toEqual(['Downloads', 'Holidays'])
  // The folder has been deleted a second time, so this also shows that a collection without any
  // files on the disk can be deleted.
  await library.deleteCollection(ID)
  expect(await names()).toEqual(['Downloads'])
})

describe('A collection from before the user chose a save folder', () => {
  async function withoutSaveFolder() {
    const computer = await startLibrary()
    const [photo] = await computer.photos(7)
    // No save folder is set yet, so the photo goes to the old place inside the user data.
    await computer.library.savePreparedImageToDownloads({ imagePath: photo!.localPath, sourceImage: photo })
    return { ...computer, legacy: join(computer.desktop.paths.userData, 'local-collections') }
  }

  test.each([
    ['', realDisks],
    [' on another disk', otherDisks],
  ])('moves into the library%s', async (_where, disks) => {
    // The first host runs without a save folder. The next one uses the same `root` and has one, so
    // the collection has to move when it starts.
    const { root, legacy } = await withoutSaveFolder()
    const saveFolder = testFolder()
    const { library, settings } = await startLibrary({ root, saveFolder, disks })
    const [downloads] = await library.getCollectionSummaries()
    const { localPath } = downloads!.localArtifacts[0]!
    expect(localPath.startsWith(collectionsIn(saveFolder))).toBe(true)
    expect(existsSync(localPath)).toBe(true)
    // The old folder itself must be gone too, and not just the collection in it.
    expect(existsSync(legacy)).toBe(false)
    expect(settings.current().library.migrationVersion).toBe(1)
  })

  test('stays at its old place if the library has it too or the move fails; others still move', async () => {
    const { root, legacy } = await withoutSaveFolder()
    // Two more collections, both empty: "another" can move, and "stuck" meets the error below.
    for (const name of ['another', 'stuck']) mkdirSync(join(legacy, name))
    const before = readAllFiles(legacy)
    const saveFolder = testFolder()
    // The library already has this id with a different photo, so moving the old folder there would
    // replace it or mix the two.
    await writeLibrary(saveFolder, { 'system-downloads': { photos: [1] } })
    const rename: Disks['rename'] = async (from, to) => {
      if (from.endsWith('stuck')) throw new Error('EIO: i/o error')
      await realDisks.rename(from, to)
    }
    const { library } = await startLibrary({ root, saveFolder, disks: { ...realDisks, rename } })
    const downloads = await library.getLocalArtifacts('system-downloads')
    // Both photos are listed under one id, one from the library and one from the old place, and
    // both files exist.
    expect(downloads.map(({ localPath }) => existsSync(localPath))).toEqual([true, true])
    expect(readdirSync(legacy).sort()).toEqual(['stuck', 'system-downloads'])
    // `before` holds files, and the folder that moved was empty. So the contents must be the same
    // as at the start.
    expect(readAllFiles(legacy)).toEqual(before)
    expect(existsSync(join(collectionsIn(saveFolder), 'another'))).toBe(true)
  })
})
