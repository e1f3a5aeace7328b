import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, describe, expect, test, vi } from 'vitest'
import type { Automation } from '../shared/bridge/automations'
import { SchedulerService } from './automations/schedulerService'
import { startOrvella } from './main'
import { FileSystemService } from './storage/fileSystemService'
import { testFolder } from './storage/testFolder'
import { scriptedHostOptions } from './testHost'
import type { ScriptedHostOptions } from './testHost'
import { eventually } from '../script/eventually'

const MAIN = { width: 1400, height: 900 }
const ONBOARDING = { width: 520, height: 480 }
const context = { page: null, fromAssistant: false }

async function start(options: ScriptedHostOptions = scriptedHostOptions()) {
  const host = await startOrvella(options)
  if (!host) throw new Error('The host did not stay')
  const { desktop } = options
  return {
    host,
    desktop,
    ask: (name: string, ...args: unknown[]) => host.handlers.call(name, context, args),
    /** The only window that is open. */
    get window() {
      const [window, ...others] = desktop.windows()
      expect(others).toEqual([])
      return window!
    },
  }
}

/** Options with a data folder in which onboarding is finished. */
function onboarded(script: Parameters<typeof scriptedHostOptions>[0] = {}): ScriptedHostOptions {
  const options = scriptedHostOptions(script)
  writeFileSync(join(options.desktop.paths.userData, 'onboarding-complete'), '1')
  return options
}

afterEach(() => {
  vi.restoreAllMocks()
})

describe('The first window', () => {
  test('is the onboarding window; after onboarding it is the main window, also at later starts', async () => {
    const root = testFolder()
    const first = await start(scriptedHostOptions({ root }))
    expect(first.window.options).toMatchObject(ONBOARDING)

    await first.ask('window.finishOnboarding')
    expect(first.window.options).toMatchObject({ ...MAIN, show: true })
    expect(first.desktop.pageHandlers!.pageValues(first.window)).toMatchObject({
      flags: { onboardingComplete: true },
    })

    const second = await start(scriptedHostOptions({ root }))
    expect(second.window.options).toMatchObject(MAIN)
  })

  test('is only reloaded when onboarding ran inside the main window', async () => {
    const { window, host, ask, desktop } = await start(onboarded())
    window.finishLoading()
    const reload = vi.spyOn(window, 'reload')
    await ask('window.finishOnboarding')
    expect(reload).toHaveBeenCalledOnce()
    expect(desktop.windows()).toEqual([host.windows.mainWindow])
  })

  test.each([
    ['by hand', null, undefined, true],
    ['at login', { wasOpenedAtLogin: true }, undefined, false],
    ['hidden', { wasOpenedAsHidden: true }, undefined, false],
    ['at login, but not to be hidden', { wasOpenedAtLogin: true }, false, true],
  ])(
    'is visible, unless Orvella starts hidden at login: opened %s',
    async (_how, loginItem, startHidden, shown) => {
      const options = onboarded({ loginItem, root: testFolder() })
      if (startHidden !== undefined) {
        const { host } = await start(options)
        await host.settings.updateStartupPreferences({ startHidden })
        host.windows.mainWindow = null
      }
      const { host } = await start(options)
      expect(host.windows.mainWindow!.visible).toBe(shown)
      expect(
        await host.handlers.call('startup.getSettings', { page: null, fromAssistant: false }, []),
      ).toMatchObject({ wasOpenedAsHidden: !shown })
    },
  )

  test('opens although the disk of the save folder doesn’t answer', async () => {
    const root = testFolder()
    const { host } = await start(onboarded({ root }))
    await host.settings.updateLibraryPreferences({ saveFolderPath: testFolder() })
    vi.spyOn(FileSystemService.prototype, 'withScopedAccess').mockReturnValue(new Promise(() => {}))
    expect((await start(onboarded({ root }))).window.options).toMatchObject(MAIN)
  })
})

