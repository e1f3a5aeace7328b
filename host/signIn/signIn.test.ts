/*
 * Drives sign-ins through the started host, with a scripted desktop in place of the system and a
 * simulated account server. `start` builds this setup, `ask` calls the host's handlers as the page
 * would, and `told` decodes what the host has pushed to the page. The tests cover three ways in:
 * the browser with its local callback server, links from outside, and the Mac sign-in sheet, which
 * a shell script replaces. After each test the collected console output is searched for tokens, so
 * logging one fails the test.
 */
import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { inspect } from 'node:util'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, test, vi } from 'vitest'
import type { Script } from '../../platform/scripted/desktop'
import { decodeFrame } from '../../shared/bridge/wire'
import { startAccountServer } from '../../simulators/account/accountServer'
import { startOrvella } from '../main'
import { scriptedHostOptions } from '../testHost'
import { eventually } from '../../script/eventually'
import { extractAuthCallbackPayload } from './signInLinks'

/**
 * Both tokens contain "secret", the word that the check after each test looks for in the logs.
 */
const LINK = 'orvella://auth/callback?provider=google&access_token=secret-1&refresh_token=secret-2'
const context = { page: null, fromAssistant: false }

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  // Checks that no test has logged an access token.
  const logged = [console.info, console.warn, console.error].flatMap((log) => vi.mocked(log).mock.calls)
  // The simulated account's access tokens start with "eyJ", as encoded JSON objects do. The depth
  // matters, because `inspect` otherwise shortens deeply nested objects and could hide a token.
  expect(inspect(logged, { depth: 9 })).not.toMatch(/secret|eyJ/)
  vi.restoreAllMocks()
})

/**
 * Port 0 lets the system choose a free port. The server must be closed completely before the port
 * is returned, because the sign-in server will listen there.
 */
async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  await new Promise((resolve) => server.close(resolve))
  return port
}

/**
 * Starts Orvella with its main window, and a simulated account server whose sign-in pages answer as soon as they open.
 */
async function start(script: Partial<Script> = {}) {
  // Chosen first, because both the account server and the host need to know the same port.
  const port = await freePort()
  const server = await startAccountServer({ callbackPorts: [port] })
  server.behaviour.providerAnswer = { email: 'anna@home.example' }
  onTestFinished(() => server.close())
  const visited: string[] = []
  const options = scriptedHostOptions(
    {
      // Plays the browser: `fetch` follows the sign-in page to the callback server, and the text
      // of the final page is kept. It isn't awaited, because the host only waits for the browser
      // to open. A test can replace it through `script`.
      onOpenExternal: (url) => void fetch(url).then(async (page) => visited.push(await page.text())),
      ...script,
    },
    { accountServer: server.origin, signInPort: port, developmentMode: true },
  )
  const host = (await startOrvella(options))!
  await eventually(() => expect(server.state.heartbeats).toHaveLength(1))
  const [window] = options.desktop.windows()
  const page = window!.finishLoading()
  return {
    server,
    port,
    visited,
    desktop: options.desktop,
    window: window!,
    // Calls a handler by name with the arguments that the page would send.
    ask: (name: string, ...args: unknown[]) => host.handlers.call(name, context, args),
    /** The sign-in results that the host has sent to the page. */
    told: () =>
      page.sent
        .map((frame) => decodeFrame(frame))
        .flatMap((message) =>
          message[0] === 'push' && message[1] === 'auth.onOAuthCallback' ? message[2] : [],
        ),
  }
}

