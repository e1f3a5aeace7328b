/*
 * Runs `becomeOnlyCopyAndGetKey` against real HTTP servers on this computer, which play the
 * running copy of Orvella or another program on its port. Each test has its own data folder, and
 * many prepare the files `port` and `running.json` there to describe an earlier start. A returned
 * key means that the new copy may run, and null that it must quit. The servers share one list,
 * which is emptied after each test so that no port stays in use.
 */
import { mkdirSync, mkdtempSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir, uptime } from 'node:os'
import { join } from 'node:path'
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { becomeOnlyCopyAndGetKey, parseLaunchMessage } from './singleInstance'

/**
 * `vi.mock` is moved above the imports, so its object must be created by `vi.hoisted` to exist by
 * then. The mock also keeps the real Windows module from loading.
 */
const windows = vi.hoisted(() => ({ letWindowComeToFront: vi.fn() }))
vi.mock('./windowsFunctions', () => windows)

const servers: Server[] = []
afterEach(() => servers.splice(0).forEach((server) => server.close()))

/** Answers other launches as Orvella does. */
function answerLaunch(message: string, key: string): number | string {
  const launch = parseLaunchMessage(message, key)
  // A refusal has no text for the sender, while the empty string below counts as an answer from a
  // running copy.
  if (!launch) return 403
  return 'proof' in launch ? launch.proof : ''
}

/**
 * Returns a function that starts a server on a port. The server answers each message with the status or text that
 * `answer` returns. If `answer` returns null, the server never answers, like a busy copy of Orvella.
 */
function listener(answer: (message: string) => number | string | null = () => 404) {
  return (port: number) =>
    new Promise<void>((resolve, reject) => {
      const server = createServer((request, response) => {
        let message = ''
        request.on('data', (part: Buffer) => (message += part.toString()))
        request.on('end', () => {
          const given = answer(message)
          // The type is checked first because an empty string is a valid answer with status 200,
          // but would fail a plain truth test.
          if (typeof given === 'string') response.end(given)
          else if (given) response.writeHead(given).end()
        })
      })
      // Passes on the system's own error, because its `code` and `syscall` tell the caller that
      // the port is in use.
      server.on('error', reject)
      server.listen(port, '127.0.0.1', () => {
        servers.push(server)
        resolve()
      })
    })
}

/** Starts a server like `listener`, on a port that no other program uses. Returns the port. */
async function takePort(answer?: Parameters<typeof listener>[0]): Promise<number> {
  // Port 0 lets the system pick a free one.
  await listener(answer)(0)
  return (servers.at(-1)!.address() as AddressInfo).port
}

const newFolder = () => mkdtempSync(join(tmpdir(), 'only-copy-'))
const portOf = (folder: string) => Number(readFileSync(join(folder, 'port'), 'utf8'))

