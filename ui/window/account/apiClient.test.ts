// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { eventually } from '../../../script/eventually'
import type { AccountServer } from '../../../simulators/account/accountServer'
import type { RequestFailure } from '../requestFailure'
import { ApiClient } from './apiClient'
import { apiPath } from './apiPath'
import { AuthService } from './authService'
import { SessionStore } from './sessionStore'
import { startTestAccountServer } from './testAccountServer'

/**
 * The simulated server knows both accounts in each test. Bea is the next user wherever a test
 * checks that nothing of Ada's session reaches someone else. Both passwords contain the word
 * "secret", for which a test below searches the log.
 */
const ada = { email: 'ada@home.example', password: 'secret of Ada' }
const bea = { email: 'bea@home.example', password: 'secret of Bea' }
const profile = '/api/user/profile'

let server: AccountServer
let events: string[]

beforeEach(async () => {
  // jsdom's storage lasts for the whole file, so without this, entries of one test would still be
  // there in the next.
  localStorage.clear()
  server = await startTestAccountServer([ada, bea])
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  events = []
})
afterEach(() => server.close())

for (const name of ['auth:session-refreshed', 'auth:session-expired']) {
  // The listeners are added once for all tests. They read the variable at each call, so they fill
  // the new array that beforeEach has made for the running test.
  window.addEventListener(name, () => events.push(name))
}

/**
 * Creates the session store and the API client of a window, and signs this person in. With null, nobody is signed in.
 */
async function openWindow(person: typeof ada | null = ada, timeoutMs = 5000) {
  // The client and the service must share one store, because the client reads the tokens that the
  // service puts there after a sign-in.
  const sessions = new SessionStore()
  const api = new ApiClient({ sessions, timeoutMs })
  const account = new AuthService(api, sessions)
  if (person) await account.login(person.email, person.password)
  return { sessions, api, account }
}

const sent = (path: string) => server.requests.filter((request) => request.path === path)

/** Makes the server refuse all access tokens that it has given so far. */
const expireTokens = () => (server.state.secret += '!')

test('five requests with an expired token share one renewal and are then repeated', async () => {
  const { api } = await openWindow()
  expireTokens()
  // All five requests start with the old token and are refused. The first refusal starts the
  // renewal. The others wait for it, or find that the token has already been replaced.
  const answers = await Promise.all(Array.from({ length: 5 }, () => api.get(profile)))
  expect(answers.map(({ status }) => status)).toEqual([200, 200, 200, 200, 200])
  expect(sent('/api/auth/refresh')).toHaveLength(1)
  // Five refused requests and five repeated ones.
  expect(sent(profile)).toHaveLength(10)
  expect(events).toEqual(['auth:session-refreshed'])
})

test('a request that is refused after a renewal is repeated without a second renewal', async () => {
  const { api } = await openWindow()
  expireTokens()
  // This refusal comes after 60 ms, when the request below has already had the token renewed. The
  // refused token then differs from the stored one, so renewUnlessReplaced returns early and send
  // repeats the request with the new token.
  server.fault(`GET ${profile}`, { delayMs: 60, status: 401, times: 1 })
  const slow = api.get(profile)
  await api.get('/api/user-collections')
  expect((await slow).status).toBe(200)
  expect(sent('/api/auth/refresh')).toHaveLength(1)
})

test('a refused renewal ends the session, but one without a valid answer doesn’t', async () => {
  const { api, sessions } = await openWindow()
  expireTokens()
  for (const fault of [{ status: 502 }, { status: 403, body: 'html' }] as const) {
    server.fault('/api/auth/refresh', { ...fault, times: 1 })
    // The request fails with its own 401, not with the 502 or 403 of the renewal, because
    // renewUnlessReplaced throws the first failure again.
    await expect(api.get(profile)).rejects.toMatchObject({ status: 401 })
  }
  expect([sessions.getUser()?.email, events]).toEqual([ada.email, []])

  server.state.signIns = []
  await expect(Promise.all([api.get(profile), api.get(profile)])).rejects.toMatchObject({ status: 401 })
  // The session has ended, but the user's record is kept, so that the window can ask this user to sign in again.
  expect([sessions.getAccessToken(), sessions.getRefreshToken(), sessions.getUser()?.email]).toEqual([
    null,
    null,
    ada.email,
  ])
  // Both requests have failed, but they share one renewal, so the end of the session is announced
  // once.
  expect(events).toEqual(['auth:session-expired'])
})

test.each(['renews', 'refuses'])(
  'a user who signs out during a renewal stays signed out, even if the server %s it',
  async (verdict) => {
    const { api, account, sessions } = await openWindow()
    server.fault('/api/auth/logout', { status: 500 })
    server.fault('/api/auth/refresh', { delayMs: 60, times: 1 })
    // The expectation is attached before the sign-out, so that the rejection already has a handler
    // when it comes.
    const renewal = expect(api.refreshSession()).rejects.toThrow()
    await eventually(() => expect(sent('/api/auth/refresh')).toHaveLength(1))
    await account.logout()
    // This has to come before Bea signs in, because it would remove her sign-in from the server,
    // too.
    if (verdict === 'refuses') server.state.signIns = []
    await account.login(bea.email, bea.password)
    await renewal
    // The client has stopped waiting for this answer, so the verdict can only be read from the
    // server's list of requests, where it may appear late because of the delay.
    await eventually(() =>
      expect(sent('/api/auth/refresh')[0]?.status).toBe(verdict === 'renews' ? 200 : 401),
    )
    expect(sessions.getUser()?.email).toBe(bea.email)
    expect((await account.getProfile()).user?.email).toBe(bea.email)
    expect(events).toEqual([])
  },
)

