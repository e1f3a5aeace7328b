/*
 * Tests how `AtomicStorageService` survives kills, locked files, a full disk and damage, with real
 * files in a new folder for each test. A mock of `node:fs` passes calls on to the real functions,
 * but first consults `life`, `held` and `heldWith`, which the tests set while a store is running.
 * Opening another store on the same folder plays the part of a restart. The earlier store isn't
 * closed for this, so its changes are often still in their separate file and have to be applied
 * when the next one opens.
 */
import {
  appendFileSync,
  existsSync,
  readdirSync,
  readFileSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import type * as fileSystem from 'node:fs'
import { basename, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { AtomicStorageService } from './atomicStorageService'
import { testFolder } from './testFolder'

/**
 * How many more times the simulated process may write to the disk before it is "killed". After that, all its writes
 * fail.
 */
let life = Infinity
/**
 * How many more times each disk operation fails, as if another program had locked the file. A key names the operation
 * and the file, for example "read orvella-storage".
 */
let held: Record<string, number> = {}
/**
 * The code of the simulated error. The default stands for a lock that may pass, and one test sets
 * an error of the disk instead.
 */
let heldWith = 'EBUSY'
const throwIfHeld = (name: string, path: unknown) => {
  const key = `${name} ${basename(String(path))}`
  // Names that aren't listed pass. `Infinity` minus 1 is still `Infinity`, so such an operation
  // fails until the test resets `held`.
  if (!held[key]) return
  held[key] -= 1
  throw Object.assign(new Error('held'), { code: heldWith })
}
// Vitest moves this call above the imports, so the storage service gets the mocked functions too.
// They read the variables above at each call, so a test can change them at any time.
vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof fileSystem>()
  const die = () => {
    life = 0
    throw new Error('killed')
  }
  return {
    ...fs,
    // Reading costs no life, because it changes nothing on the disk.
    readFileSync: (path: string) => {
      throwIfHeld('read', path)
      return fs.readFileSync(path)
    },
    // Opening counts as a change, since it can create or empty a file.
    openSync: (...args: Parameters<typeof fs.openSync>) => {
      throwIfHeld('open', args[0])
      return life-- > 0 ? fs.openSync(...args) : die()
    },
    renameSync: (...args: Parameters<typeof fs.renameSync>) => (life-- > 0 ? fs.renameSync(...args) : die()),
    rmSync: (...args: Parameters<typeof fs.rmSync>) => {
      throwIfHeld('remove', args[0])
      return life-- > 0 ? fs.rmSync(...args) : die()
    },
    writeFileSync(file: number, data: Buffer, ...more: []) {
      if (life-- > 0) return fs.writeFileSync(file, data, ...more)
      // The write that finds no life left still puts half of its bytes into the file before it
      // fails, like a process that is killed in the middle. The next start then has to cope with a
      // change that is cut off.
      if (life === -1) fs.writeFileSync(file, data.subarray(0, data.length / 2))
      die()
    },
  }
})

let folder: string
const file = () => join(folder, 'orvella-storage')
const changesFile = () => `${file()}.changes`
const large = 'x'.repeat(100_000)

function openStore(): AtomicStorageService {
  // The fixed time appears in the names of files that are set aside, such as `.damaged-7`.
  const store = new AtomicStorageService({ folder, key: 'some-key', now: () => 7 })
  store.openForWriting()
  return store
}

beforeEach(() => {
  folder = testFolder()
  life = Infinity
  held = {}
  heldWith = 'EBUSY'
})

test('a small change of a large store writes little, and both files are one again after quitting', async () => {
  const store = openStore()
  await store.atomicWriteAllWithoutCopy({ large, old: 1 })
  // A file that is replaced by renaming gets another inode. If the number stays the same, the
  // store's file wasn't replaced.
  const before = statSync(file()).ino
  await store.atomicWriteAllWithoutCopy({ small: 'new' })
  await store.atomicDelete('old')
  expect(statSync(file()).ino).toBe(before)
  expect(statSync(changesFile()).size).toBeLessThan(300)
  expect([openStore().view('small'), openStore().view('old'), openStore().view('large')]).toEqual([
    'new',
    null,
    large,
  ])
  store.writeChangesIntoStoreFile()
  expect(readdirSync(folder)).toEqual(['orvella-storage'])
  expect([openStore().view('small'), openStore().view('old')]).toEqual(['new', null])
})

test('nothing that was saved is lost if Orvella is killed at any single change on the disk', async () => {
  // Has no end condition: each round allows one more operation on the disk, until a round
  // completes all 30 changes with life to spare.
  for (let killedAt = 0; ; killedAt++) {
    folder = testFolder()
    life = Infinity
    const store = openStore()
    await store.atomicWrite('large', large)
    life = killedAt
    let saved = 0
    // Some values are large, so that the store writes its own file anew from time to time.
    for (let n = 1; n <= 30 && life > 0; n++) {
      const value = { n, text: n % 5 ? '' : large }
      // Counts only what the store has confirmed. Both keys get the same value in one call, so
      // that a change that is only half applied shows up as a difference.
      if (await store.atomicWriteAllWithoutCopy({ one: value, other: value })) saved = n
    }
    // Has to be read before `life` is reset for the restart.
    const hasSurvived = life > 0
    life = Infinity
    const next = openStore()
    const [one, other] = ['one', 'other'].map((key) => next.view<{ n: number }>(key)?.n ?? 0)
    expect(one).toBe(other)
    // The change after the last confirmed one may be there too, because the process can be killed
    // when the data is already complete on the disk but not yet confirmed.
    expect([saved, saved + 1]).toContain(one)
    expect(next.view('large')).toBe(large)
    await next.atomicWrite('one', 'later')
    expect(openStore().view('one')).toBe('later')
    // The minimum shows that the rounds have really covered many different moments, and didn't end
    // early because the mock wasn't used.
    if (hasSurvived) return expect(killedAt).toBeGreaterThan(60)
  }
})