describe('becomeOnlyCopyAndGetKey', () => {
  it('uses the same port at each start, below those that systems assign automatically', async () => {
    const folder = newFolder()
    await becomeOnlyCopyAndGetKey(folder, { argv: [] }, listener())
    const port = portOf(folder)
    expect(port).toBeGreaterThanOrEqual(20_000)
    expect(port).toBeLessThanOrEqual(32_000)
    // Frees the port but leaves both files in the folder, as a crash would.
    servers.splice(0).forEach((server) => server.close())
    // The files that a killed copy has left don't prevent a start.
    expect(await becomeOnlyCopyAndGetKey(folder, { argv: [] }, listener())).not.toBeNull()
    expect(portOf(folder)).toBe(port)
  })

  it('accepts only one of two copies that start at the same moment', async () => {
    const folder = newFolder()
    const answers = async () => {
      let key: string | null = null
      // Until this call returns, `key` is null and the winner answers challenges with a wrong
      // proof. The loser then asks again, and gets the right proof once the key is set.
      key = await becomeOnlyCopyAndGetKey(
        folder,
        { argv: ['--me'] },
        listener((message) => answerLaunch(message, key ?? '')),
      )
      return key !== null
    }
    // Either copy may win, so the results are sorted before they are compared.
    expect((await Promise.all([answers(), answers()])).sort()).toEqual([false, true])
  })

  const hourMs = 3_600_000
  const sinceStartMs = uptime() * 1000
  // The saved copy has no `provesKey`, so it is first sent a wrong key. Status 404 refuses the
  // right key too, and status 200 accepts even the wrong one, so neither counts as Orvella.
  // Silence is ambiguous: it means a busy copy if `running.json` was written since the computer
  // started, and another program if it is older.
  it.each([
    ['takes another port if a program on the first one refuses all requests', 404, 0, true],
    ['takes another port if a program on the first one accepts all requests', 200, 0, true],
    [
      'takes another port if a program on the first one is silent and the computer was restarted',
      null,
      sinceStartMs + hourMs,
      true,
    ],
    ['doesn’t start beside a busy copy', null, 0, false],
  ])('%s', async (_name, status, writtenMsAgo, isOnly) => {
    const folder = newFolder()
    const taken = await takePort(() => status)
    writeFileSync(join(folder, 'port'), String(taken))
    // The file names the test's own process as the running copy of Orvella, because Orvella only checks that a process
    // with this id exists.
    const running = join(folder, 'running.json')
    writeFileSync(running, JSON.stringify({ port: taken, pid: process.pid, key: 'old' }))
    const writtenAt = new Date(Date.now() - writtenMsAgo)
    utimesSync(running, writtenAt, writtenAt)
    // The patience of 100 ms is shorter than the 1500 ms limit of a request, so with a silent
    // server the first attempt is also the last.
    expect((await becomeOnlyCopyAndGetKey(folder, { argv: [] }, listener(), 100)) !== null).toBe(isOnly)
    expect(portOf(folder) === taken).toBe(!isOnly)
  })

  // Never answers a challenge, and refuses the wrong key that is sent to earlier versions as a
  // test.
  const acceptsOldKey = (message: string) => (message.includes('"key":"old"') ? 200 : 403)
  // Far above 2 ** 22, the highest limit for process ids on Linux, so no process has it there.
  const endedProcess = 2 ** 30
  it.each([
    [
      'recognises a copy that proves its key',
      { provesKey: true },
      (text: string) => answerLaunch(text, 'old'),
      false,
    ],
    [
      'isn’t stopped by another user’s program that accepts the key',
      { provesKey: true },
      acceptsOldKey,
      true,
    ],
    ['recognises a copy of an earlier version, which can’t prove anything', {}, acceptsOldKey, false],
    [
      'isn’t stopped by another program that uses the port after an earlier version has ended',
      { pid: endedProcess },
      acceptsOldKey,
      true,
    ],
  ])('%s', async (_name, details, answer, isOnly) => {
    const folder = newFolder()
    const port = await takePort(answer)
    writeFileSync(join(folder, 'port'), String(port))
    writeFileSync(
      join(folder, 'running.json'),
      JSON.stringify({ port, pid: process.pid, key: 'old', ...details }),
    )
    expect((await becomeOnlyCopyAndGetKey(folder, { argv: [] }, listener(), 300)) !== null).toBe(isOnly)
  })

  it('lets the running copy bring its window to the front on Windows, before that copy tries it', async () => {
    const system = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
    onTestFinished(() => system.mockRestore())
    const folder = newFolder()
    let key = ''
    let couldComeToFront = false
    const answer = (message: string) => {
      // The challenge that comes first has no `argv`, so this looks at the moment when the actual
      // launch arrives. Permission given after that would come too late.
      if (message.includes('argv')) couldComeToFront = windows.letWindowComeToFront.mock.calls.length > 0
      return answerLaunch(message, key)
    }
    key = (await becomeOnlyCopyAndGetKey(folder, { argv: [] }, listener(answer)))!
    expect(await becomeOnlyCopyAndGetKey(folder, { argv: [] }, listener())).toBeNull()
    expect(couldComeToFront).toBe(true)
  })

  it('names the folder if it can’t write there', async () => {
    const folder = newFolder()
    // A folder in the place of the temporary file makes writing fail, even for root, whom missing
    // permissions wouldn't stop.
    mkdirSync(join(folder, 'port.new'))
    await expect(becomeOnlyCopyAndGetKey(folder, { argv: [] }, listener())).rejects.toThrow(
      `can't write to its folder ${folder}`,
    )
  })
})
