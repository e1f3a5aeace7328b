/*
 * Runs the two log services against real files in a new home folder for each test, and reads the
 * results back from `.kelvaro/logs`. The services get this folder and a fixed clock as options, so
 * file names and timestamps are predictable. Console output goes to one shared mock, which a test
 * searches for secrets. Constructing an `ErrorLogService` already creates the folder and deletes
 * old files, so some tests do nothing but construct one and look at the disk.
 */
import { chmodSync, mkdirSync, readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { BreadcrumbService, type StoredBreadcrumb } from './breadcrumbService'
import { ErrorLogService } from './errorLogService'
import { testFolder } from './testFolder'

const DAY = 24 * 60 * 60 * 1000
/**
 * Half a minute before midnight in UTC. East of UTC it is already 11 March, so the file names
 * below only match if the day is taken from the UTC time.
 */
const now = Date.parse('2026-03-10T23:59:30.000Z')
const logs = vi.fn<(...args: unknown[]) => void>()
let home: string

const fileOf = (name: string) => join(home, '.kelvaro', 'logs', name)
const entriesIn = (name: string) =>
  JSON.parse(readFileSync(fileOf(name), 'utf8')) as Record<string, unknown>[]

beforeEach(() => {
  home = testFolder()
  logs.mockClear()
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(logs)
})

describe('ErrorLogService', () => {
  // A function, because `home` is only set in `beforeEach`, and because some tests prepare the
  // disk before the service is constructed.
  const service = () => new ErrorLogService({ home, now: () => now })

  it('keeps the newest 100 errors of a day', () => {
    const errors = service()
    // One more than the limit: `error 1` has to go, so the list starts with `error 2`.
    for (let i = 1; i <= 101; i++) errors.captureError(new Error(`error ${i}`), { scope: 'test' })
    const entries = entriesIn('general-errors-2026-03-10.json')
    expect([entries.length, entries[0]?.message, entries.at(-1)?.message]).toEqual([
      100,
      'error 2',
      'error 101',
    ])
    expect(entries[0]).toMatchObject({
      timestamp: '2026-03-10T23:59:30.000Z',
      context: { platform: process.platform, nodeVersion: process.version, scope: 'test' },
    })
  })

  // The first content isn't valid JSON. The second one is, but it isn't a list, so a new entry
  // can't be appended to it either.
  it.each(['{"half":', '{"no": "list"}'])('replaces the damaged file %s', (content) => {
    const errors = service()
    writeFileSync(fileOf('scheduler-events-2026-03-10.json'), content)
    errors.writeToLogFile('scheduler-events', { event: 'initialized' })
    expect(entriesIn('scheduler-events-2026-03-10.json')).toEqual([{ event: 'initialized' }])
  })

  it('reads the newest entries of the last days back, oldest first', () => {
    const errors = service()
    const write = (day: string, ...entries: unknown[]) =>
      writeFileSync(fileOf(`general-errors-${day}.json`), JSON.stringify(entries))
    // The entries are in the wrong order on purpose, and one entry of 9 March has no timestamp. It
    // has to come first in the sorted result, where it shows up as `undefined`.
    write('2026-03-10', { timestamp: '2026-03-10T09' }, { timestamp: '2026-03-10T08' })
    write('2026-03-09', { timestamp: '2026-03-09T08' }, {})
    write('2026-03-07', { timestamp: 'too old' })
    writeFileSync(fileOf('general-errors-2026-03-08.json'), 'damaged')
    const read = (count?: number, days?: number) =>
      errors
        .getRecentErrors('general-errors', count, days)
        .map((entry) => (entry as StoredBreadcrumb).timestamp)
    expect(read()).toEqual([undefined, '2026-03-09T08', '2026-03-10T08', '2026-03-10T09'])
    expect(read(2)).toEqual(['2026-03-10T08', '2026-03-10T09'])
    // With 0 days, only the file of today is read. `NaN` gives the same two entries instead of
    // none or an endless search.
    expect(read(8, 0)).toEqual(['2026-03-10T08', '2026-03-10T09'])
    expect(read(8, NaN)).toHaveLength(2)
    // A count of 0 needs care, because `slice(-0)` would return the whole list.
    expect(read(0)).toEqual([])
  })

  it('deletes log files that are older than a week', () => {
    mkdirSync(fileOf(''), { recursive: true })
    for (const [name, days] of [
      ['tv-discovery-old.jsonl', 8],
      ['new.json', 6],
    ] as const) {
      // `utimesSync` expects seconds, so the milliseconds are divided by 1000. The age comes from
      // this time of change: 8 days is over the limit of a week, 6 days is not.
      writeFileSync(fileOf(name), '')
      utimesSync(fileOf(name), (now - days * DAY) / 1000, (now - days * DAY) / 1000)
    }
    service()
    expect(readdirSync(fileOf(''))).toEqual(['new.json'])
  })

  it.skipIf(process.platform === 'win32')('lets nobody else read the logs, not even old ones', () => {
    const folder = fileOf('')
    // Constructs a service and returns the folder's permission bits. The mask removes the bits for
    // the file type.
    const modeNow = () => {
      service()
      return statSync(folder).mode & 0o777
    }
    expect(modeNow()).toBe(0o700)
    // Opens the existing folder to others. The mode passed to `mkdir` has no effect on a folder
    // that exists, so the service has to set it separately.
    chmodSync(folder, 0o755)
    expect(modeNow()).toBe(0o700)
  })

  it('never throws', () => {
    mkdirSync(join(home, '.kelvaro'))
    // With a file in this place, the folder can't be created and no log can be written. The caller
    // still gets its entry back.
    writeFileSync(join(home, '.kelvaro', 'logs'), 'a file where the folder should be')
    expect(service().captureError('plain text').message).toBe('plain text')
  })
})

it('writes no secret into files or to the console', async () => {
  const secret = '87654321'
  const request = { headers: { authorization: secret }, body: secret }
  const failure = Object.assign(new Error(`Invalid URL: wss://tv/?name=x&token=${secret}`), {
    code: 'E1',
    request,
  })
  // Hides the secret in different ways: in a nested request, under a telling name, in JSON inside
  // a string, and in a header inside a message. `hasToken` has a similar name but no secret, so it
  // must stay readable.
  const context: Record<string, unknown> = {
    failure,
    token: secret,
    sent: `{"token":"${secret}","a":1}`,
    refusal: `Bad request: GET /api/user-walls {"Authorization": "Bearer ${secret}"}`,
    hasToken: true,
  }
  // `JSON.stringify` throws on such a circle, so the services have to break it before they write.
  context.itself = context
  const tv = { name: 'Hall', ip: '192.168.77.21', wsUrl: `wss://192.168.77.21:8002/?token=${secret}&name=x` }

  const errors = new ErrorLogService({ home, now: () => now })
  errors.captureError(failure, context)
  const entry = errors.captureTvConnectionError(failure.message, 'websocket_error', tv, context)
  errors.writeToLogFile('scheduler-events', context)
  const trail = new BreadcrumbService({ home, now: () => now, atExit: () => {} })
  await trail.addBreadcrumbWithStorage({ message: tv.wsUrl, level: 'info', category: 'tv', data: context })

  expect(entry.tv.wsUrl).toMatch(/^wss:\/\/192\.168\.77\.21:8002\/\?token=.*&name=x$/)
  expect(entry.context).toMatchObject({ hasToken: true, failure: { name: 'Error', code: 'E1' } })
  const files = readdirSync(fileOf(''))
  // Without this count, the search below would also succeed if nothing had been written.
  expect(files).toHaveLength(4)
  for (const file of files) expect(readFileSync(fileOf(file), 'utf8')).not.toContain(secret)
  expect(logs).toHaveBeenCalled()
  expect(JSON.stringify(logs.mock.calls)).not.toContain(secret)
})

describe('BreadcrumbService', () => {
  const crumb = (number: number) => ({ message: `step ${number}`, level: 'info' as const, category: 'test' })
  const file = 'breadcrumbs-2026-03-10.json'

  it('writes the first breadcrumb at once, hundreds with few writes, and the last at exit', async () => {
    vi.useFakeTimers()
    let exit = () => {}
    // Keeps the task that the service wants to run at exit, so that the test can run it without
    // ending the process.
    const trail = new BreadcrumbService({ home, now: () => now, atExit: (task) => void (exit = task) })
    const stored = await trail.addBreadcrumbWithStorage(crumb(0))
    expect(entriesIn(file)).toEqual([stored])

    let writes = 0
    let last = readFileSync(fileOf(file), 'utf8')
    for (let i = 1; i <= 500; i++) {
      await trail.addBreadcrumbWithStorage(crumb(i))
      // 500 steps of 2 ms are one second of simulated time, in which the file may change at most
      // 10 times.
      vi.advanceTimersByTime(2)
      const content = readFileSync(fileOf(file), 'utf8')
      if (content !== last) writes += 1
      last = content
    }
    expect(writes).toBeGreaterThan(1)
    expect(writes).toBeLessThanOrEqual(10)

    // The clock doesn't move after this breadcrumb, so `exit` has to write it. Of the steps 0 to
    // 501, the file then keeps the last 100, which start at 402, and the memory the last 20, which
    // start at 482.
    await trail.addBreadcrumbWithStorage(crumb(501))
    exit()
    const entries = entriesIn(file)
    expect([entries.length, entries[0]?.message, entries.at(-1)?.message]).toEqual([
      100,
      'step 402',
      'step 501',
    ])
    expect(trail.getLatestBreadcrumbs().map(({ message }) => message)).toEqual(
      Array.from({ length: 20 }, (_, i) => `step ${482 + i}`),
    )
    vi.useRealTimers()
  })
})
