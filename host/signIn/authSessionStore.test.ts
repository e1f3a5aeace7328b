/*
 * Checks `AuthSessionStore` with real files in a test folder. `create` gives each test its own
 * path and store, and a second store on the same path plays the next start of the host. Only
 * reading through `readFileSync` can be made to fail, which one test needs for a locked file.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import type * as fileSystem from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, it, test, vi } from 'vitest'
import { testFolder } from '../storage/testFolder'
import { AuthSessionStore } from './authSessionStore'

// Keeps the real function behind a mock, so reads work as usual until a test replaces a single
// one. The exports of a built-in module can't be spied on directly.
vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof fileSystem>()
  return { ...fs, readFileSync: vi.fn(fs.readFileSync) }
})
afterEach(() => void vi.restoreAllMocks())

function create() {
  const folder = testFolder()
  const file = join(folder, 'auth-session.json')
  return { folder, file, store: new AuthSessionStore(file) }
}
const session = { accessToken: 'access', refreshToken: 'refresh', user: { id: 'u1' }, savedAt: 5 }

it('keeps a session for the next start, in a file that only this system user can read', () => {
  const { file, store } = create()
  store.save(session)
  expect(new AuthSessionStore(file).read()).toEqual(session)
  expect(readFileSync(file, 'utf8')).toBe(JSON.stringify(session))
  // Windows has no such permission bits, so the mode is only checked elsewhere.
  if (process.platform !== 'win32') expect(statSync(file).mode & 0o777).toBe(0o600)
})

it('finds the session even if another program has locked the file for a moment', () => {
  const { store } = create()
  store.save(session)
  // Fails only the first read. The store's retry then reaches the real file.
  vi.mocked(readFileSync).mockImplementationOnce(() => {
    throw Object.assign(new Error('held'), { code: 'EBUSY' })
  })
  expect(store.read()).toEqual(session)
})

it('leaves no token on disk after a sign-out, not even in the temp file of a killed process', () => {
  const { folder, file, store } = create()
  store.save(session)
  // The name has a foreign process ID, so writing through the store wouldn't replace this file.
  // The constructor of the next store deletes it, by its start `auth-session.json.` and its end
  // `.tmp`.
  writeFileSync(`${file}.99999.tmp`, JSON.stringify(session))
  new AuthSessionStore(file).clear({ signedOutAt: 7 })
  expect(readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'))).toEqual([
    '{"signedOutAt":7}',
  ])
})

it('refuses a session without a refresh token and keeps the stored one', () => {
  const { store } = create()
  store.save(session)
  expect(() => store.save({ ...session, refreshToken: '' })).toThrow('A session needs a refresh token')
  expect(store.read()).toEqual(session)
})

// The number is how many errors are logged. A missing file is normal and `null` parses without an
// error, so both stay silent. The other two fail in `JSON.parse`, whose message could quote the
// text.
test.each([
  ['missing', null, 0],
  ['not an object', 'null', 0],
  ['cut off', '{"accessToken":"secret', 1],
  ['no JSON', 'secret', 1],
])('A file that is %s reads as no session, and its text reaches no log', (_, text, complaints) => {
  const { file, store } = create()
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  if (text !== null) writeFileSync(file, text)
  expect(store.read()).toBeNull()
  expect(log).toHaveBeenCalledTimes(complaints)
  expect(JSON.stringify(log.mock.calls)).not.toContain('secret')
})