describe('One copy', () => {
  test('closing hides the window; only a launch at login leaves it hidden', async () => {
    const { window, desktop } = await start(onboarded())
    window.close()
    expect(window).toMatchObject({ visible: false, destroyed: false })
    window.minimize()
    desktop.fire('second-instance', [], true)
    await new Promise((resolve) => setImmediate(resolve))
    expect(window.visible).toBe(false)
    desktop.fire('second-instance', [])
    await eventually(() => expect(window).toMatchObject({ visible: true, minimized: false, focused: true }))
    expect(desktop.exitCode).toBeNull()
  })

  test.each([false, true])(
    'a second launch opens a closed onboarding window again; without a tray: %s',
    async (refusesTray) => {
      const { window, desktop } = await start(scriptedHostOptions({ refusesTray }))
      window.close()
      expect(desktop.windows()).toEqual([])
      desktop.fire('second-instance', [])
      await eventually(() => expect(desktop.windows()).toHaveLength(1))
    },
  )

  test('a launch beside a running copy ends and leaves a damaged store to it', async () => {
    const options = scriptedHostOptions({ otherCopyRuns: true })
    const store = join(options.desktop.paths.userData, 'orvella-storage')
    writeFileSync(store, 'half a file')
    expect(await startOrvella(options)).toBeNull()
    expect(options.desktop).toMatchObject({ exitCode: 0 })
    expect(options.desktop.windows()).toEqual([])
    expect(readFileSync(store, 'utf8')).toBe('half a file')
  })

  test('a second launch hands over a sign-in link, the current scheme first', async () => {
    const options = onboarded()
    const { host, desktop } = await start(options)
    const handled = vi.spyOn(host.signInCallbacks, 'handleIncomingAuthCallbackUrl')
    desktop.fire('second-instance', ['--x', 'kelvaro://auth/callback?a=1', 'orvella://auth/callback?a=2'])
    expect(handled.mock.calls).toEqual([['orvella://auth/callback?a=2']])
  })

  test('a smoke test prints its version, and also works beside a running copy', async () => {
    const options = scriptedHostOptions({ otherCopyRuns: true }, { smokeTest: true })
    const log = vi.spyOn(console, 'log').mockImplementation(() => {})
    expect(await startOrvella(options)).toBeNull()
    expect(log.mock.calls).toEqual([['ORVELLA_SMOKE_OK 1.0.80']])
    expect(options.desktop.callsTo('requestSingleInstance')).toEqual([])
    expect(options.desktop.exitCode).toBe(0)
  })
})

