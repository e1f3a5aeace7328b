/*
 * Runs the simulated account server on a local port and checks its answers over HTTP, as the
 * application would receive them. Each test begins with `start`, which puts the new server into
 * the shared variable `server`; `ask` and `logIn` read that variable, so they work only after it.
 * Besides sending requests, tests change the running server through `behaviour` and `fault`, or
 * look directly at its stored data through `person`. A hook closes the current server after each
 * test.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, describe, expect, it } from 'vitest'
import { startArtServer } from '../art/artServer'
import { startAccountServer, type AccountServer, type AccountServerOptions } from './accountServer'

/**
 * Serves both as the account that exists from the start and as the body of the login request.
 */
const anna = { email: 'anna@home.example', password: 'gallery', displayName: 'Anna' }
let server: AccountServer

/**
 * `options` is spread last, so a test that passes its own `people` replaces the list with Anna
 * instead of extending it.
 */
async function start(options: AccountServerOptions = {}) {
  server = await startAccountServer({ people: [anna], ...options })
}

/**
 * Without a token, the request carries the text that the server expects by default from an
 * installation. Redirects aren't followed, because tests check the 302 status and the `location`
 * header themselves.
 */
async function ask(method: string, path: string, body?: unknown, token?: string) {
  const response = await fetch(server.origin + path, {
    method,
    redirect: 'manual',
    headers: {
      'Content-Type': 'application/json',
      Authorization: token ? `Bearer ${token}` : 'orvella-desktop',
    },
    body: body === undefined ? undefined : JSON.stringify(body),
  })
  // A response body can be read only once, so the text is kept and `json` parses it on access.
  // Empty, cut-off or HTML answers therefore cause an error only in a test that reads `json`.
  const text = await response.text()
  return {
    status: response.status,
    headers: response.headers,
    text,
    // eslint-disable-next-line @typescript-eslint/no-explicit-any -- tests read single fields of many different answers
    get json(): any {
      return JSON.parse(text)
    },
  }
}

const logIn = async () => (await ask('POST', '/api/auth/login', anna)).json.session

afterEach(() => server.close())

