/*
 * Runs `AccountClient` against a simulated web server and checks what it sends, how it reads
 * answers and failures, and how it renews a refused token. Before each test, a new server and a
 * signed-in client are set up. A test then sets `answer`, calls the client, and looks at the
 * result or at `server.requests`.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, it, test } from 'vitest'
import { startWebServer, type Answer, type WebServer } from '../../simulators/web/webServer'
import { AccountClient } from './accountClient'
import type { ScenePayload } from './accountPayloads'

/**
 * Replaced by one of the renewal tests; `afterEach` closes whichever server is current.
 */
let server: WebServer
/**
 * The server reads this at each request, so a test can change it between two calls.
 */
let answer: Answer
let client: AccountClient

/**
 * The blanks around the token are there to be trimmed: a later test expects exactly `Bearer
 * token`.
 */
function signedIn(timeoutMs = 10_000) {
  const service = new AccountClient({ baseUrl: server.origin, timeoutMs })
  service.setSession({ id: 'u1', email: null }, ' token ')
  return service
}

beforeEach(async () => {
  answer = {}
  server = await startWebServer(() => answer)
  // Has to come after the server's start, because the client takes its address from
  // `server.origin`.
  client = signedIn()
})
afterEach(() => server.close())

test.each([
  ['a user', null, 'token'],
  ['a token', { id: 'u1', email: null }, null],
  ['more than a blank token', { id: 'u1', email: null }, '  '],
])('sends no request without %s', async (_, user, token) => {
  // Replaces the session from `beforeEach`. A token of two blanks is trimmed to null, so it counts
  // as none.
  client.setSession(user, token)
  expect(client.hasAuthenticatedSession()).toBe(false)
  await expect(client.getTvs()).rejects.toThrow('Sign in to use account sync')
  expect(server.requests).toEqual([])
})

it('sends method, token and encoded keys', async () => {
  answer = { body: { art: [{ contentId: 'MY_F1' }] } }
  expect(await client.getTvArt('manual:10.0.0.1')).toEqual({ art: [{ contentId: 'MY_F1' }] })
  const [{ headers, path, query }] = server.requests as [(typeof server.requests)[number]]
  expect([path, query.get('deviceKey'), headers.authorization]).toEqual([
    '/api/user-tv-art',
    'manual:10.0.0.1',
    'Bearer token',
  ])
})

describe('The error of a failed request', () => {
  // The slash shows that the id is encoded: `a/b` has to arrive as `a%2Fb`, one segment of the
  // path.
  const scene = { id: 'a/b' } as ScenePayload
  test.each<[string, Answer, string]>([
    ['the server’s `error`', { status: 400, body: { error: 'Too many TVs', message: 'no' } }, 'Too many TVs'],
    ['else the server’s `message`', { status: 400, body: { error: '', message: 'Not now' } }, 'Not now'],
    [
      'else method, path and status',
      { status: 500, body: '<html>' },
      'PUT /api/user-walls/setups/a%2Fb failed (500)',
    ],
  ])('contains %s', async (_, given, message) => {
    // An empty `error` counts as missing, so `message` is next. The HTML body has neither field,
    // which leaves the method, path and status.
    answer = given
    await expect(client.saveScene(scene)).rejects.toThrow(message)
  })

  test.each(['at once', 'in the body'] as const)(
    'says that the server took too long when it is silent %s',
    async (silent) => {
      // This answer would be valid, so only the silence can make the request fail.
      answer = { body: { tvs: [] } }
      server.fault('/api/user-tvs', { silent })
      await expect(signedIn(60).getTvs()).rejects.toThrow("The account server didn't answer in time.")
    },
  )

  test('never contains the token', async () => {
    answer = { status: 400, body: { error: 'No such user. You sent {"authorization":"Bearer eyJ.a-b_c"}' } }
    await expect(client.getTvs()).rejects.toThrow('"Bearer [hidden]"')
    // Trimming doesn't remove a line break in the middle, and a header can't hold one. The error
    // has to say so without quoting the token.
    client.setSession({ id: 'u1', email: null }, 'secret\ntoken')
    const error = await client.getTvs().catch((reason: unknown) => String(reason))
    expect(error).toContain('cannot be sent')
    expect(error).not.toContain('secret')
  })
})

