/*
 * Tests updates with real files, processes and a local feed server; only the desktop is scripted.
 * The first part drives a `FeedUpdater` through checking, downloading and requesting the
 * installation, and watches its events, the server's requests and the update folder. The last part
 * needs no updater: it starts the swap program itself, and plays the application that is about to
 * end. Small Node.js scripts serve as the installed and the new version, and show by their output
 * or a file which of them has run.
 */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { beforeAll, expect, onTestFinished, test as testAnywhere } from 'vitest'
import { eventually } from '../../script/eventually'
import { buildAll } from '../../script/build.mjs'
import { startFeedServer } from '../../simulators/feed/feedServer'
import { ScriptedDesktop } from '../scripted/desktop'
import { isNewerVersion } from './feed'
import { defaultLimits, FeedUpdater } from './feedUpdater'

// Skipped on Windows: the test copies contain symbolic links, which most users can't create there.
const test = testAnywhere.runIf(process.platform !== 'win32')
/**
 * The key of this system's file in a release, such as `linux-x64`.
 */
const system = `${process.platform}-${process.arch}`
const swapProgram = fileURLToPath(new URL('../../dist/swapCopies.js', import.meta.url))

// Has to come before the tests, because they run the swap program from the `dist` folder.
beforeAll(() => buildAll({ page: false }))

/**
 * Makes a small application that prints its version in a smoke test, and writes the file "started" in a normal start.
 */
function makeCopy(folder: string, version: string, starts = true): void {
  mkdirSync(folder, { recursive: true })
  // A link to the running Node.js is enough for the command `node app.mjs`, and avoids copying a
  // large program.
  symlinkSync(process.execPath, join(folder, 'node'))
  // A copy that doesn't start still ends without an error here. Only the missing line with its
  // version gives it away.
  const said = starts ? `ORVELLA_SMOKE_OK ${version}` : 'Something is missing'
  // The file is written next to the application's folder, not into it, so it is still found after
  // the folders were swapped. It contains the version and the arguments, such as `1.0.80
  // --failed`.
  writeFileSync(
    join(folder, 'app.mjs'),
    `import { writeFileSync } from 'node:fs'
     if (process.env.ORVELLA_SMOKE_TEST) console.log('${said}')
     else writeFileSync(new URL('../started', import.meta.url), ['${version}', ...process.argv.slice(2)].join(' '))`,
  )
}

/**
 * The archive has a single top folder, `Orvella`. The updater has to strip it, as the tests look
 * for `app.mjs` directly in `new`.
 */
function pack(version: string, starts?: boolean): Buffer {
  const folder = newFolder()
  makeCopy(join(folder, 'Orvella'), version, starts)
  return execFileSync('tar', ['-cz', '-C', folder, 'Orvella'])
}

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'updater-'))
  // Works only while a test runs, so this function can't be called at the top level. The retries
  // help if a process that is just ending still uses the folder.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))
  return folder
}

async function createInstalledCopy() {
  const parent = newFolder()
  const folder = join(parent, 'Orvella')
  makeCopy(folder, '1.0.80')
  const feed = await startFeedServer()
  onTestFinished(() => feed.close())
  // Replaces the release that the feed offers, so calling it again simulates a newer, older or
  // repaired release.
  const release = (version: string, starts?: boolean) =>
    (feed.behaviour.release = {
      version,
      releaseNotes: 'Fewer clicks',
      files: { [system]: pack(version, starts) },
    })
  const desktop = new ScriptedDesktop({ root: join(parent, 'data'), version: '1.0.80' })
  // A copy, because tests shorten these limits. The updater holds the same object, so they have to
  // change it in place.
  const limits = { ...defaultLimits }
  // A second updater on the same folder and feed stands for the application after a restart: it
  // knows only what is on disk.
  const startUpdater = () =>
    new FeedUpdater({
      ...{ desktop, folder, swapProgram, feed: feed.address, publicKey: feed.publicKey },
      command: ['node', 'app.mjs'],
      limits,
    })
  const updater = startUpdater()
  const reports: unknown[][] = []
  const events = [
    'checking-for-update',
    'update-available',
    'update-not-available',
    'update-downloaded',
  ] as const
  // Progress is left out, because the number of these events depends on how the chunks arrive.
  for (const event of [...events, 'error'] as const)
    updater.on(event, (...args) => reports.push([event, ...args]))
  // Requests for the feed itself don't count, only those for packages.
  const fetched = () => feed.requests.filter(({ path }) => path.startsWith('/files/')).length
  return {
    limits,
    feed,
    release,
    desktop,
    updater,
    startUpdater,
    reports,
    fetched,
    updateFolder: `${folder}.update`,
  }
}

// As text, 1.0.9 would be higher than 1.0.80, but as numbers, 9 - 80 is negative. For 1.1, the
// second part already decides: 1 - 0 is positive.
test.each([
  ['1.0.100', '1.0.80', true],
  ['1.1', '1.0.80', true],
  ['1.0.80', '1.0.80', false],
  ['1.0.9', '1.0.80', false],
])('%s is higher than %s: %s', (version, than, answer) => {
  expect(isNewerVersion(version, than)).toBe(answer)
})