test("a user's request is never repeated with the next user's token", async () => {
  const { api, account } = await openWindow()
  // The refusal arrives when Bea is already signed in. By then, the signal that send took from
  // Ada's session at its start is aborted, so send throws instead of repeating the request.
  server.fault('POST /api/user-collections', { delayMs: 60, status: 401, times: 1 })
  const making = expect(api.post('/api/user-collections', { name: 'Ada’s' })).rejects.toMatchObject({
    status: 401,
  })
  await account.logout()
  await account.login(bea.email, bea.password)
  await making
  expect(server.person(bea.email).collections).toEqual([])
})

test('a refused sign-in isn’t repeated, and its error doesn’t contain the password', async () => {
  const { account, sessions } = await openWindow(null)
  const failure: unknown = await account.login(ada.email, 'wrong secret').catch((error: unknown) => error)
  expect(failure).toMatchObject({ status: 401, body: { message: 'Invalid login credentials' } })
  // For paths that contain /api/auth/, send passes a 401 on at once and doesn't try a renewal.
  expect(sent('/api/auth/refresh')).toEqual([])
  expect(sent('/api/auth/login')[0]?.headers.authorization).toBe('orvella-desktop')

  await account.login(ada.email, ada.password)
  await account.changePassword('wrong secret', ada.password).catch(() => {})
  const logged = JSON.stringify(
    vi.mocked(console.error).mock.calls.map(([, error]) => ({ ...(error as RequestFailure) })),
  )
  // Proves that failures were logged at all. With an empty log, the checks in the loop would pass
  // without showing anything.
  expect(logged).toContain('/api/auth/login')
  for (const secret of ['secret', sessions.getAccessToken(), sessions.getRefreshToken()]) {
    expect(logged).not.toContain(secret)
  }
})

test.each([
  ['doesn’t answer', { silent: 'at once' }, /too long/],
  ['stops in the middle of its answer', { silent: 'in the body' }, /too long/],
  ['breaks the connection', { breaks: true }, /can't be reached/],
  ['sends a web page, like a hotel’s login', { body: 'html', status: 200 }, /can't be reached/],
  ['answers with an error', { status: 500 }, /^Request failed with status code 500$/],
] as const)('a request fails in time with a clear message if the server %s', async (_, fault, message) => {
  // Only the silent servers get the short limit. The other cases have 5 seconds, so that their
  // errors come from the answer or the connection and not from the time limit.
  const { api } = await openWindow(null, 'silent' in fault ? 60 : 5000)
  server.fault('/api/artists', fault)
  await expect(api.get('/api/artists')).rejects.toThrow(message)
})

test('an answer that isn’t JSON is returned unchanged', async () => {
  const { api } = await openWindow(null)
  server.fault('/api/artists', { body: 'empty' })
  expect((await api.get('/api/artists')).body).toBe('')
})

test('addresses of local files are removed from a server’s answer', async () => {
  const { api } = await openWindow(null)
  const row = { title: 'Poppies', urls: { thumb: '/local-file/%2Fa.jpg', full: 'local-file://%2Fa.jpg' } }
  server.fault('/api/community', { body: { json: { collections: [row] } } })
  expect((await api.get('/api/community')).body).toEqual({
    collections: [{ title: 'Poppies', urls: { thumb: null, full: null } }],
  })
})

test('an id in a path can’t change the path', () => {
  // The encoded slashes and question mark keep the whole id in one segment, so the dots in it
  // can't lead to another path.
  expect(apiPath`/api/a/${'x/../y?z'}/images/${7}`).toBe('/api/a/x%2F..%2Fy%3Fz/images/7')
  for (const id of ['', '.', '..', null]) expect(() => apiPath`/api/a/${id}`).toThrow()
})

test('a request can have its own time limit, and its error says whether that was exceeded', async () => {
  const { api } = await openWindow(null, 50)
  // Without an argument, timeoutMs is undefined, and the client's own limit of 50 ms applies. The
  // answer takes 400 ms, so only the call with 20 seconds gets it.
  const paint = (timeoutMs?: number) => api.send({ method: 'POST', path: profile, body: {}, timeoutMs })
  server.fault(`POST ${profile}`, { delayMs: 400, status: 200, body: 'ok' })
  await expect(paint()).rejects.toMatchObject({ status: null, isTimeout: true })
  await expect(paint(20_000)).resolves.toMatchObject({ body: { ok: true } })
  server.fault(`POST ${profile}`, { breaks: true })
  await expect(paint(20_000)).rejects.toMatchObject({ status: null, isTimeout: false })
})