// A deletion normally takes status 404 as already done. With a web page as its body, 404 must fail
// instead, or the object would count as deleted though the account was never reached.
test('a web page never counts as the account’s answer', async () => {
  for (const status of [200, 404]) {
    answer = { status, body: '<html>Sign in to our Wi-Fi' }
    await expect(client.deleteAutomation('a')).rejects.toThrow()
    await expect(client.deleteScene('a')).rejects.toThrow()
    await expect(client.getTvs()).rejects.toThrow()
  }
})

test.each<[string, Answer]>([
  ['empty', {}],
  ['a record without its list', { body: { ok: true } }],
])('an answer that is %s reads as an empty list, or fails where a list is required', async (_, given) => {
  answer = given
  expect(await client.getAutomations()).toEqual([])
  expect(await client.getTvs()).toEqual({ tvs: [], primaryDeviceKey: null, autoReconnectEnabled: false })
  expect(await client.getWalls()).toEqual({ walls: [], scenes: [] })
  const missing = "The account's answer held no list"
  await expect(client.getAutomations({ requireList: true })).rejects.toThrow(missing)
  await expect(client.getTvs({ requireList: true })).rejects.toThrow(missing)
  await expect(client.getWalls({ requireList: true })).rejects.toThrow(missing)
  await expect(client.replaceWalls([])).rejects.toThrow(missing)
  await expect(
    client.replaceTvs({ tvs: [], primaryDeviceKey: null, autoReconnectEnabled: false }),
  ).rejects.toThrow(missing)
  await expect(client.updateAutomationRuntime('a', {})).rejects.toThrow(
    'Automation runtime update response was empty',
  )
  await expect(client.createDiagnosticReport({})).rejects.toThrow(
    'Diagnostic report upload response was empty',
  )
  // Deleting needs no body; the successful status is enough.
  expect(await client.deleteAutomation('a')).toEqual({ ok: true })
  expect(await client.removeTvArt({ deviceKey: 'x', contentIds: [] })).toEqual(given.body ?? {})
})

test.each([
  ['a new token', 'u1', [401, 200]],
  ['another user’s token', 'u2', [401]],
])(
  'a refused token is renewed once for all requests, which are repeated with it: %s',
  async (_, id, statuses) => {
    await server.close()
    server = await startWebServer(({ headers }) =>
      headers.authorization === 'Bearer new' ? { body: { automations: [] } } : { status: 401 },
    )
    // The new server has another address, so the client from `beforeEach` can't be used.
    client = signedIn()
    let asked = 0
    client.renewToken = async () => {
      asked += 1
      // A page that has just loaded passes its stored token before it gets a new one.
      client.setSession({ id: 'u1', email: null }, 'token')
      // Gives both requests time to be refused and to wait for the same renewal. If the repeated
      // token ended their wait, they would find it unchanged and fail without a second try.
      await pause(20)
      // For `u2` the token is new but the user isn't the one who made the requests, so they aren't
      // repeated.
      client.setSession({ id, email: null }, 'new')
    }
    const answers = await Promise.allSettled([client.getAutomations(), client.getAutomations()])
    expect(answers.map(({ status }) => status)).toEqual(Array(2).fill(id === 'u1' ? 'fulfilled' : 'rejected'))
    // Both lists are sorted because the requests may arrive in any order. For `u1` they are 200,
    // 200, 401, 401; for `u2` just 401, 401.
    expect([asked, server.requests.map(({ status }) => status).sort()]).toEqual([
      1,
      [...statuses, ...statuses].sort(),
    ])
  },
)

test('while the account refuses new tokens, too, Orvella doesn’t ask for more and more of them', async () => {
  answer = { status: 401 }
  let renewals = 0
  client.renewToken = async () => client.setSession({ id: 'u1', email: null }, `new-${(renewals += 1)}`)
  // The first call is refused, gets `new-1` and is refused again, which starts the pause of
  // `PAUSE_AFTER_USELESS_RENEWAL_MS`. The other four fall into that pause and fail without a
  // renewal.
  for (let syncs = 0; syncs < 5; syncs++) await expect(client.getTvs()).rejects.toThrow()
  expect(renewals).toBe(1)
})