test('a new version is downloaded only on request and only once, and is ready when it is reported', async () => {
  const { release, updater, reports, fetched, updateFolder, desktop } = await createInstalledCopy()
  release('1.0.100')
  const found = { version: '1.0.100', releaseNotes: 'Fewer clicks' }
  const percents: number[] = []
  updater.on('download-progress', ({ percent }) => percents.push(percent))
  await updater.checkForUpdates()
  expect(reports).toEqual([['checking-for-update'], ['update-available', found]])
  expect(fetched()).toBe(0)

  // The second call comes while the first is still downloading. Both have to resolve, with one
  // download and one event.
  await Promise.all([updater.downloadUpdate(), updater.downloadUpdate()])
  expect(reports.slice(2)).toEqual([['update-downloaded', found]])
  // A set drops repeated values, so the lists are equal only if no percentage was reported twice.
  expect(percents).toEqual([...new Set(percents)])
  expect(percents.at(-1)).toBe(100)
  expect(existsSync(join(updateFolder, 'new', 'app.mjs'))).toBe(true)

  // Checking again finds the update on disk and reports it as downloaded, without another request
  // for the file.
  await updater.checkForUpdates()
  await updater.downloadUpdate()
  expect(reports.at(-1)).toEqual(['update-downloaded', found])
  expect(fetched()).toBe(1)

  updater.quitAndInstall()
  // The application may quit only once the installation has begun, which takes a moment. So
  // nothing has happened yet when the call returns.
  expect(desktop.callsTo('quit')).toEqual([])
  await eventually(() => expect(desktop.callsTo('quit')).toHaveLength(1))
})

test('if an installation can’t begin, the application stays open, and another download repairs it', async () => {
  const { release, updater, reports, desktop, updateFolder } = await createInstalledCopy()
  release('1.0.100')
  await updater.checkForUpdates()
  await updater.downloadUpdate()
  // Without the new version, the installation can't begin. The error arrives as an event, because
  // `quitAndInstall` has already returned by then.
  rmSync(updateFolder, { recursive: true })
  updater.quitAndInstall()
  const message = "The update couldn't be installed. Try again."
  await eventually(() => expect(reports.at(-1)).toEqual(['error', expect.objectContaining({ message })]))
  expect(desktop.callsTo('quit')).toEqual([])

  // The updater has reported this version as downloaded before, but has to notice that its files
  // are gone and fetch them again.
  await updater.downloadUpdate()
  updater.quitAndInstall()
  await eventually(() => expect(desktop.callsTo('quit')).toHaveLength(1))
})

type Installation = Awaited<ReturnType<typeof createInstalledCopy>>
const unreachable = "Orvella couldn't ask for updates. Check your connection and try again."
const cut = "The update couldn't be downloaded. Check your connection and try again."

// Each row has a name, the expected message and a function that spoils one thing. It runs after
// the release is set, so it can also replace the release.
test.each<[string, string, (at: Installation) => void]>([
  [
    'a feed signed by somebody else',
    "The update wasn't signed by Orvella's makers, so it is left alone.",
    ({ feed }) => (feed.behaviour.foreignSignature = true),
  ],
  [
    'a feed that says nothing',
    unreachable,
    ({ feed, limits }) => {
      // The server never answers, so a short limit keeps the test fast.
      limits.feedMs = 100
      feed.fault('/update.json', { silent: 'at once' })
    },
  ],
  ['a feed cut off', unreachable, ({ feed }) => feed.fault('/update.json', { breaks: true })],
  [
    'another file than was released',
    'The downloaded update is not the one that was released, so it was deleted.',
    ({ feed }) => (feed.behaviour.changedFile = true),
  ],
  [
    'a download that stops',
    cut,
    ({ feed, limits }) => {
      limits.silentDownloadMs = 100
      feed.fault('/files/*', { silent: 'in the body' })
    },
  ],
  ['a download cut off', cut, ({ feed }) => feed.fault('/files/*', { breaks: true })],
  [
    'a version that does not start',
    'The downloaded update holds another version than it says.',
    ({ release }) => release('1.0.100', false),
  ],
])('%s causes an error and leaves no files, and the next check works', async (_what, message, spoil) => {
  const at = await createInstalledCopy()
  const { release, updater, reports, updateFolder, feed, limits } = at
  release('1.0.100')
  spoil(at)
  // Chained, because some rows already fail in the check and others only in the download. The
  // error has to reach both the caller and the listeners.
  await expect(updater.checkForUpdates().then(() => updater.downloadUpdate())).rejects.toThrow(message)
  expect(reports.at(-1)).toEqual(['error', expect.objectContaining({ message })])
  expect(existsSync(updateFolder)).toBe(false)

  feed.clearFaults()
  // Written into the existing object, because the updater wouldn't see a new one.
  Object.assign(limits, defaultLimits)
  Object.assign(feed.behaviour, { foreignSignature: false, changedFile: false })
  // Needed for the row whose package doesn't start: it gets a working one.
  release('1.0.100')
  await updater.checkForUpdates()
  await updater.downloadUpdate()
  expect(reports.at(-1)![0]).toBe('update-downloaded')
})

