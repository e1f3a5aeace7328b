// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import type { SavedSession, SignedOutMarker } from '../../../shared/bridge/account'
import { SessionStore, type UsedCopy } from './sessionStore'

/**
 * Checks which of two session copies wins: the one in local storage or the one in the fake host's
 * file. Each test builds a store over a plain object that stands for the disk, so it can read what
 * was written or make writes fail. The clock stands still at 5000, so outcomes depend on the
 * stamps that a test puts in.
 */
const now = 5000

/** Creates a session store with a fake host, whose file contains `saved`. */
function createStoreWithFile(saved: SavedSession | SignedOutMarker | null = null, isPagePrivate = true) {
  const file = { saved, isFull: false }
  const host = {
    readSavedSession: () => ({ ok: true as const, session: file.saved }),
    saveSession(session: object) {
      if (file.isFull) return { ok: false as const, error: 'The disk is full' }
      file.saved = session as SavedSession
      return { ok: true as const }
    },
    // The marker takes the session's place in the file, so a later read finds a sign-out and not
    // an empty disk.
    clearSavedSession(marker?: Partial<SignedOutMarker>) {
      file.saved = marker as SignedOutMarker
      return { ok: true as const }
    },
  }
  return { file, sessions: new SessionStore({ host: () => host, now: () => now, isPagePrivate }) }
}

const session = (refreshToken: string, savedAt: number): SavedSession => ({
  accessToken: `access ${refreshToken}`,
  refreshToken,
  user: { id: '7' },
  savedAt,
})

function putIntoLocalStorage(refreshToken: string, savedAt: number | null) {
  localStorage.setItem('auth_token', `access ${refreshToken}`)
  localStorage.setItem('refresh_token', refreshToken)
  localStorage.setItem('auth_user', '{"id":"7"}')
  // Without a stamp the store reads the time as 0, which makes `restore` treat the age as unknown.
  if (savedAt) localStorage.setItem('auth_session_saved_at', String(savedAt))
}

beforeEach(() => {
  localStorage.clear()
})

test.each<
  [string, SavedSession | SignedOutMarker | null, [string, number | null] | null, UsedCopy, string | null]
>([
  ['a session on disk, but none in the window', session('disk', 10), null, 'durable', 'disk'],
  ['a newer session on disk', session('disk', 20), ['window', 10], 'durable', 'disk'],
  ['a newer session in the window', session('disk', 10), ['window', 20], 'local', 'window'],
  ['the same session twice', session('both', 10), ['both', 10], 'in-sync', 'both'],
  ['a sign-out after the session', { signedOutAt: 20 }, ['window', 10], 'signed-out', null],
  ['a session after the sign-out', { signedOutAt: 10 }, ['window', 20], 'local', 'window'],
  ['a session that was never on disk', null, ['window', null], 'migrated', 'window'],
  ['no session at all', null, null, 'empty', null],
])('the newer of the two copies is restored if a start finds %s', (_, saved, held, outcome, token) => {
  const { file, sessions } = createStoreWithFile(saved)
  if (held) putIntoLocalStorage(...held)
  expect(sessions.restore()).toBe(outcome)
  expect([sessions.getRefreshToken(), sessions.getUser()?.id ?? null]).toEqual([token, token && '7'])
  // Whichever copy won, the disk must hold its token afterwards. In the "migrated" row the file
  // starts empty and is filled here.
  if (token) expect(file.saved).toMatchObject({ refreshToken: token })
  // A second start shows that the first one settled the difference: the copies now have equal
  // tokens and stamps. A sign-out marker stays on disk, so it's found again.
  expect(sessions.restore()).toBe(token ? 'in-sync' : saved ? 'signed-out' : 'empty')
})

test('a sign-out gets a later time than its session, even if the clock was set back', () => {
  const { file, sessions } = createStoreWithFile()
  putIntoLocalStorage('window', now + 1000)
  sessions.clear()
  // The session is stamped 6000 but the clock says 5000, so the store takes the larger of 5000 and
  // 6000 + 1.
  expect(file.saved).toEqual({ signedOutAt: now + 1001 })
  expect(localStorage).toHaveLength(0)
})

test('a full disk doesn’t sign the user out, and a change keeps the rest of the session', () => {
  const { file, sessions } = createStoreWithFile()
  file.isFull = true
  sessions.save({ accessToken: 'a', refreshToken: 'r', user: { id: '7' } })
  // Only `user` is passed, so both tokens must come from the page's copy, which was written
  // although the disk refused the first save.
  sessions.save({ user: null })
  expect([sessions.getAccessToken(), sessions.getRefreshToken(), sessions.getUser()]).toEqual([
    'a',
    'r',
    null,
  ])
})

test('the refresh token on disk is used if it is newer than the one in the window', () => {
  putIntoLocalStorage('window', 10)
  // Equal stamps favour the disk: 10 >= 10 gives "disk", while 9 gives "window". A marker has no
  // refresh token, so its later time doesn't count here.
  expect(createStoreWithFile(session('disk', 10)).sessions.getLatestRefreshToken()).toBe('disk')
  expect(createStoreWithFile(session('disk', 9)).sessions.getLatestRefreshToken()).toBe('window')
  expect(createStoreWithFile({ signedOutAt: 20 }).sessions.getLatestRefreshToken()).toBe('window')
})

test('a page in the user’s own browser keeps no tokens in its storage, not even those of an earlier version', () => {
  putIntoLocalStorage('window', 10)
  // The constructor empties local storage, so the old values must be put there first.
  const { file, sessions } = createStoreWithFile(null, false)
  expect(localStorage).toHaveLength(0)
  sessions.restore()
  expect(file.saved).toMatchObject({ refreshToken: 'window' })
  sessions.save({ refreshToken: 'next' })
  expect([sessions.getRefreshToken(), localStorage.length]).toEqual(['next', 0])
  // A new store starts with empty memory, as after a reload, so the session can only come from the
  // file.
  expect(createStoreWithFile(file.saved, false).sessions.restore()).toBe('durable')
})
