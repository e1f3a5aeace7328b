import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { ScriptedUpdater } from '../../platform/scripted/updater'
import type { Script } from '../../platform/scripted/desktop'
import { UPDATE_FAILED_FLAG } from '../../platform/updater'
import { decodeFrame } from '../../shared/bridge/wire'
import { registerHandlers } from '../bridge/handlers'
import { createHost } from '../host'
import { scriptedHostOptions } from '../testHost'
import { eventually } from '../../script/eventually'
import { createMainWindow } from './applicationWindows'
import type { ScriptedWindow } from '../../platform/scripted/window'

const release = { version: '1.0.100', releaseNotes: 'Fewer clicks' }
const HOURS = 3_600_000

/** A started updater, and the messages that its window gets. */
function start(script: Partial<Script> = {}) {
  const updater = new ScriptedUpdater()
  const options = scriptedHostOptions({ buildKind: 'packaged', ...script })
  const host = createHost({ ...options, updater })
  host.storage.openForWriting()
  registerHandlers(host)
  const window = createMainWindow(host) as ScriptedWindow
  const page = window.finishLoading()
  host.autoUpdater.setupAutoUpdater()
  onTestFinished(() => host.autoUpdater.stopChecking())
  const ask = (name: string) => host.handlers.call(`updater.${name}`, { page, fromAssistant: false }, [])
  const heard = () => page.sent.map((frame) => (decodeFrame(frame) as string[]).slice(1))
  return { ...{ updater, host, window, ask, heard }, desktop: options.desktop }
}

describe('A build without a feed', () => {
  test.each<[string, Partial<Script>]>([
    ['from a store', { buildKind: 'microsoft-store' }],
    ['from a source checkout', { buildKind: 'source' }],
  ])('%s never asks for updates', async (_what, script) => {
    const { ask, updater } = start(script)
    const state = { status: 'unsupported', checkedAt: expect.any(Number) }
    expect(await ask('getStatus')).toMatchObject(state)
    expect(await ask('check')).toMatchObject(state)
    expect(await ask('download')).toEqual({ ok: false, reason: 'unsupported' })
    expect(await ask('install')).toEqual({ ok: false, reason: 'unsupported' })
    expect(updater.calls).toEqual([])
  })
})

test('an update is found automatically, downloaded on request, and installed without the question before quitting', async () => {
  const { ask, updater, host, heard } = start()
  expect(updater.calls).toEqual(['check'])
  updater.onCheck = () => updater.report('update-available', release)
  expect(await ask('check')).toMatchObject({ status: 'available', info: release, progress: 0 })
  expect(heard().slice(-2)).toEqual([
    ['updater.onStatusChange', [expect.objectContaining({ status: 'available' })]],
    ['updater.onUpdateAvailable', [release]],
  ])
  expect(await ask('install')).toEqual({ ok: false, reason: 'not-ready' })

  expect(await ask('download')).toEqual({ ok: true })
  expect(await ask('download')).toEqual({ ok: true, alreadyInProgress: true })
  const { checkedAt } = (await ask('getStatus')) as { checkedAt: number }
  updater.report('download-progress', { percent: 41.6, transferred: 5, total: 12 })
  expect(await ask('getStatus')).toMatchObject({ status: 'downloading', progress: 42, checkedAt })
  updater.report('update-downloaded', release)
  expect(await ask('check')).toMatchObject({ status: 'ready', progress: 100 })

  expect(await ask('install')).toEqual({ ok: true, action: 'install-update' })
  expect(updater.calls).toEqual(['check', 'check', 'download'])
  expect(host.quitting.isQuitting).toBe(true)
  await eventually(() => expect(updater.calls.at(-1)).toBe('install'))
})

test('after a failed installation, closing and quitting work as before', async () => {
  const { ask, updater, host, window } = start()
  updater.report('update-downloaded', release)
  await ask('install')
  updater.report('checking-for-update')
  updater.report('error', new Error('No room left'))
  expect(await ask('getStatus')).toMatchObject({ status: 'error', error: 'No room left' })
  expect(host.quitting.isQuitting).toBe(false)
  window.close()
  expect(window).toMatchObject({ destroyed: false, visible: false })
})

test.each<[string, (asked: ReturnType<typeof start>) => unknown, string[]]>([
  ['a download', ({ ask }) => ask('download'), ['No room left']],
  ['an installation', ({ ask }) => ask('install'), ['No room left']],
  ['an automatic check', ({ updater }) => updater.report('checking-for-update'), []],
])('if %s fails, the user is told why: %j', async (what, begin, told) => {
  const started = start()
  const { updater, ask } = started
  if (what === 'an installation') updater.report('update-downloaded', release)
  await begin(started)
  updater.report('error', new Error('No room left'))
  expect(await ask('getStatus')).toMatchObject({ status: 'error' })
  expect(started.host.userMessages.takeUnread()).toEqual(told)
  expect(started.host.userMessages.takeUnread()).toEqual([])
})

