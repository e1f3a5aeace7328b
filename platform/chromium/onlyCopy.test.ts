/*
 * Checks, with real loopback ports and temporary folders, which start becomes the only copy for a
 * data folder. `listener` stands in for the page's server: its callback picks the HTTP status for
 * a knock. Servers that listen are collected in `servers` and closed after each test, so that no
 * port stays taken.
 */
import { mkdirSync, mkdtempSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { Server } from 'node:http'
import { tmpdir, uptime } from 'node:os'
import { join } from 'node:path'
import { afterEach, describe, expect, it } from 'vitest'
import { beOnlyCopy, readLaunch } from './onlyCopy'

const servers: Server[] = []
afterEach(() => servers.splice(0).forEach((server) => server.close()))

/** Without a status it takes the question and says nothing, as a busy copy does. */
function listener(answer: (message: string) => number | null = () => 404) {
  return (port: number) =>
    new Promise<void>((resolve, reject) => {
      const server = createServer((request, response) => {
        let message = ''
        request.on('data', (part: Buffer) => (message += part.toString()))
        request.on('end', () => {
          const status = answer(message)
          if (status) response.writeHead(status).end()
        })
      })
      // `beOnlyCopy` needs this rejection: EADDRINUSE from `listen` makes it knock at the port
      // instead of giving up.
      server.on('error', reject)
      server.listen(port, '127.0.0.1', () => {
        servers.push(server)
        resolve()
      })
    })
}

const newFolder = () => mkdtempSync(join(tmpdir(), 'only-copy-'))
const portOf = (folder: string) => Number(readFileSync(join(folder, 'port'), 'utf8'))

describe('the only copy', () => {
  it('keeps its port from start to start, below those that systems lend', async () => {
    const folder = newFolder()
    await beOnlyCopy(folder, [], listener())
    const port = portOf(folder)
    expect(port).toBeGreaterThanOrEqual(20_000)
    expect(port).toBeLessThanOrEqual(32_000)
    servers.splice(0).forEach((server) => server.close())
    // What a killed copy left behind keeps nobody out.
    expect((await beOnlyCopy(folder, [], listener())).isOnly).toBe(true)
    expect(portOf(folder)).toBe(port)
  })

  it('is one also when two start at the same moment', async () => {
    const folder = newFolder()
    const answers = async () => {
      // The listener must exist before `beOnlyCopy` returns the key, so its callback reads this
      // variable anew at each request.
      let key = ''
      const copy = await beOnlyCopy(
        folder,
        ['--me'],
        listener((message) => (readLaunch(message, key) ? 200 : 403)),
      )
      key = copy.key
      return copy.isOnly
    }
    expect((await Promise.all([answers(), answers()])).sort()).toEqual([false, true])
  })

  const hourMs = 3_600_000
  // With an uptime of 2 hours, the third row dates `running.json` 3 hours back, before the
  // computer started, so the living process id no longer counts.
  const sinceStartMs = uptime() * 1000
  it.each([
    ['moves on from a program that refuses everything', 404, 0, true],
    ['moves on from a program that agrees to everything', 200, 0, true],
    ['moves on from a silent program if the computer has been restarted', null, sinceStartMs + hourMs, true],
    ['leaves a busy copy alone', null, 0, false],
  ])('%s', async (_name, status, writtenMsAgo, isOnly) => {
    const folder = newFolder()
    const taken = 20_000 + Math.floor(Math.random() * 12_000)
    await listener(() => status)(taken)
    writeFileSync(join(folder, 'port'), String(taken))
    // Some process has this id, be it a copy of Orvella or not.
    const running = join(folder, 'running.json')
    writeFileSync(running, JSON.stringify({ port: taken, pid: process.pid, key: 'old' }))
    const writtenAt = new Date(Date.now() - writtenMsAgo)
    utimesSync(running, writtenAt, writtenAt)
    // The 100 ms shorten the repeated knocks at a program that answers. A silent one still takes
    // two timeouts of 1.5 s, because `knock` tries a wrong key before the real one.
    expect((await beOnlyCopy(folder, [], listener(), 100)).isOnly).toBe(isOnly)
    expect(portOf(folder) === taken).toBe(!isOnly)
  })

  it('names the folder in which it may not write', async () => {
    const folder = newFolder()
    // A folder in the place of the temporary file makes the write fail after `listen` has
    // succeeded. The error's `syscall` isn't "listen", so `beOnlyCopy` throws instead of drawing
    // another port.
    mkdirSync(join(folder, 'port.new'))
    await expect(beOnlyCopy(folder, [], listener())).rejects.toThrow(`can't write to its folder ${folder}`)
  })
})
