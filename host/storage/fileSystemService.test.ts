/*
 * Runs the service on real files in a new folder for each test, with a scripted desktop in place
 * of the system's dialogs and grants. A test, or the `beforeEach` of its group, calls `start`
 * first, which replaces the shared desktop, storage and service. The results are then checked in
 * three places: the calls that the desktop recorded, the grants in the storage, and the disk.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { BuildKind } from '../../platform/desktop'
import { fakeGrantForPath, ScriptedDesktop } from '../../platform/scripted/desktop'
import { AtomicStorageService } from './atomicStorageService'
import { FileSystemService } from './fileSystemService'
import { testFolder } from './testFolder'

let desktop: ScriptedDesktop
let files: FileSystemService
let storage: AtomicStorageService
let folder: string

/**
 * Creates the service for the given kind of build. `choices` are the user's answers to file dialogs, in this order;
 * null cancels a dialog.
 */
function start(buildKind: BuildKind, ...choices: (string[] | null)[]): void {
  desktop = new ScriptedDesktop({
    root: join(folder, 'desktop'),
    platform: 'darwin',
    buildKind,
    // Both kinds of dialog take from the same queue, so the answers must be in the order in which
    // a test opens dialogs. An empty queue counts as cancelling, so an unexpected dialog can't
    // succeed.
    onOpenDialog: () => choices.shift() ?? null,
    onSaveDialog: () => choices.shift()?.[0] ?? null,
  })
  storage = new AtomicStorageService({ folder: desktop.paths.userData, key: 'some-key' })
  storage.openForWriting()
  files = new FileSystemService(desktop, storage)
}