test('a check without a new version keeps the feed’s answer; a failed check throws, and the next one works', async () => {
  const { ask, updater } = start()
  updater.onCheck = () => updater.report('update-not-available', release)
  expect(await ask('check')).toMatchObject({ status: 'idle', info: release, progress: 0 })
  updater.onCheck = () => Promise.reject(new Error('Offline'))
  await expect(ask('check')).rejects.toThrow('Offline')
  expect(await ask('getStatus')).toMatchObject({ status: 'error', error: 'Offline' })
  updater.onDownload = () => Promise.reject(new Error('Cut off'))
  expect(await ask('download')).toEqual({ ok: true })
  await eventually(async () => expect(await ask('getStatus')).toMatchObject({ error: 'Cut off' }))
})

test.each<[string, (updater: ScriptedUpdater) => void, string]>([
  ['finds the same version', (updater) => updater.report('update-available', release), 'ready'],
  ['fails', (updater) => updater.report('error', new Error('Offline')), 'ready'],
  [
    'finds a newer version',
    (updater) => updater.report('update-available', { ...release, version: '1.0.101' }),
    'available',
  ],
  ['finds that it was withdrawn', (updater) => updater.report('update-not-available', release), 'idle'],
])('an update is ready, and a regular check %s', async (_what, outcome, status) => {
  const { ask, updater } = start()
  updater.report('update-downloaded', release)
  updater.report('checking-for-update')
  expect(await ask('getStatus')).toMatchObject({ status: 'ready' })
  outcome(updater)
  expect(await ask('getStatus')).toMatchObject({ status })
})

test('it checks every 6 hours, even when an update is ready to install, and stops when quitting', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { updater, host } = start()
  updater.report('update-downloaded', release)
  vi.advanceTimersByTime(12 * HOURS)
  expect(updater.calls).toEqual(['check', 'check', 'check'])
  host.autoUpdater.stopChecking()
  vi.advanceTimersByTime(12 * HOURS)
  expect(updater.calls).toHaveLength(3)
})

test('if the computer has no network when it wakes up, updates are found soon afterwards', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { updater, ask } = start()
  updater.onCheck = () => Promise.reject(new Error('Offline'))
  await vi.advanceTimersByTimeAsync(6 * HOURS)
  updater.onCheck = () => updater.report('update-available', release)
  await vi.advanceTimersByTimeAsync(HOURS / 4)
  expect(await ask('getStatus')).toMatchObject({ status: 'available' })
})

describe('On macOS', () => {
  const from = (folder: string, more: Partial<Script> = {}) =>
    start({ platform: 'darwin', executable: `${folder}/Orvella.app/Contents/MacOS/Orvella`, ...more })

  test.each([
    ['/Volumes/Orvella', 'The app is currently running from a mounted disk image.'],
    ['/Volumes/x/AppTranslocation/y', 'macOS is running a translocated, read-only copy of the app.'],
    ['/Users/ada/Downloads', 'The running app bundle is not in /Applications.'],
  ])('a copy in %s must be moved before it can update, so the feed isn’t read', async (folder, detail) => {
    const { ask, updater } = from(folder, { onMoveToApplications: () => true })
    const resolution = {
      type: 'move-to-applications-required',
      detail,
      bundlePath: `${folder}/Orvella.app`,
      applicationsPath: '/Applications/Orvella.app',
      canMoveToApplications: true,
    }
    const message = `Orvella is currently running from "${folder}/Orvella.app" instead of /Applications. ${detail} Open /Applications/Orvella.app and try again, or move this copy to Applications first.`
    expect(await ask('getStatus')).toMatchObject({ status: 'error', error: message, resolution })
    expect(await ask('check')).toMatchObject({ status: 'error', resolution })
    const refusal = { ok: false, reason: 'move-to-applications-required', message }
    expect(await ask('download')).toEqual(refusal)
    expect(await ask('install')).toEqual({ ...refusal, resolution })
    expect(updater.calls).toEqual([])
  })

  test('a copy in /Applications updates itself', () => {
    expect(from('/Applications').updater.calls).toEqual(['check'])
  })

  test.each<[object, Partial<Script>]>([
    [{ ok: true, action: 'moving-to-applications' }, { onMoveToApplications: () => true }],
    [
      { ok: true, action: 'already-in-applications' },
      { onMoveToApplications: () => true, inApplicationsFolder: true },
    ],
    [{ ok: false, reason: 'unsupported' }, {}],
    [
      { ok: false, reason: 'unsupported' },
      { platform: 'win32', onMoveToApplications: () => true },
    ],
    [
      {
        ok: false,
        reason: 'move-failed',
        message: 'Orvella could not be moved to /Applications automatically.',
      },
      { onMoveToApplications: () => false },
    ],
  ])('moving to /Applications returns %j', async (answer, script) => {
    expect(await from('/Volumes/Orvella', script).ask('moveToApplications')).toEqual(answer)
  })
})

test('after an update has failed, the old version says so when it starts', () => {
  const { host, desktop } = start()
  host.autoUpdater.explainFailedUpdate([])
  expect(desktop.callsTo('showMessageBox')).toEqual([])
  host.autoUpdater.explainFailedUpdate([UPDATE_FAILED_FLAG])
  expect(desktop.callsTo('showMessageBox')).toHaveLength(1)
})