// The columns are the damage, the value expected for `key`, and whether the damaged file is set
// aside. Cutting off 5 bytes breaks the last change, so `first` is left. Added zeros break no
// change, so `second` stays and no copy is needed. For the flipped byte, null means that the value
// isn't checked, only that `large` survives.
test.each<[string, () => void, unknown, boolean]>([
  ['has lost its end', () => truncateSync(changesFile(), statSync(changesFile()).size - 5), 'first', true],
  ['ends with zeros', () => appendFileSync(changesFile(), Buffer.alloc(50)), 'second', false],
  ['is damaged in the middle', () => flipByte(statSync(changesFile()).size - 300), null, true],
])('if the file with the changes %s, the changes before that stay', async (_, damage, expected, isKept) => {
  const store = openStore()
  await store.atomicWrite('large', large)
  await store.atomicWrite('key', 'first')
  await store.atomicWrite('key', 'second')
  damage()
  const next = openStore()
  expect(next.view('large')).toBe(large)
  if (expected) expect(next.view('key')).toBe(expected)
  await next.atomicWrite('key', 'third')
  expect(existsSync(`${changesFile()}.damaged-7`)).toBe(isKept)
  expect(openStore().view('key')).toBe('third')
})

test('changes of an older file of the store are ignored', async () => {
  const store = openStore()
  await store.atomicWrite('large', large)
  const older = readFileSync(file())
  await store.atomicWrite('key', 'change')
  // These changes belong to the store's file in `older`. Writing them into that file makes a new
  // one, to which they no longer belong.
  const stale = readFileSync(changesFile())
  store.writeChangesIntoStoreFile()
  await store.atomicWrite('key', 'newer')
  store.writeChangesIntoStoreFile()
  writeFileSync(changesFile(), stale)
  expect(openStore().view('key')).toBe('newer')
  // With the matching file back, the same changes count again. So the start before this must
  // ignore them without deleting them.
  writeFileSync(file(), older)
  expect(openStore().view('key')).toBe('change')
})

test('nothing is lost if another program holds the files for a moment when Orvella starts', async () => {
  const store = openStore()
  await store.atomicWriteAllWithoutCopy({ large, key: 'first' })
  await store.atomicWrite('key', 'second')
  // Each failed read lowers its number by one, so the store only opens if it tries at least 8
  // times for its own file and 3 times for the changes.
  held = { 'read orvella-storage': 7, 'read orvella-storage.changes': 2 }
  expect(openStore().view('key')).toBe('second')
})

test.each(['orvella-storage', 'orvella-storage.changes'])(
  'if %s can’t be read at a start, this start fails, and the next one still has all data',
  async (name) => {
    const store = openStore()
    await store.atomicWriteAllWithoutCopy({ large, key: 'first' })
    await store.atomicWrite('key', 'second')
    held = { [`read ${name}`]: Infinity }
    heldWith = 'EIO'
    // Opening has to fail here. A store that started empty instead could overwrite the data that
    // can't be read at the moment.
    expect(openStore).toThrow("Orvella can't read its data")
    held = {}
    expect(openStore().view('key')).toBe('second')
  },
)

test('a value is saved although another program holds the file with the changes', async () => {
  const store = openStore()
  await store.atomicWriteAllWithoutCopy({ large, key: 'first' })
  await store.atomicWrite('key', 'second')
  // The changes can be neither extended nor removed, so the store needs another way to save. The
  // next start must then find `third`, and not the `second` from the changes.
  held = { 'open orvella-storage.changes': Infinity, 'remove orvella-storage.changes': Infinity }
  expect(await store.atomicWrite('key', 'third')).toBe(true)
  held = {}
  expect([store.view('key'), openStore().view('key')]).toEqual(['third', 'third'])
})

test('a store whose last change a full disk has broken off opens while the disk is still full', async () => {
  const store = openStore()
  await store.atomicWriteAllWithoutCopy({ large, key: 'first' })
  await store.atomicWrite('key', 'second')
  await store.atomicWrite('key', 'third')
  truncateSync(changesFile(), statSync(changesFile()).size - 5)
  // From here on, each write fails, also those that would repair the broken end of the changes.
  // Opening has to succeed all the same and show `second`, the last complete value.
  life = 0
  const next = openStore()
  expect(next.view('key')).toBe('second')
  expect(await next.atomicWrite('key', 'fourth')).toBe(false)
  life = Infinity
  expect(await next.atomicWrite('key', 'fourth')).toBe(true)
  expect(openStore().view('key')).toBe('fourth')
})

test('the changes of a damaged store are set aside with it', async () => {
  const store = openStore()
  await store.atomicWrite('large', large)
  await store.atomicWrite('key', 'change')
  const precious = readFileSync(changesFile())
  // Cuts the store's own file, while the changes next to it are intact. They must be kept byte for
  // byte, and not be overwritten by those of the new store.
  truncateSync(file(), 1000)
  await openStore().atomicWrite('key', 'new')
  expect(readFileSync(`${changesFile()}.damaged-7`)).toEqual(precious)
})

function flipByte(at: number): void {
  const content = readFileSync(changesFile())
  // Changes a single bit, so the length stays the same and only the content can reveal the damage.
  // The position is never before byte 60, even if the file is so short that `at` is negative.
  content[Math.max(at, 60)]! ^= 1
  writeFileSync(changesFile(), content)
}