describe('A sign-in in the browser', () => {
  it('brings the window forward with its result, which stays pending until the page has taken it', async () => {
    const { ask, port, window, told, visited, server } = await start()
    // Minimized first, so that the later check proves that the result brings the window back.
    window.minimize()
    expect(await ask('auth.startOAuth', 'google')).toEqual({ port })
    // `auth.startOAuth` resolves when the browser is open, before there is a result, so the test
    // has to wait for it.
    await eventually(() => expect(told()).toHaveLength(1))
    const result = {
      provider: 'google',
      accessToken: expect.stringMatching(/^eyJ/),
      refreshToken: expect.any(String),
    }
    expect(told()).toEqual([result])
    expect(window).toMatchObject({ minimized: false, visible: true, focused: true })
    await eventually(() => expect(visited[0]).toContain('<h1>Sign In Complete</h1>'))

    // Asked twice, because reading must not use up the result. A page that ends before it has
    // handled the result can then ask again.
    expect(await ask('auth.pendingCallback')).toEqual(result)
    expect(await ask('auth.pendingCallback')).toEqual(result)
    await ask('auth.callbackTaken')
    expect(await ask('auth.pendingCallback')).toBeNull()

    await ask('auth.startOAuth', 'google')
    await eventually(() => expect(told()).toHaveLength(2))
    // Reporting a signed-in user is the second way to drop the pending result, without
    // `auth.callbackTaken`.
    await ask('auth.syncSession', { user: { id: server.person('anna@home.example').id } })
    expect(await ask('auth.pendingCallback')).toBeNull()
  })

  it.each([false, true])(
    'opens a closed window, whose new page asks for the result (if its page had ended: %s)',
    async (isResting) => {
      const { ask, window, told, visited } = await start()
      window.close()
      if (isResting) window.unloadPageIfHidden()
      await ask('auth.startOAuth', 'google')
      // No push to the page is expected here, so the test waits for the browser's page instead.
      // The host delivers the result in the same step in which it answers the browser.
      await eventually(() => expect(visited).toHaveLength(1))
      expect(window).toMatchObject({ visible: true, focused: true })
      // The closed window's page gets no event, because a new page replaces it when the window opens. The new page asks
      // for the result.
      expect(told()).toEqual([])
      expect(await ask('auth.pendingCallback')).toMatchObject({ provider: 'google' })
    },
  )

  it('reports a refusal with Orvella’s own text', async () => {
    const { ask, told, visited, server } = await start()
    server.behaviour.providerAnswer = 'refuse'
    await ask('auth.startOAuth', 'apple')
    await eventually(() => expect(told()).toHaveLength(1))
    // The page gets the fixed text and the error code. The description that comes with a refusal
    // isn't passed on to it.
    expect(told()).toEqual([
      {
        provider: 'apple',
        error: 'Something went wrong. Please try again later.',
        errorCode: 'access_denied',
      },
    ])
    await eventually(() => expect(visited[0]).toContain('<h1>Sign In Failed</h1>'))
  })

  it('fails with the system’s error when its port is taken, and opens no browser', async () => {
    const { ask, port, desktop } = await start()
    // Occupies the port. The host listens before it opens the browser, so the error comes in time
    // to prevent that.
    const other = createServer().listen(port, '127.0.0.1')
    await new Promise((resolve) => other.once('listening', resolve))
    await expect(ask('auth.startOAuth', 'google')).rejects.toThrow('EADDRINUSE')
    // The port is still taken, yet the error is about the provider: the name is checked before a
    // server is started.
    await expect(ask('auth.startOAuth', 'google/../x')).rejects.toThrow(
      'Unsupported OAuth provider: google/../x',
    )
    expect(desktop.callsTo('openExternal')).toEqual([])
    other.close()
  })

  it('ignores requests from other pages, and belongs to the provider that was chosen last', async () => {
    // The browser does nothing here, so the test itself sends the requests to the callback server.
    const { ask, port, told } = await start({ onOpenExternal: () => {} })
    const callback = `http://127.0.0.1:${port}/auth/callback`
    await ask('auth.startOAuth', 'google')
    // Closes the server of the Google sign-in and opens a new one on the same port. A result that
    // arrives now counts for Apple.
    await ask('auth.startOAuth', 'apple')
    const asPicture = { headers: { 'Sec-Fetch-Dest': 'image' } }
    expect((await fetch(`${callback}?access_token=secret`, asPicture)).status).toBe(404)
    // `new URL` can't parse the address `//`, but the server must still answer.
    expect((await fetch(`http://127.0.0.1:${port}//`)).status).toBe(404)
    // With neither a token nor an error, the browser gets its page but nothing is delivered. The
    // server closes a second later by default, so the next request still reaches it.
    expect((await fetch(callback)).status).toBe(200)
    expect(told()).toEqual([])
    await fetch(`${callback}?access_token=secret`)
    expect(told()).toEqual([{ provider: 'apple', accessToken: 'secret', refreshToken: null }])
  })
})

describe('A sign-in link from outside', () => {
  // The columns are the chosen button, its index in `buttons`, and the number of results that the
  // page then gets.
  test.each([
    ['Cancel', 0, 0],
    ['Sign In', 1, 1],
  ])('asks the user once before it counts; the answer is "%s"', async (_, response, results) => {
    const boxes: unknown[] = []
    // Replaced by the `resolve` function of the message box once that opens. Until the test calls
    // it, the box stays open.
    let answer = (_: number) => {}
    const { desktop, told, ask } = await start({
      onMessageBox: (options) => {
        boxes.push(options)
        return new Promise((resolve) => (answer = resolve))
      },
    })
    // The same link arrives in two ways, as an event and among the arguments of a second instance.
    // The second must not open another box while the first is waiting.
    desktop.fire('open-url', LINK)
    desktop.fire('second-instance', ['orvella', LINK])
    await eventually(() => expect(boxes).toHaveLength(1))
    expect(boxes[0]).toMatchObject({
      message: 'Sign in to Orvella with this link?',
      detail: 'Continue only if you have just opened it yourself.',
      buttons: ['Cancel', 'Sign In'],
      defaultId: 0,
      cancelId: 0,
    })
    expect(told()).toEqual([])
    answer(response)
    // After "Cancel" there is no event to wait for, so the test allows a short time in which a
    // wrong result would show up.
    await new Promise((resolve) => setTimeout(resolve, 5))
    expect(told()).toHaveLength(results)
    expect(Boolean(await ask('auth.pendingCallback'))).toBe(results === 1)
    expect(boxes).toHaveLength(1)
  })

  // The columns are a description, the link, and the fields that must be in the payload. Null
  // means that the link is rejected. Spaces around a link are ignored, and parameters count after
  // "?" as well as after "#".
  test.each<[string, unknown, object | null]>([
    [
      'of an earlier version',
      'kelvaro://auth/callback?code=c',
      { code: 'c', accessToken: null, provider: null },
    ],
    [
      'with tokens behind the "#"',
      ' orvella://auth/callback?state=s#access_token=t&state=x ',
      { accessToken: 't', state: 's' },
    ],
    ['to another place', 'orvella://auth/callback/x?code=c', null],
    ['of another host', 'orvella://evil/callback?code=c', null],
    ['of another scheme', 'https://auth/callback?code=c', null],
    ['that isn’t an address', 'orvella', null],
    ['that isn’t a string', undefined, null],
    [
      'that reports a failure',
      'orvella://auth/callback?error=denied&error_description=He+said+no',
      { error: 'Something went wrong. Please try again later.', errorCode: 'denied' },
    ],
  ])('is parsed, or rejected with null: one %s', (_, url, payload) => {
    const read = extractAuthCallbackPayload(url)
    if (payload) expect(read).toMatchObject(payload)
    else expect(read).toBeNull()
  })
})

