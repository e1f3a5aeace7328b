// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { eventually } from '../../script/eventually'
import type { AccountServer } from '../../simulators/account/accountServer'
import { createFakeBridge } from '../../shared/bridge/fake'
import { collectionFromDesktopSummary } from '../collections/records/libraryRecords'
import { installTestBridge } from '../bridge'
import { authService } from '../window/account/authService'
import { hostAnswerLimit } from '../window/account/hostSession'
import { sessionStore } from '../window/account/sessionStore'
import { startTestAccountServer } from '../window/account/testAccountServer'
import type { WindowTv } from '../window/savedTvs'
import { createAppStore } from '../appStore'

const ada = { email: 'ada@home.example', password: 'secret of Ada' }
const bea = { email: 'bea@home.example', password: 'secret of Bea' }

let server: AccountServer
let told: ReturnType<typeof createFakeBridge>
let store: ReturnType<typeof createAppStore>
let hostAnswers: Promise<null>
const savedTvs: WindowTv[] = []

beforeEach(async () => {
  localStorage.clear()
  server = await startTestAccountServer([ada, bea])
  hostAnswers = Promise.resolve(null)
  savedTvs.length = 0
  hostAnswerLimit.ms = 3000
  told = createFakeBridge({
    settings: { get: () => ({ tv: { selectedTVs: savedTvs } }) as never },
    auth: {
      syncSession: () => hostAnswers,
      clearSessionUser: () => hostAnswers.then(() => ({ ok: true })),
      readSavedSession: () => ({ ok: true, session: null }),
      saveSession: () => ({ ok: true }),
      clearSavedSession: () => ({ ok: true }),
    },
  })
  installTestBridge(told.bridge)
  store = createAppStore()
})
afterEach(() => {
  vi.restoreAllMocks()
  return server.close()
})

const auth = () => store.getState().auth
const actions = () => store.getActions().auth
/** Creates a new store, which reads the stored session as after a restart of the application. */
async function restart() {
  store = createAppStore()
  await actions().loadUser()
}

test('when another user signs in, the previous user’s collections are removed', async () => {
  await actions().login(ada)
  store.getActions().userCollections.addCollection(collectionFromDesktopSummary({ id: 'trips' }))
  await actions().login(ada)
  expect(store.getState().userCollections.collections).toHaveLength(1)
  await actions().login(bea)
  expect([auth().user?.email, store.getState().userCollections.collections]).toEqual([bea.email, []])
  expect(told.callsTo('auth.syncSession').at(-1)).toMatchObject([
    { user: { email: bea.email }, accessToken: sessionStore.getAccessToken() },
  ])
})

test('a user who signs out before the host has answered their sign-in stays signed out', async () => {
  let answer = () => {}
  hostAnswers = new Promise((resolve) => (answer = () => resolve(null)))
  const signingIn = actions().login(ada)
  await eventually(() => expect(sessionStore.getUser()?.email).toBe(ada.email))
  hostAnswers = Promise.resolve(null)
  await actions().logout()
  answer()
  await signingIn
  expect(auth()).toMatchObject({ user: null, isAuthenticated: false })
})

test('a sign-in doesn’t wait for a slow account, and its TVs are added later', async () => {
  hostAnswerLimit.ms = 20
  let answer = () => {}
  hostAnswers = new Promise((resolve) => (answer = () => resolve(null)))
  await actions().login(ada)
  expect(auth()).toMatchObject({ isAuthenticated: true, isLoading: false, hasResolvedSession: true })
  expect(store.getState().tvManagement.selectedTVs).toEqual([])
  savedTvs.push({ ip: '10.0.0.1', name: 'Hall' })
  answer()
  await eventually(() => expect(store.getState().tvManagement.selectedTVs).toMatchObject(savedTvs))
})

test('a user who signs in before the host has answered a sign-out stays signed in', async () => {
  await actions().login(ada)
  let answer = () => {}
  hostAnswers = new Promise((resolve) => (answer = () => resolve(null)))
  const signingOut = actions().logout()
  await eventually(() => expect(told.callsTo('auth.clearSessionUser')).toHaveLength(1))
  hostAnswers = Promise.resolve(null)
  await actions().login(bea)
  answer()
  await signingOut
  expect(auth().user?.email).toBe(bea.email)
})

test('a slow check of the stored session changes nothing for a user who signs in meanwhile', async () => {
  await actions().login(ada)
  server.fault('/api/auth/verify', { status: 401, delayMs: 300 })
  // Some answers to a renewal don't say who the user is.
  vi.spyOn(authService, 'refreshToken').mockResolvedValue({ session: null, user: null })
  store = createAppStore()
  const starting = actions().loadUser()
  await actions().logout()
  let answer = () => {}
  hostAnswers = new Promise((resolve) => (answer = () => resolve(null)))
  const signingIn = actions().login(bea)
  await starting
  expect(auth()).toMatchObject({ user: null, hasResolvedSession: false })
  answer()
  await signingIn
  expect(auth()).toMatchObject({ user: { email: bea.email }, hasResolvedSession: true })
})

