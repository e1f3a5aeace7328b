import {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import type * as fileSystem from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { AtomicStorageService } from './atomicStorageService'
import { testFolder } from './testFolder'

vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof fileSystem>()
  return { ...fs, renameSync: vi.fn(fs.renameSync) }
})

let folder: string
const fileOf = (name = 'orvella-storage') => join(folder, name)

function openStore(key = 'some-key'): AtomicStorageService {
  const store = new AtomicStorageService({ folder, key, now: () => 7 })
  store.openForWriting()
  return store
}

beforeEach(() => {
  folder = testFolder()
})

describe('AtomicStorageService', () => {
  it('keeps all kinds of values for the next start, encrypted and readable only for this system user', async () => {
    const values = { text: 'Größe\n🖼', number: 0, off: false, list: [1, [2]], record: { a: { b: null } } }
    const store = openStore()
    for (const [key, value] of Object.entries(values)) expect(await store.atomicWrite(key, value)).toBe(true)
    await store.atomicWrite('gone', 1)
    expect(await store.atomicDelete('gone')).toBe(true)
    expect(await store.atomicDelete('never there')).toBe(true)

    const next = openStore()
    for (const [key, value] of Object.entries(values)) expect(await next.atomicRead(key)).toEqual(value)
    expect(await next.atomicRead('gone', null, 'default')).toBe('default')
    if (process.platform !== 'win32') expect(statSync(fileOf()).mode & 0o777).toBe(0o600)
    expect(readFileSync(fileOf(), 'latin1')).not.toContain('record')
    expect(readdirSync(folder)).toEqual(['orvella-storage'])
  })

  it('has written the file when a call returns, without waiting for the promise', () => {
    const store = openStore()
    void store.atomicWrite('scenes', ['first'])
    expect(store.view('scenes')).toEqual(['first'])
    expect(openStore().view('scenes')).toEqual(['first'])
  })

  it('returns the very object that was passed to `atomicWriteWithoutCopy`', () => {
    const store = openStore()
    const given = { pieces: ['Hills'] }
    void store.atomicWriteWithoutCopy('art', given)
    expect(store.view('art')).toBe(given)
    expect(openStore().view('art')).toEqual(given)
  })

  it('is not changed by callers who edit what they wrote or read', async () => {
    const store = openStore()
    const written = { names: ['Hall'] }
    await store.atomicWrite('walls', written)
    written.names.push('written')
    store.view('walls')
    const read = await store.atomicRead('walls', null, written)
    read.names.push('read')
    expect(await store.atomicRead('walls')).toEqual({ names: ['Hall'] })
  })

  it.each([
    ['a text', 'installation', 'string', true],
    ['a number as text', 5, 'string', false],
    ['a record', {}, 'object', true],
    ['a list as object', [], 'object', true],
    ['a refusing predicate', [], (value: unknown) => !Array.isArray(value), false],
    ['a predicate with a true answer', 'x', () => 1, true],
  ] as const)('checks %s', async (_name, value, schema, passes) => {
    const store = openStore()
    await store.atomicWrite('key', value)
    expect(await store.atomicRead('key', schema, 'default')).toEqual(passes ? value : 'default')
    await store.atomicWrite('key', 'earlier')
    expect(await store.atomicWrite('key', value, schema)).toBe(passes)
    expect(await store.atomicRead('key')).toEqual(passes ? value : 'earlier')
  })

  it('treats null as a missing value', async () => {
    const store = openStore()
    await store.atomicWrite('key', null)
    expect(await store.atomicRead('key', 'object', 'default')).toBe('default')
  })

  it('keeps the earlier value when the disk can’t be written, and saves again when it can', async () => {
    const store = openStore()
    await store.atomicWrite('tvs', ['one'])
    mkdirSync(fileOf('orvella-storage.tmp'))
    expect(await store.atomicWrite('tvs', ['one', 'two'])).toBe(false)
    expect(await store.atomicDelete('tvs')).toBe(false)
    expect(await store.atomicRead('tvs')).toEqual(['one'])
    expect(openStore().view('tvs')).toEqual(['one'])

    rmSync(fileOf('orvella-storage.tmp'), { recursive: true })
    expect(await store.atomicWrite('tvs', ['one', 'two'])).toBe(true)
    expect(openStore().view('tvs')).toEqual(['one', 'two'])
  })

  it('tries again when another program has locked the file for a moment', async () => {
    const store = openStore()
    vi.mocked(renameSync).mockImplementationOnce(() => {
      throw Object.assign(new Error('held'), { code: 'EPERM' })
    })
    expect(await store.atomicWrite('key', 'value')).toBe(true)
    expect(openStore().view('key')).toBe('value')
  })

  it('doesn’t write the file when nothing has changed', async () => {
    const store = openStore()
    await store.atomicWrite('key', { a: 1 })
    const before = statSync(fileOf()).ino
    await store.atomicWrite('key', { a: 1 })
    store.view('key')
    await store.atomicWrite('key', { a: 1 })
    await store.atomicDelete('other')
    expect(statSync(fileOf()).ino).toBe(before)
    await store.atomicWrite('key', { a: 2 })
    expect(statSync(fileOf()).ino).not.toBe(before)
  })

  describe('with a damaged file', () => {
    const damages: [string, () => void][] = [
      ['cut in half', () => truncateSync(fileOf(), statSync(fileOf()).size / 2)],
      ['emptied', () => truncateSync(fileOf())],
      ['with more at its end', () => writeFileSync(fileOf(), 'more', { flag: 'a' })],
      ['with one other byte', () => flipByte(statSync(fileOf()).size - 3)],
    ]
    it.each(damages)('%s: renames it and starts empty', async (_name, damage) => {
      await openStore().atomicWrite('key', 'a longer value')
      damage()
      const damaged = readFileSync(fileOf())
      const store = openStore()
      expect(await store.atomicRead('key', null, 'default')).toBe('default')
      expect(await store.atomicWrite('key', 'new')).toBe(true)
      expect(readFileSync(fileOf('orvella-storage.damaged-7'))).toEqual(damaged)
      expect(openStore().view('key')).toBe('new')
    })

    it('never overwrites it, even if it can’t be renamed', async () => {
      writeFileSync(fileOf(), 'precious')
      mkdirSync(fileOf('orvella-storage.damaged-7'))
      expect(await openStore().atomicWrite('key', 'new')).toBe(false)
      expect(readFileSync(fileOf(), 'utf8')).toBe('precious')
    })

    it('treats a file with another encryption key as damaged', async () => {
      await openStore().atomicWrite('key', 'value')
      expect(openStore('another-key').view('key')).toBeNull()
      expect(readdirSync(folder)).toContain('orvella-storage.damaged-7')
    })
  })

  it('writes nothing to disk before `openForWriting` was called', async () => {
    writeFileSync(fileOf(), 'damaged')
    const turnedAway = new AtomicStorageService({ folder, key: 'some-key' })
    expect(await turnedAway.atomicRead('key', null, 'default')).toBe('default')
    expect(await turnedAway.atomicWrite('key', 'value')).toBe(false)
    expect(readdirSync(folder)).toEqual(['orvella-storage'])
    expect(readFileSync(fileOf(), 'utf8')).toBe('damaged')
  })

  it('reads the file again in `openForWriting`, because another copy may have changed it', async () => {
    const running = openStore()
    await running.atomicWrite('key', 'old')
    const next = new AtomicStorageService({ folder, key: 'some-key' })
    expect(next.view('key')).toBe('old')
    await running.atomicWrite('key', 'new')
    next.openForWriting()
    expect(next.view('key')).toBe('new')
  })
})

function flipByte(at: number): void {
  const content = readFileSync(fileOf())
  content[at] = (content[at] ?? 0) ^ 1
  writeFileSync(fileOf(), content)
}
