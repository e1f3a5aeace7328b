// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test } from 'vitest'
import { eventually } from '../../../script/eventually'
import type { AccountServer } from '../../../simulators/account/accountServer'
import type { AccountUser } from './accountUser'
import { ApiClient } from './apiClient'
import { AuthService } from './authService'
import { getProviders, needsPasswordSetup, withLinkedProviders } from './identities'
import { hasUserSignedInOrSwitched } from './hostSession'
import { SessionStore } from './sessionStore'
import { startTestAccountServer } from './testAccountServer'
import { parseOAuthCallbackUrl } from './signInCallback'

const ada = { email: 'ada@home.example', password: 'secret of Ada' }
const bea = { email: 'bea@home.example', password: 'secret of Bea' }
let server: AccountServer
let account: AuthService

beforeEach(async () => {
  localStorage.clear()
  // Gil has no password, and signs in with Google in the tests.
  server = await startTestAccountServer([ada, bea, { email: 'gil@home.example' }])
  const sessions = new SessionStore()
  account = new AuthService(new ApiClient({ sessions, timeoutMs: 5000 }), sessions)
})
afterEach(() => server.close())

/** Signs in with Google on the simulated server. Returns the address to which the browser is then redirected. */
async function callbackOf(email: string) {
  const query = `desktop=true&email=${email}&redirect_uri=orvella://auth/callback`
  // The redirect leads to an orvella: address, which fetch can't open. It must not be followed, so
  // that its target can be read from the header.
  const { headers } = await fetch(`${server.origin}/api/auth/google?${query}`, { redirect: 'manual' })
  return headers.get('location')!
}

test('signing up doesn’t sign the user in while the email address isn’t confirmed', async () => {
  server.behaviour.signUpNeedsLink = true
  const { user } = await account.signup('new@home.example', 'a secret', '')
  // Without a refresh token in the answer, storeSignInIfConfirmed stores nothing and returns null
  // as the user.
  expect([user, account.getUser(), account.getToken()]).toEqual([null, null, null])
  const { json } = server.requests.find(({ path }) => path === '/api/auth/signup')!
  // The empty display name from the call above is left out of the request instead of being sent as
  // an empty text.
  expect(json).not.toHaveProperty('display_name')
})

test('a sign-in with Google is completed from its callback address, and replaces the previous user', async () => {
  await account.login(ada.email, ada.password)
  const callbackUrl = await callbackOf('gil@home.example')
  // The new session is stored before the profile is requested. When that request fails,
  // loadUserOrDeleteSession has to delete the session again, and Ada's record must not come back
  // either.
  server.fault('/api/user/profile', { status: 500, times: 1 })
  await expect(account.handleOAuthCallback({ callbackUrl })).rejects.toThrow()
  expect(account.getUser()).toBeNull()

  const { user } = await account.handleOAuthCallback({ callbackUrl })
  expect([user?.email, account.getUser()?.email]).toEqual(['gil@home.example', 'gil@home.example'])
})

test('a late answer about one user isn’t stored for the next one', async () => {
  await account.login(ada.email, ada.password)
  let answerLate = () => {}
  const until = new Promise<void>((resolve) => (answerLate = resolve))
  // The server holds this answer back until answerLate is called, so the test decides the order of
  // events without relying on delays.
  server.fault('/api/user/profile', { until, times: 1 })
  const late = expect(account.getProfile()).rejects.toThrow()
  await eventually(() => expect(server.requests.at(-1)?.path).toBe('/api/user/profile'))
  // Ada doesn't sign out first. Storing Bea's sign-in has to end Ada's session by itself, so that
  // unlessSignedOut rejects the late profile.
  await account.login(bea.email, bea.password)
  answerLate()
  await late
  expect(account.getUser()?.email).toBe(bea.email)
})

test('if a provider refuses the sign-in, the error has its message', async () => {
  // The error is in the query, but its description and the code are in the fragment, so the parser
  // has to read both parts. The plus signs stand for spaces.
  const callbackUrl = 'orvella://auth/callback?error=access_denied#error_description=You+said+no&code=7'
  expect(parseOAuthCallbackUrl(callbackUrl)).toMatchObject({ errorCode: 'access_denied', code: '7' })
  await expect(account.handleOAuthCallback({ callbackUrl })).rejects.toThrow('You said no')
  // With neither a callback address nor tokens, no branch of handleOAuthCallback applies, and its
  // last line throws.
  await expect(account.handleOAuthCallback({})).rejects.toThrow('Missing tokens')
})

test('a user who has signed in with Apple can add a password and stays signed in', async () => {
  const apple = {
    provider: 'apple',
    authorizationCode: 'code',
    identityToken: 'token',
    email: 'ida@home.example',
  } as const
  const { user } = await account.handleOAuthCallback(apple)
  expect(needsPasswordSetup(user)).toBe(true)
  const changed = await account.addPassword('a new secret')
  expect(getProviders(changed.user)).toContain('email')
  // refreshToken returns false if it fails, and the comparison would then fail, too. So this also
  // shows that the stored refresh token still works after the password was added.
  expect((await account.refreshToken()) && account.getUser()?.email).toBe('ida@home.example')
})

test('a token counts as valid until the server refuses it, also without a network', async () => {
  expect(await account.verifyToken()).toBe(false)
  await account.login(ada.email, ada.password)
  expect(await account.verifyToken()).toBe(true)
  // The default margin is one minute, the second one is two hours. The results mean that the token
  // lasts longer than a minute, but not more than two hours.
  expect([account.isTokenExpired(), account.isTokenExpired(2 * 3_600_000)]).toEqual([false, true])
  server.fault('/api/auth/verify', { breaks: true, times: 1 })
  // A broken connection isn't a refusal by the server, so the user can stay signed in.
  expect(await account.verifyToken()).toBe(true)
  server.state.signIns = []
  expect(await account.verifyToken()).toBe(false)
})

test('signing out doesn’t wait for the server', async () => {
  await account.login(ada.email, ada.password)
  // The token must be read now, because logout deletes it from the store.
  const token = account.getToken()
  server.fault('/api/auth/logout', { silent: 'at once' })
  await account.logout()
  expect(account.getToken()).toBeNull()
  // logout sends its request before it deletes the token, so the header still has the old one. It
  // doesn't await the request, so the request may reach the server later.
  await eventually(() => expect(server.requests.at(-1)?.headers.authorization).toBe(`Bearer ${token}`))
})

test('ways to sign in are collected from all fields in which the server names them', () => {
  const user: AccountUser = {
    id: '1',
    providers: ['google'],
    app_metadata: { providers: ['google', 'email'] },
  }
  // Google is named in two fields but listed once, and the identity without a provider is skipped.
  expect(withLinkedProviders(user, [{ provider: 'apple' }, {}]).linkedProviders).toEqual([
    'google',
    'email',
    'apple',
  ])
  // Only Google is listed as a provider here, but has_password shows that a password exists
  // already.
  expect(needsPasswordSetup({ id: '1', providers: ['google'], user_metadata: { has_password: true } })).toBe(
    false,
  )
})

test.each([
  [null, '7', true],
  ['7', null, false],
  [7, '7', false],
  ['7', '8', true],
])('from user %j to user %j, another user has signed in: %j', (previous, next, isDifferent) => {
  // Signing out, from "7" to null, doesn't count as a switch. The number 7 and the text "7" are
  // the same user, because the type of an id doesn't matter.
  expect(hasUserSignedInOrSwitched(previous, next)).toBe(isDifferent)
})