test('an update that is ready is still ready after the computer was shut down, if it is complete', async () => {
  const { release, updater, startUpdater, fetched, updateFolder } = await createInstalledCopy()
  release('1.0.100')
  await updater.checkForUpdates()
  await updater.downloadUpdate()
  const checkAfterRestart = async () => {
    const restarted = startUpdater()
    const found: string[] = []
    for (const event of ['update-available', 'update-downloaded'] as const)
      restarted.on(event, ({ version }) => found.push(`${event} ${version}`))
    await restarted.checkForUpdates()
    return found
  }
  expect(await checkAfterRestart()).toEqual(['update-downloaded 1.0.100'])
  expect(fetched()).toBe(1)
  // Damages the new version on disk. It must not count as ready any more, so it is offered for
  // download again.
  writeFileSync(join(updateFolder, 'new', 'app.mjs'), '')
  expect(await checkAfterRestart()).toEqual(['update-available 1.0.100'])
  release('1.0.101')
  expect(await checkAfterRestart()).toEqual(['update-available 1.0.101'])
})

test('an older version isn’t an update, and a withdrawn release isn’t installed', async () => {
  const { release, updater, reports, updateFolder } = await createInstalledCopy()
  // Nothing has been checked yet, so there is no release that could be downloaded.
  await expect(updater.downloadUpdate()).rejects.toThrow('There is no update to download')
  release('1.0.100')
  await updater.checkForUpdates()
  await updater.downloadUpdate()
  // 1.0.9 is lower than the installed 1.0.80, so the feed no longer offers 1.0.100, and its
  // downloaded files have to go.
  release('1.0.9')
  await updater.checkForUpdates()
  expect(reports.at(-1)).toEqual(['update-not-available', { version: '1.0.9', releaseNotes: 'Fewer clicks' }])
  expect(existsSync(updateFolder)).toBe(false)
})

// `restarts` is what the swap program is told at its start, and `isThere` whether a new version
// exists. `version` is expected in the folder afterwards, and `started` in the file that a started
// copy writes; null means that none was started. `written` is sent when the application ends, and
// can still ask for a start.
test.each([
  ['restarts as the new version', { restarts: true, isThere: true, version: '1.0.100', started: '1.0.100' }],
  [
    'is the new version at the next start',
    { restarts: false, isThere: true, version: '1.0.100', started: null },
  ],
  [
    'starts as the new version if the user has started it again while it was ending',
    { restarts: false, isThere: true, version: '1.0.100', started: '1.0.100', written: 'restart' },
  ],
  [
    'is still the old version if the new one is missing, and learns that the update has failed',
    { restarts: true, isThere: false, version: '1.0.80', started: '1.0.80 --failed' },
  ],
  [
    'is the new version, and still has the photos that the user keeps in its folder',
    { restarts: true, isThere: true, version: '1.0.100', started: '1.0.100', photo: 'Collections/1.jpg' },
  ],
  [
    'still has these photos if the new version is missing',
    {
      restarts: true,
      isThere: false,
      version: '1.0.80',
      started: '1.0.80 --failed',
      photo: 'Collections/1.jpg',
    },
  ],
])(
  'after the application has quit, it %s',
  async (_what, { restarts, isThere, version, started, ...more }) => {
    const parent = newFolder()
    const [folder, updateFolder] = [join(parent, 'Orvella'), join(parent, 'Orvella.update')]
    makeCopy(folder, '1.0.80')
    const photo = 'photo' in more ? join(folder, more.photo) : null
    if (photo) {
      mkdirSync(dirname(photo))
      writeFileSync(photo, 'a photo')
    }
    mkdirSync(updateFolder)
    if (isThere) makeCopy(join(updateFolder, 'new'), '1.0.100')
    const order = { folder, updateFolder, restarts, command: ['node', 'app.mjs'], failedFlag: '--failed' }
    const swap = spawn(process.execPath, [swapProgram, JSON.stringify(order)], {
      stdio: ['pipe', 'pipe', 'ignore'],
    })
    // Listens before the input is closed, so that the exit can't be missed.
    const ended = once(swap, 'exit')
    if (restarts) {
      // The swap program reports when it is ready. The old version must still be in place then,
      // because the application is running.
      await once(swap.stdout, 'data')
      expect(readFileSync(join(folder, 'app.mjs'), 'utf8')).toContain('1.0.80')
    } else {
      // Simulates an application that ends before the swap script has reported anything.
      swap.stdout.destroy()
    }
    // The end of the input tells the swap program that the application has ended, so it may
    // replace the folder.
    swap.stdin.end('written' in more ? more.written : '')
    await ended
    expect(readFileSync(join(folder, 'app.mjs'), 'utf8')).toContain(version)
    if (photo) expect(readFileSync(photo, 'utf8')).toBe('a photo')
    expect(existsSync(updateFolder)).toBe(false)
    // The started copy is a process of its own and may write its file after the swap program has
    // ended.
    if (started) await eventually(() => expect(readFileSync(join(parent, 'started'), 'utf8')).toBe(started))
    else expect(existsSync(join(parent, 'started'))).toBe(false)
  },
)