describe('the simulated account server', () => {
  it('accepts each refresh token once, and ends the sign-in when one is used again', async () => {
    await start()
    expect((await ask('POST', '/api/auth/login', { ...anna, password: 'wrong' })).json.message).toBe(
      'Invalid login credentials',
    )
    const first = await logIn()
    const second = (await ask('POST', '/api/auth/refresh', { refresh_token: first.refresh_token })).json
      .session
    // Shows that the second session works before the first token is used again. Without this step,
    // the 401 answers below could also come from a session that was never valid.
    expect((await ask('GET', '/api/user/profile', undefined, second.access_token)).json.user.email).toBe(
      anna.email,
    )
    // Using the first token again also ends the session that replaced it: its refresh token and
    // its access token are both refused afterwards.
    expect((await ask('POST', '/api/auth/refresh', { refresh_token: first.refresh_token })).status).toBe(401)
    expect((await ask('POST', '/api/auth/refresh', { refresh_token: second.refresh_token })).status).toBe(401)
    expect((await ask('GET', '/api/user-tvs', undefined, second.access_token)).status).toBe(401)
  })

  it('lets access tokens expire', async () => {
    await start()
    const statusWith = async (token: string) => (await ask('GET', '/api/user-tvs', undefined, token)).status
    expect(await statusWith((await logIn()).access_token)).toBe(200)
    // With a negative life, the token from the next login has already expired, so the test doesn't
    // have to wait.
    server.behaviour.tokenLifeSeconds = -1
    expect(await statusWith((await logIn()).access_token)).toBe(401)
  })

  it('returns the result of a Google or Apple sign-in only to the application', async () => {
    // An object as `providerAnswer` replaces the default `'ask'`, so the sign-in redirects at
    // once. The address isn't among the people given to `start`.
    await start({ callbackPorts: [5555], behaviour: { providerAnswer: { email: 'new@home.example' } } })
    const begin = (callback: string) =>
      ask('GET', `/api/auth/google?desktop=true&redirect_uri=${encodeURIComponent(callback)}`)
    const back = new URL((await begin('http://127.0.0.1:5555/auth/callback')).headers.get('location')!)
    expect([...back.searchParams.keys()]).toEqual(['provider', 'access_token', 'refresh_token'])
    // Only the port differs from the accepted address. `callbackPorts` replaces the default list,
    // so 5555 is the only port allowed here.
    expect((await begin('http://127.0.0.1:5556/auth/callback')).status).toBe(400)
    server.behaviour.providerAnswer = 'refuse'
    expect((await begin('orvella://auth/callback')).headers.get('location')).toMatch(
      /^orvella:\/\/auth\/callback\?provider=google&error=access_denied&error_description=/,
    )
  })

  it('opens the pages that give access to all accounts only with the password, and never for other websites', async () => {
    await start({ pagePassword: 'secret' })
    const open = (path: string, headers: Record<string, string>) =>
      fetch(server.origin + path, { headers, redirect: 'manual' }).then(({ status }) => status)
    const signIn = '/api/auth/google?email=anna@home.example&redirect_uri=orvella://auth/callback'
    const owner = { authorization: `Basic ${btoa('anna:secret')}` }
    for (const [path, status] of [
      ['/', 200],
      [signIn, 302],
    ] as const) {
      // The same page is requested without a password, with it, and with it from a foreign origin.
      // The last request fails although the password is right.
      expect(await open(path, {})).toBe(401)
      expect(await open(path, owner)).toBe(status)
      expect(await open(path, { ...owner, origin: 'https://elsewhere.example' })).toBe(403)
    }
    const apple = { authorization_code: 'a', identity_token: 'b', email: anna.email }
    expect((await ask('POST', '/api/auth/apple/native', apple)).status).toBe(403)
  })

  // The columns are the name, the fault, the expected status, the first 21 characters of the
  // answer and whether the automation is stored. A faulty status prevents the change, whereas a
  // faulty body only spoils the answer to a change that was carried out.
  it.each([
    ['status', { status: 500 }, 500, '', false],
    ['an empty body', { body: 'empty' }, 200, '', true],
    ['a cut-off body', { body: 'cut off' }, 200, '{"automation":{"id":"', true],
    ['a body without a list', { body: 'ok' }, 200, '{"ok":true}', true],
  ] as const)('simulates the fault: %s', async (_, fault, status, text, carriedOut) => {
    await start()
    const { access_token: token } = await logIn()
    server.fault('POST /api/user-automations', { ...fault, times: 1 })
    const answer = await ask('POST', '/api/user-automations', { id: 'a1', name: 'x' }, token)
    expect(answer.status).toBe(status)
    // The cut-off answer is compared up to the opening quote of the id, which is exactly 21
    // characters. Shorter answers are compared whole.
    expect(answer.text.slice(0, 21)).toBe(text)
    expect(server.person(anna.email).automations).toHaveLength(carriedOut ? 1 : 0)
    expect((await ask('GET', '/api/user-automations', undefined, token)).json.automations).toHaveLength(
      carriedOut ? 1 : 0,
    )
  })

  it('finds hundreds of pictures for a common word, each in only one source', async () => {
    await start()
    const found = new Set<string>()
    for (const [source, asks] of [
      ['unsplash', 'query=sea&per_page=400'],
      ['met', 'q=sea&limit=400'],
      ['artic', 'q=sea&limit=400'],
    ]) {
      const { images } = (await ask('GET', `/api/${source}/search?${asks}`)).json
      // Each source is asked for 400 pictures but returns 300. The set reaches 3 × 300 = 900 only
      // if no id occurs twice.
      expect(images).toHaveLength(300)
      for (const { id } of images) found.add(id)
    }
    expect(found.size).toBe(900)
    expect((await ask('GET', '/api/met/search?q=sea%2012')).json.images).toHaveLength(12)
    expect((await ask('GET', '/api/met/search?q=nothing')).json.images).toEqual([])
  })

  it('fills each featured collection with different pictures', async () => {
    await start()
    const { collections } = (await ask('GET', '/api/collections/featured')).json
    // Joins the ids of each collection into one string. The set becomes smaller than the list if
    // two collections have the same contents.
    const contents = await Promise.all(
      collections.map(async ({ id }: { id: string }) => {
        const { images } = (await ask('GET', `/api/collections/${id}/images`)).json
        return images.map((image: { id: string }) => image.id).join()
      }),
    )
    expect(new Set(contents).size).toBe(collections.length)
  })

  it('redirects every picture request to the art server, whatever host the address names', async () => {
    const art = await startArtServer()
    await start({ art })
    // Encoding keeps `&h=40&fit=crop` inside the `url` parameter. Otherwise these would be
    // parameters of the proxy request itself.
    const wanted = encodeURIComponent('https://images.unsplash.com/photo-1?w=80&h=40&fit=crop')
    const { status, headers } = await ask('GET', `/api/image-proxy?url=${wanted}`)
    expect([status, headers.get('location')]).toEqual([302, `${art.origin}/photo-1?w=80&h=40&fit=crop`])
    // The hook closes only `server`, so the test closes the art server itself.
    await art.close()
  })

  it('stores each picture of a collection once, and publishes the collection when it has enough of them', async () => {
    await start()
    const { access_token: token } = await logIn()
    const { images } = (await ask('GET', '/api/met/search?q=landscape&start_row=0&limit=20')).json
    const rows = images
      .slice(0, 6)
      .map(({ id, source, urls }: { id: string; source: string; urls: object }) => ({
        id,
        source,
        urls,
        variant_key: '',
        metadata: { urls },
      }))
    const { id } = (await ask('POST', '/api/user-collections', { name: 'Hall' }, token)).json.collection
    const path = `/api/user-collections/${id}`
    expect((await ask('POST', `${path}/publish`, undefined, token)).json.code).toBe('too_few_images')
    expect((await ask('POST', `${path}/images`, rows[0], token)).json.image.image_id).toBe(rows[0].id)
    expect((await ask('POST', `${path}/images`, rows[0], token)).json.error).toContain('already in')
    // The first of the six rows is already stored, so five are added and one counts as a
    // duplicate. At four per page, the six pictures then fill two pages.
    expect((await ask('POST', `${path}/images/bulk`, { images: rows }, token)).json).toMatchObject({
      added: 5,
      duplicates: 1,
    })
    expect((await ask('GET', `${path}/images?page=2&limit=4`, undefined, token)).json).toMatchObject({
      total: 6,
      totalPages: 2,
    })
    expect((await ask('POST', `${path}/publish`, undefined, token)).json.collection.is_public).toBe(true)
    // The search is in lower case but finds the collection named "Hall".
    const found = (await ask('GET', '/api/community?q=hall&limit=50')).json.collections
    expect(found.map((card: { id: string }) => card.id)).toContain(id)
    expect((await ask('GET', `/community/${id}`)).text).toContain('6 pictures, published by Anna')
  })

  it('opens a shared collection as a page with its pictures, for anybody who has the link', async () => {
    await start({ people: [{ ...anna, hasCollections: true }] })
    const { access_token: token } = await logIn()
    const { collections } = (await ask('GET', '/api/user-collections', undefined, token)).json
    expect(collections.map((one: { image_count: number }) => one.image_count)).toEqual([12, 500])
    const { webUrl } = (await ask('POST', `/api/user-collections/${collections[0].id}/share`, {}, token)).json
    // Sends no token, because the link alone must be enough to open the page.
    const page = (await ask('GET', new URL(webUrl).pathname)).text
    const pictures = [...page.matchAll(/<img[^>]+src="([^"]+)/g)].map(([, address]) => address!)
    expect(pictures).toHaveLength(12)
    const framed = await fetch(pictures.find((address) => address.includes('+'))!)
    expect(framed.headers.get('content-type')).toBe('image/jpeg')
    expect((await ask('GET', '/shared/unknown')).status).toBe(404)
  })

  it('restores people, its port and sign-ins after a restart', async () => {
    const folder = await mkdtemp(join(tmpdir(), 'account-server-'))
    const file = join(folder, 'account.json')
    await start({ file })
    const { access_token: token } = await logIn()
    await ask('PUT', '/api/user-tvs', { tvs: [{ ip: '192.168.77.21' }], primaryDeviceKey: null }, token)
    // Remembers the port now, because the second `start` assigns a new server to the variable.
    const { port } = server
    // Closing writes the state to `file`, from which the next start restores it.
    await server.close()
    // Gives `fetch` time to notice that the server has closed its connections. Without this, the next request could use
    // one of them.
    await new Promise((resolve) => setTimeout(resolve, 20))
    await start({ file })
    expect(server.port).toBe(port)
    // The token from before the restart is used without a new login, which shows that sign-ins are
    // stored too.
    expect((await ask('GET', '/api/user-tvs', undefined, token)).json.tvs).toEqual([{ ip: '192.168.77.21' }])
    await rm(folder, { recursive: true })
  })
})