test('a refused sign-in shows the reason and stops loading', async () => {
  await expect(actions().login({ ...ada, password: 'wrong' })).rejects.toThrow()
  expect(auth()).toMatchObject({
    error: 'Invalid login credentials',
    user: null,
    isLoading: false,
    hasResolvedSession: true,
  })
})

const unreachable = "Orvella's server can't be reached. Check your internet connection."
test.each([
  ["a hotel's login page", { body: 'html', status: 200 }, unreachable],
  ['an empty text', { body: 'empty' }, null],
  ['a record without a session', { body: 'ok' }, null],
  ['`null`', { body: { json: null } }, null],
  ['an error without a text', { status: 502 }, null],
] as const)('%s as the answer to a sign-in causes an error with a clear message', async (_, fault, text) => {
  server.fault('/api/auth/*', fault)
  await expect(actions().login(ada)).rejects.toThrow()
  expect(auth()).toMatchObject({ user: null, error: text ?? 'Login failed' })
  await expect(actions().signup(ada)).rejects.toThrow()
  expect(auth()).toMatchObject({ user: null, error: text ?? 'Signup failed' })
  const apple = { provider: 'apple', authorizationCode: 'code', identityToken: 'token' } as const
  await expect(actions().handleOAuthCallback(apple)).rejects.toThrow()
  expect(auth()).toMatchObject({ user: null, error: text ?? 'OAuth failed' })
  expect([sessionStore.getAccessToken(), sessionStore.getRefreshToken()]).toEqual([null, null])
})

test("a sign-in that fails halfway never shows one user's name with another user's account", async () => {
  await actions().login(bea)
  const accessToken = sessionStore.getAccessToken()
  const refreshToken = sessionStore.getRefreshToken()
  await actions().login(ada)
  server.fault('/api/user/profile', { status: 500, times: 1 })
  await expect(actions().handleOAuthCallback({ accessToken, refreshToken })).rejects.toThrow()
  expect(auth().user).toBeNull()
  await restart()
  expect([auth().user, sessionStore.getRefreshToken()]).toEqual([null, null])
})

test('a start shows the stored user before the server answers, and also offline', async () => {
  await actions().login(ada)
  server.fault('/api/*', { breaks: true })
  store = createAppStore()
  const starting = actions().loadUser()
  expect(auth().user?.email).toBe(ada.email)
  await starting
  expect(auth()).toMatchObject({ isAuthenticated: true, hasResolvedSession: true })
})

test.each([
  ['is valid', 3600, '/api/auth/verify'],
  ['has expired', 30, '/api/auth/refresh'],
])(
  'if the stored token %s, a start does not wait for a silent server, whose late answer still counts',
  async (_, tokenLifeSeconds, check) => {
    server.behaviour.tokenLifeSeconds = tokenLifeSeconds
    await actions().login(ada)
    server.behaviour.tokenLifeSeconds = 3600
    let answer = () => {}
    server.fault('/api/*', { until: new Promise<void>((resolve) => (answer = resolve)) })
    // Turns off the time limit of requests. Otherwise, they would fail after half a minute, and the session would be
    // resolved then.
    vi.spyOn(AbortSignal, 'timeout').mockReturnValue(new AbortController().signal)
    store = createAppStore()
    void actions().loadUser()
    await eventually(() => expect(auth().hasResolvedSession).toBe(true))
    expect(auth().user?.email).toBe(ada.email)
    expect(server.requests.at(-1)).toMatchObject({ path: check, status: 0 })
    answer()
    await eventually(() => expect(authService.isTokenExpired()).toBe(false))
    expect(auth().isAuthenticated).toBe(true)
  },
)

test('a start with an expired token renews it; if the server refuses, the user is asked to sign in again', async () => {
  server.behaviour.tokenLifeSeconds = 30
  await actions().login(ada)
  server.behaviour.tokenLifeSeconds = 3600
  const before = told.callsTo('auth.syncSession').length
  await restart()
  expect(auth().user?.email).toBe(ada.email)
  expect(told.callsTo('auth.syncSession').slice(before)).toMatchObject([
    [{ accessToken: sessionStore.getAccessToken() }],
  ])

  server.state.signIns = []
  await restart()
  const ended = {
    user: null,
    endedUser: { email: ada.email },
    isAuthenticated: false,
    hasResolvedSession: true,
  }
  expect(auth()).toMatchObject(ended)
  await restart()
  expect(auth()).toMatchObject(ended)
  // After a restart, the host continues to run the user's automations. So the window tells the host who the user is,
  // although there is no access token.
  expect(told.callsTo('auth.syncSession').at(-1)).toMatchObject([
    { user: { email: ada.email }, accessToken: null },
  ])
  expect(told.callsTo('auth.clearSessionUser')).toEqual([])
  await actions().logout()
  expect([auth().endedUser, told.callsTo('auth.clearSessionUser').length]).toEqual([null, 1])
})

test('a stored session without a user loads the user from the account', async () => {
  await actions().login(ada)
  sessionStore.save({ user: null })
  await restart()
  expect(auth().user?.email).toBe(ada.email)
})