describe('Quitting', () => {
  const automation = (changes: Partial<Automation>) =>
    ({ enabled: true, runType: 'recurring', ...changes }) as Automation
  const automations = [
    automation({}),
    automation({ runType: 'one-time', completedAt: null }),
    automation({ runType: 'one-time', completedAt: '2026-01-01T00:00:00.000Z' }),
    automation({ runType: 'manual' }),
    automation({ enabled: false }),
  ]

  test('asks once when automations would stop, and continues only if the user agrees', async () => {
    let answer = 0
    const options = onboarded({ onMessageBox: () => answer })
    const { host, desktop, window } = await start(options)
    vi.spyOn(host.scheduler, 'getAutomations').mockResolvedValue(automations)
    const shutdown = vi.spyOn(host.scheduler, 'shutdown')

    desktop.quit()
    desktop.quit()
    await eventually(() => expect(host.quitting.isQuitPromptInProgress).toBe(false))
    expect(desktop.callsTo('showMessageBox')).toHaveLength(1)
    expect(desktop.callsTo('showMessageBox')[0]![0]).toMatchObject({
      detail: expect.stringMatching(/^You have 2 active automations\. /),
      buttons: ['Cancel', 'Quit'],
    })
    expect(desktop.exitCode).toBeNull()
    window.close()
    expect(window.destroyed).toBe(false)

    answer = 1
    desktop.quit()
    await eventually(() => expect(desktop.exitCode).toBe(0))
    expect(shutdown).toHaveBeenCalledOnce()
  })

  test.each(['launch-after-move', 'launch-of-newer-version'] as const)(
    'asks nothing before another copy replaces it (%s)',
    async (event) => {
      const { host, desktop } = await start(onboarded())
      vi.spyOn(host.scheduler, 'getAutomations').mockResolvedValue(automations)
      desktop.fire(event)
      expect(desktop.exitCode).toBe(0)
      expect(desktop.callsTo('showMessageBox')).toEqual([])
    },
  )

  test('and an update ask while pictures are being saved or sent', async () => {
    const { desktop, host, ask, window } = await start(onboarded({ onMessageBox: () => 0 }))
    const setBusy = (isBusy: boolean) =>
      host.handlers.call('window.setBusy', { page: window.page, fromAssistant: false }, [isBusy])
    window.finishLoading()
    await setBusy(true)
    expect(await ask('updater.install')).toEqual({ ok: true, action: 'cancelled' })
    desktop.quit()
    const titles = () => desktop.callsTo('showMessageBox').map(([box]) => (box as { title: string }).title)
    await eventually(() => expect(titles()).toEqual(['Restart Orvella?', 'Quit Orvella?']))
    expect(desktop.exitCode).toBeNull()
    // Orvella doesn't quit for a newer version while pictures are being saved or sent. The user can start the newer
    // version again afterwards.
    desktop.fire('launch-of-newer-version')
    expect(desktop.exitCode).toBeNull()
    await setBusy(false)
    const end = host.activeCollectionSync.registerActiveRun({
      collectionId: 'sea',
      tvKey: '10.0.0.1',
    } as never)
    expect(await ask('updater.install')).toEqual({ ok: true, action: 'cancelled' })
    end()
    const isMoving = vi.spyOn(host.library, 'isMoving', 'get').mockReturnValue(true)
    desktop.quit()
    await eventually(() => expect(host.quitting.isQuitPromptInProgress).toBe(false))
    expect(desktop.callsTo('showMessageBox').at(-1)![0]).toMatchObject({
      message: 'Orvella is still moving your library.',
    })
    isMoving.mockRestore()
    desktop.quit()
    await eventually(() => expect(desktop.exitCode).toBe(0))
  })

  test('that the user has cancelled leaves all automations active', async () => {
    let time = '2026-05-04T21:00:00Z'
    let set = () => {}
    const clock = { now: () => Date.parse(time), onSet: (listen: () => void) => (set = listen) }
    const options = onboarded({ onMessageBox: () => 0 })
    const { host, desktop, ask } = await start({ ...options, lan: { ...options.lan, clock } as never })
    const dim = { action: { type: 'set-brightness', params: { value: 1 } }, timezone: 'UTC' }
    const at = (hour: number) => ({
      ...dim,
      name: `at ${hour}`,
      runType: 'recurring',
      cronExpression: `0 ${hour} * * *`,
    })
    for (const automation of [at(22), at(8), dim])
      await ask('scheduler.create', { name: 'Dim', ...automation })
    const once = { ...dim, name: 'Once', runType: 'one-time', oneTimeAt: '2026-05-04T20:00:00Z' }
    await ask('scheduler.create', once)
    const failed = async () =>
      (await host.scheduler.getAutomationsNewestFirst()).flatMap((one) =>
        one.lastRunStatus === 'failed' ? one.name : [],
      )
    await eventually(async () => expect(await failed()).toEqual(['Once']))

    desktop.quit()
    await eventually(() => expect(desktop.callsTo('showMessageBox')).toHaveLength(1))
    expect(desktop.callsTo('showMessageBox')[0]![0]).toMatchObject({
      detail: expect.stringContaining('2 active'),
    })
    time = '2026-05-04T22:00:00Z'
    set()
    // The user has cancelled quitting, so the automation for 22:00 still runs. It fails, because there is no TV.
    await eventually(async () => expect(await failed()).toContain('at 22'))
  })

  test('asks nothing if there are no automations or they can’t be read', async () => {
    const { host, desktop } = await start(onboarded())
    vi.spyOn(host.scheduler, 'getAutomations').mockRejectedValue(new Error('unreadable'))
    desktop.quit()
    await eventually(() => expect(desktop.exitCode).toBe(0))
    expect(desktop.callsTo('showMessageBox')).toEqual([])
  })
})

describe('The start', () => {
  test('goes on after a step that failed', async () => {
    const error = vi.spyOn(console, 'error').mockImplementation(() => {})
    vi.spyOn(SchedulerService.prototype, 'initialize').mockRejectedValue(new Error('no'))
    const { window } = await start(onboarded())
    expect(window.options).toMatchObject(MAIN)
    expect(error.mock.calls[0]![0]).toContain('start the scheduler')
  })

  test('ends with a message when no window can be opened', async () => {
    const options = onboarded()
    vi.spyOn(options.desktop, 'createWindow').mockImplementation(() => {
      throw new Error('No browser found')
    })
    expect(await startOrvella(options)).toBeNull()
    expect(options.desktop.callsTo('showErrorBox')).toEqual([["Orvella couldn't start", 'No browser found']])
    expect(options.desktop.exitCode).toBe(1)
  })

  test('delays automations that are due until there is a window', async () => {
    const options = onboarded()
    let windowsAtRun: number | undefined
    vi.spyOn(SchedulerService.prototype, 'initialize').mockImplementation(async (_execute, _user, given) => {
      void given!.runWhenTvsAreFree!(
        () => ({}) as Automation,
        async () => {
          windowsAtRun = options.desktop.windows().length
        },
      )
    })
    await start(options)
    await eventually(() => expect(windowsAtRun).toBe(1))
  })
})