// These tests don't run on Windows, because they replace the native sign-in program by a shell script.
describe.runIf(process.platform !== 'win32')('On the Mac App Store build', () => {
  const store = { platform: 'darwin', buildKind: 'mac-app-store' } as const

  /** Replaces the native sign-in program by a script that prints the given text. With null, there is no program. */
  async function withProgram(prints: string | null, { complains = '', exitCode = 0 } = {}) {
    const orvella = await start(store)
    const { app, temp } = orvella.desktop.paths
    const program = join(app, 'bin/OrvellaNativeAuth.app/Contents/MacOS/OrvellaNativeAuth')
    const flags = join(temp, 'flags')
    if (prints !== null) {
      mkdirSync(dirname(program), { recursive: true })
      // The first line writes each argument on its own line into the `flags` file, and the others
      // print the output and the complaint. The texts stand in single quotes, so they must not
      // contain any themselves.
      const lines = [
        `printf '%s\\n' "$@" > '${flags}'`,
        `printf '%s' '${prints}'`,
        `printf '%s' '${complains}' >&2`,
      ]
      writeFileSync(program, `#!/bin/sh\n${lines.join('\n')}\nexit ${exitCode}\n`)
      // A newly written file isn't executable, and the host could not start it.
      chmodSync(program, 0o755)
    }
    return { ...orvella, flags: () => readFileSync(flags, 'utf8').trim().split('\n') }
  }

  it('the system’s own sheet signs in', async () => {
    // The outer provider contradicts the one in the callback address. The expected result is
    // "apple", because the address is preferred to the other fields. Exit code 3 has no effect,
    // since the output says `ok`.
    const result = JSON.stringify({
      ok: true,
      provider: 'google',
      callbackUrl: LINK.replace('google', 'apple'),
    })
    const { ask, told, flags, server } = await withProgram(result, { exitCode: 3 })
    expect(await ask('auth.startOAuth', 'apple')).toEqual({ provider: 'apple', mode: 'web-auth-session' })
    expect(told()).toMatchObject([{ provider: 'apple', accessToken: 'secret-1', refreshToken: 'secret-2' }])
    const page = `${server.origin}/api/auth/apple?desktop=true&redirect_uri=orvella%3A%2F%2Fauth%2Fcallback`
    expect(flags()).toEqual(['--mode', 'web', '--url', page, '--callback-scheme', 'orvella', '--ephemeral'])
  })

  // The message comes from the first source that has one: the `error` in the output, the error
  // output, the failure of the process, and last a fixed text. With empty output there is nothing
  // to parse, so the search begins at the error output.
  test.each<[string, string | null, { complains?: string; exitCode?: number }, string]>([
    [
      'a refusal',
      '{"ok":false,"error":"Authentication was canceled."}',
      { exitCode: 1 },
      'Authentication was canceled.',
    ],
    [
      'a missing program',
      null,
      {},
      'Native macOS authentication is unavailable. Rebuild the macOS app bundle and try again.',
    ],
    ['no output', '', {}, 'Native auth helper returned no output.'],
    ['no output but a complaint', '', { complains: 'dyld: no library' }, 'dyld: no library'],
    [
      'broken output',
      'secret',
      {},
      "Failed to parse native auth helper output: Unexpected token 's' is not valid JSON",
    ],
    ['an answer that says nothing', '{}', {}, 'Native authentication failed.'],
  ])('%s makes the sign-in fail', async (_, prints, how, message) => {
    const { ask, told } = await withProgram(prints, how)
    // An `Error` object makes `toThrow` compare the whole message, while a string could match just
    // a part. So the broken output's text can't slip into the message unnoticed.
    await expect(ask('auth.startOAuth', 'google')).rejects.toThrow(new Error(message))
    expect(told()).toEqual([])
  })
})