function write(path: string, content: string): string {
  const file = join(folder, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
  return file
}

/**
 * Reads from the storage, not through the service. The result is an empty object both when nothing
 * was ever stored and when the last grant was removed.
 */
const storedGrants = () => storage.atomicRead<object>('masSecurityScopedBookmarks', 'object', {})

/**
 * Starts and stops stay in one list, in the order of the calls, so that tests can check how they
 * are nested.
 */
const accesses = () =>
  desktop.calls.filter(({ name }) => /AccessingGrant/.test(name)).map(({ name, args }) => [name, args[0]])

beforeEach(() => {
  folder = testFolder()
})

describe('on the App Store build', () => {
  // Stores a grant without a dialog. This has an effect only after `start('mac-app-store')`,
  // because other builds ignore grants.
  const grant = (path: string) => files.saveSecurityScopedBookmark(path, fakeGrantForPath(path))

  it('uses the grant of the nearest folder for each path, each grant only once, and releases them in reverse order', async () => {
    start('mac-app-store')
    const [outer, inner] = [join(folder, 'Pictures'), join(folder, 'Pictures/2026')]
    await grant(outer)
    await grant(inner)
    // The first path belongs to `inner`, whose key is longer than that of `outer`. The second
    // becomes "Pictures/b.jpg", so only `outer` covers it, and the third finds `outer` already in
    // use. The temp folder, the blank text and null are skipped, so six entries lead to two
    // grants.
    const wanted = [
      join(inner, 'a.jpg'),
      join(inner, '../b.jpg'),
      join(outer, 'c.jpg'),
      desktop.paths.temp,
      ' ',
      null,
    ]
    const answer = await files.withScopedAccess(wanted, () => {
      expect(desktop.accessesHeld).toEqual([fakeGrantForPath(inner), fakeGrantForPath(outer)])
      return 'done'
    })
    expect(answer).toBe('done')
    expect(accesses()).toEqual([
      ['startAccessingGrant', fakeGrantForPath(inner)],
      ['startAccessingGrant', fakeGrantForPath(outer)],
      ['stopAccessingGrant', fakeGrantForPath(outer)],
      ['stopAccessingGrant', fakeGrantForPath(inner)],
    ])
  })

  it('fails before the operation if there is no grant for a path', async () => {
    start('mac-app-store')
    await grant(join(folder, 'Pictures'))
    const operation = vi.fn()
    // "Pictures 2" starts with the same letters as the granted folder but isn't inside it, so
    // comparing the texts alone would wrongly find a grant.
    await expect(files.withScopedAccess(join(folder, 'Pictures 2'), operation)).rejects.toMatchObject({
      message: 'Orvella lost access to "Pictures 2". Please re-select it in Orvella to continue.',
      code: 'FOLDER_NOT_GRANTED',
    })
    expect(operation).not.toHaveBeenCalled()
    // A missing grant isn't an access error of the system, so the grants of other folders must
    // survive it.
    expect(files.getBookmarkEntry(join(folder, 'Pictures/a'))).not.toBeNull()
  })

  // The system can refuse when the access starts or later, during the operation. The cases are
  // functions because `desktop` and `folder` have no values yet when this table is built.
  it.each([
    [
      'the grant',
      () => void desktop.brokenGrants.add(fakeGrantForPath(join(folder, 'Library'))),
      () => 'never run',
    ],
    ['the operation', () => {}, () => Promise.reject(Object.assign(new Error('no'), { code: 'EPERM' }))],
  ])('forgets the grant when the system refuses %s', async (_name, refuse, operation) => {
    start('mac-app-store', [join(folder, 'Library')])
    const library = join(folder, 'Library')
    await grant(library)
    refuse()
    await expect(files.withScopedAccess(join(library, 'a.jpg'), operation)).rejects.toMatchObject({
      code: 'LIBRARY_ACCESS_DENIED',
      message: 'Orvella lost access to "a.jpg". Please re-select it in Orvella to continue.',
    })
    // The refused path was the file, but the grant that covered it was stored for its folder, and
    // that one is removed.
    expect(await storedGrants()).toEqual({})
    expect(desktop.accessesHeld).toEqual([])

    desktop.brokenGrants.clear()
    // Takes the queued choice and stores a new grant for the same folder.
    await files.selectSaveFolder()
    expect(await files.withScopedAccess(join(library, 'a.jpg'), () => 'works again')).toBe('works again')
  })

  it('passes other failures on and keeps the grant', async () => {
    start('mac-app-store')
    const library = join(folder, 'Library')
    await grant(library)
    // The read throws synchronously, which must also arrive as a rejected promise. ENOENT says
    // nothing about permission, so the grant stays.
    const missing = files.withScopedAccess(library, () => readFileSync(join(library, 'gone')))
    await expect(missing).rejects.toMatchObject({ code: 'ENOENT' })
    expect(files.getBookmarkEntry(library)).toMatchObject({ bookmark: fakeGrantForPath(library) })
  })

  describe('asks for the save folder', () => {
    it('once, and accepts a parent folder too', async () => {
      const target = join(folder, 'Pictures/Art')
      start('mac-app-store', [join(folder, 'Pictures')])
      // The first call removes the "/." and stores the grant for "Pictures", the folder that was
      // chosen. The second call finds that grant for "Art" inside it. If it asked again, the empty
      // queue would cancel and the call would fail.
      expect(await files.ensureFolderAccess(`${target}/.`)).toBe(target)
      expect(await files.ensureFolderAccess(target)).toBe(target)
      expect(desktop.callsTo('showOpenDialog')).toEqual([
        [
          expect.objectContaining({ title: 'Choose Save Folder', defaultPath: target, createFolder: true }),
          null,
        ],
      ])
    })

    it('again when its grant has stopped working', async () => {
      const target = join(folder, 'Art')
      start('mac-app-store', null)
      await grant(target)
      desktop.brokenGrants.add(fakeGrantForPath(target))
      await expect(files.ensureFolderAccess(target)).rejects.toThrow(
        'Orvella needs access to "Art" to save images. Select that folder to continue.',
      )
      expect(desktop.callsTo('showOpenDialog')[0]?.[0]).toMatchObject({
        title: 'Reconnect Save Folder',
        message: 'Orvella lost permission to "Art". Re-select it to keep saving images here.',
      })
      // The broken grant is removed before the dialog opens, so it is gone even though the user
      // cancels.
      expect(await storedGrants()).toEqual({})
    })

    it('and refuses a different folder', async () => {
      start('mac-app-store', [join(folder, 'Art 2')])
      await expect(files.ensureFolderAccess(join(folder, 'Art'))).rejects.toThrow(
        'Orvella needs access to "Art". Please choose that folder to continue.',
      )
      expect(await storedGrants()).toEqual({})
    })

    it('but never for Orvella’s own folders', async () => {
      start('mac-app-store')
      const own = join(desktop.paths.userData, 'library')
      expect(await files.ensureFolderAccess(own)).toBe(own)
      expect(desktop.callsTo('showOpenDialog')).toEqual([])
    })
  })

  it('stores grants for the files that the user chooses in dialogs', async () => {
    const [one, two, saved] = [join(folder, 'one.jpg'), join(folder, 'two.jpg'), join(folder, 'saved.jpg')]
    // One queue serves three dialogs: two pictures to open, one path to save, then a cancelled
    // selection that must store nothing.
    start('mac-app-store', [one, two], [saved], null)
    expect(await files.selectImages()).toEqual([one, two])
    expect(await files.showSaveDialog(saved)).toBe(saved)
    expect(await files.selectImage()).toBeNull()
    expect(Object.keys(await storedGrants())).toEqual([one, two, saved])
  })
})

describe('on every other build', () => {
  // Runs after the outer `beforeEach`, which has to create `folder` first.
  beforeEach(() => start('packaged', [join(folder, 'chosen')]))

  it('needs no grants', async () => {
    expect(await files.ensureFolderAccess('../anywhere')).toBe('../anywhere')
    expect(await files.withScopedAccess('/anywhere', () => 1)).toBe(1)
    expect(await files.selectSaveFolder()).toBe(join(folder, 'chosen'))
    await files.saveSecurityScopedBookmark('/anywhere', 'grant')
    expect(await storedGrants()).toEqual({})
    expect(accesses()).toEqual([])
  })

  it('saves pictures to Downloads without replacing others', async () => {
    const first = write('a/sea.jpg', 'sea')
    const saved = join(desktop.paths.downloads, 'Orvella/sea.jpg')
    // The second call finds a file with equal content and returns its path. The third gets the
    // destination itself as its source and copies nothing. Only different content under the same
    // name leads to "sea (2).jpg".
    expect(await files.copyPictureToFolder(first)).toBe(saved)
    expect(await files.copyPictureToFolder(first)).toBe(saved)
    expect(await files.copyPictureToFolder(saved)).toBe(saved)
    const other = await files.copyPictureToFolder(write('b/sea.jpg', 'another sea'))
    expect(readdirSync(dirname(saved))).toEqual(['sea (2).jpg', 'sea.jpg'])
    expect([readFileSync(saved, 'utf8'), readFileSync(other, 'utf8')]).toEqual(['sea', 'another sea'])
  })

  it.each([
    ['a.PNG', 'image/png'],
    ['a.webp', 'image/webp'],
    ['a.heic', 'image/jpeg'],
  ])('reads %s as %s', async (name, type) => {
    expect(await files.readAsDataURL(write(name, 'hi'))).toBe(`data:${type};base64,aGk=`)
  })

  it.each([
    [23, 2],
    [25, 0],
  ])('deletes temporary pictures after a day: %i hours later, %i of 2 are left', async (hours, stay) => {
    const { temp } = desktop.paths
    await files.copyToTemp(write('photo.jpg', 'photo'))
    // This name lacks the prefix of temporary copies, because age alone decides what is deleted.
    writeFileSync(join(temp, 'frame-final-1.jpg'), '')
    // The age is taken from `ctimeMs`, which programs can't set, so the clock moves instead of the
    // files. The limit of 24 hours lies between the two cases.
    const now = () => Date.now() + hours * 60 * 60 * 1000
    // Finding the photos in use requires reading the whole library, which would slow down each start.
    const findPhotosInUse = vi.fn(async () => () => false)
    await new FileSystemService(desktop, {} as AtomicStorageService, now).deleteOldTempFiles(findPhotosInUse)
    expect(readdirSync(temp)).toHaveLength(stay)
    expect(findPhotosInUse).toHaveBeenCalledTimes(stay ? 0 : 1)
  })

  it('the page sends the content of a dropped photo that only the browser can read', async () => {
    // A missing file stands for one in a forbidden folder, because tests often run as root, which can read everything.
    expect(await files.pathOrEmptyIfContentIsNeeded(join(folder, 'Desktop', 'photo.jpg'))).toBe('')
    const readable = write('photo.jpg', 'photo')
    expect(await files.pathOrEmptyIfContentIsNeeded(readable)).toBe(readable)
  })

  it('makes temporary copies, and deletes no files outside the temp folder', async () => {
    const source = write('photo.JPG', 'photo')
    const copy = await files.copyToTemp(source)
    // Four random bytes give eight hexadecimal digits, and a copy keeps the case of its extension.
    // Dropped content gets six characters in base 36 and a lower-case extension, or ".img" without
    // one.
    expect(copy).toMatch(/-\d+-[\da-f]{8}\.JPG$/)
    expect(readFileSync(copy, 'utf8')).toBe('photo')
    expect(await files.writeTempFromBytes('DROPPED.JPG', Buffer.from('x'))).toMatch(/-\d+-[\da-z]{6}\.jpg$/)
    expect(await files.writeTempFromBytes('name', Buffer.from('x'))).toMatch(/\.img$/)
    await expect(files.writeTempFromBytes('a.jpg', null)).rejects.toThrow('No image data provided')

    const { temp } = desktop.paths
    mkdirSync(`${temp}-sibling`)
    writeFileSync(`${temp}-sibling/a`, '')
    // The temp folder itself and its sibling fail because a path must start with the folder plus a
    // separator. Paths with ".." are resolved before this check. A missing file passes it, but
    // can't be deleted.
    for (const path of [
      source,
      temp,
      `${temp}-sibling/a`,
      `${temp}/../../photo.JPG`,
      join(temp, 'gone'),
      '',
      5,
    ]) {
      expect(await files.deleteTemp(path)).toBe(false)
    }
    expect(existsSync(source) && existsSync(`${temp}-sibling/a`)).toBe(true)
    // The detour through "x" resolves to a path inside the temp folder, so it is accepted although
    // "x" doesn't exist.
    expect(await files.deleteTemp(copy.replace(temp, `${temp}/x/..`))).toBe(true)
    expect(existsSync(copy)).toBe(false)
  })
})
