/*
 * Checks what becomes of a setting that a planned run could not change because the TV was off.
 * Simulated TVs and a clock moved by hand stand in for a real night. Each test starts at 21:00
 * with the bedroom TV in standby, lets an automation run, and then switches the TV on or wakes it
 * through another run. The stored `missedSettings` list links the two halves: the planned run
 * fills it, and the TV's next connection empties it, whether the change is made or dropped.
 */
import { dirname } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { eventually } from '../../../script/eventually'
import type { Automation, AutomationAction, AutomationStep } from '../../../shared/bridge/automations'
import { startAccountServer } from '../../../simulators/account/accountServer'
import { startSession } from '../../../simulators/account/sessions'
import { createTestHostWithTvs, type TestWindowOptions } from '../../bridge/testHostWindow'
import { startScheduler } from '../startScheduler'
import { ipOfTvAtIndex, startHostWithSavedTvs } from '../testAutomations'

const poolLimits = { reconnect: 20, longestReconnect: 50, startUp: 0 }
const all = { target: { kind: 'all' } } as const
/**
 * The minute and hour are single numbers, as in `0 22 * * *` for `daily(22)`, so
 * `runsAtMostOnceADay` is true. Such a run may wake TVs, but just those on which it shows art.
 */
const daily = (hour: number) =>
  ({
    scheduled: true,
    runType: 'recurring',
    cronExpression: `0 ${hour} * * *`,
    storageScope: 'local',
  }) as const

/** Starts a host at 21:00. The second TV, the bedroom's, is in standby and can be woken. */
async function startAtNight(options: TestWindowOptions = {}) {
  const tvs = [{}, { name: 'Bedroom', wakesAfterMs: 10 }]
  const started = await startHostWithSavedTvs(tvs, { poolLimits, ...options })
  const { home, host } = started
  const [salon, bedroom] = home.tvs as [(typeof home.tvs)[0], (typeof home.tvs)[0]]
  const switchOff = async () => {
    // Orvella can only wake TVs whose MAC address it knows.
    await eventually(() =>
      expect(host.tvServices.waker.getMac({ deviceKey: 'tv 1', ip: ipOfTvAtIndex(1) })).toBe(bedroom.mac),
    )
    bedroom.setPower('standby')
    // The pool must have noticed the loss before a run begins. `storeSettingChangesForOffTvs`
    // skips TVs with a ready connection, so an earlier run would store nothing for the bedroom.
    await eventually(() => expect(host.pool.getConnectionIfReady('tv 1')).toBeNull())
  }
  // The clock is set before any automation exists, so 22:00 is an hour ahead and 07:00 is next
  // morning.
  home.advanceClockTo('21:00')
  await switchOff()
  const changeBrightness = (value: number, hour: number) =>
    started.create({ type: 'set-brightness', params: { ...all, value } }, daily(hour))
  const runAt = async (time: string, { id }: Automation) => {
    const read = async () => (await host.scheduler.findAutomationVisibleToUser(id))!
    // Read before the clock moves, because the end of the run is recognised by this value
    // changing.
    const before = (await read()).lastRunFinishedAt
    home.advanceClockTo(time)
    return eventually(async () => {
      const now = await read()
      expect(now.lastRunFinishedAt).not.toBe(before)
      return now
    })
  }
  return { ...started, salon, bedroom, switchOff, changeBrightness, runAt }
}

test('A TV that is off at night and in the morning stays off, and gets the brightness when it is on again', async () => {
  const { home, host, desktop, close, salon, bedroom, switchOff, changeBrightness, runAt } =
    await startAtNight()
  const dim = await changeBrightness(1, 22)
  const brighten = await changeBrightness(9, 7)
  // A TV that may not be woken counts as skipped, so the run succeeds although `lastError` names
  // the bedroom.
  expect(await runAt('22:00', dim)).toMatchObject({
    lastRunStatus: 'success',
    lastError: 'Bedroom was off.',
  })
  expect(salon.art.settings.brightness).toBe('1')
  expect(bedroom.power).toBe('standby')
  // At 23:00 the change due at 22:00 is still wanted: neither 07:00 nor the next 22:00 has come.
  home.advanceClockTo('23:00')
  bedroom.setPower('on')
  await eventually(() => expect(bedroom.art.settings.brightness).toBe('1'))

  await switchOff()
  await runAt('07:00', brighten)
  expect(bedroom.power).toBe('standby')
  // The first host ends while the TV is still in standby, so the change at the end has to come
  // from the second host.
  close()
  await host.scheduler.shutdown()
  home.advanceClockTo('09:00')
  bedroom.setPower('on')
  // The second host uses the same data folder, so it finds the change that the first one stored.
  const later = createTestHostWithTvs(home.lan, { root: dirname(desktop.paths.userData), poolLimits })
  await startScheduler(later.host)
  await eventually(() => expect(bedroom.art.settings.brightness).toBe('9'))
  later.close()
})

type Night = Awaited<ReturnType<typeof startAtNight>>

// The first rows each make the stored change differ from what the automation now plans: it is
// gone, paused, due at 20:00 instead of 22:00, or has value 2 instead of 1.
test.each<[string, (night: Night, dim: Automation) => unknown]>([
  ['deletes the automation', ({ ask }, { id }) => ask('scheduler.delete', id)],
  ['pauses it', ({ ask }, { id }) => ask('scheduler.update', id, { enabled: false })],
  ['chooses another time', ({ ask }, { id }) => ask('scheduler.update', id, daily(20))],
  [
    'chooses another value',
    ({ ask }, { id, action }) =>
      ask('scheduler.update', id, { action: { ...action, params: { ...action.params, value: 2 } } }),
  ],
  [
    'removes the TV and adds it again',
    async ({ host, ask }) => {
      // Read before the first update, so that the second one can restore the full list. The slice
      // keeps just the first TV and drops the bedroom.
      const { selectedTVs } = host.settings.current().tv
      await ask('settings.updateTvPreferences', { selectedTVs: selectedTVs.slice(0, 1) })
      await ask('settings.updateTvPreferences', { selectedTVs })
    },
  ],
  ['closes the laptop until after the next planned change', ({ home }) => home.advanceClockTo('12:00')],
])('A TV misses the change for good if the user %s', async (_, act) => {
  const night = await startAtNight()
  const { host, bedroom, changeBrightness, runAt } = night
  const before = bedroom.art.settings.brightness
  const dim = await changeBrightness(1, 22)
  // This matters for the laptop row: the first 07:00 after the missed 22:00 has passed by 12:00,
  // so `isStillWanted` returns false.
  await changeBrightness(9, 7)
  await runAt('22:00', dim)
  // Proves that there is something to forget; otherwise the check for an empty list could pass
  // without a missed change.
  expect(host.storage.view('missedSettings')).toHaveLength(1)
  await act(night, dim)
  bedroom.setPower('on')
  // Some rows may empty the list before the TV is back, so the brightness is compared only after
  // it has connected.
  await eventually(() => expect(host.pool.getConnectionIfReady('tv 1')).not.toBeNull())
  await eventually(() => expect(host.storage.view('missedSettings')).toEqual([]))
  expect(bedroom.art.settings.brightness).toBe(before)
})

async function startAtNightSignedIn() {
  const server = await startAccountServer({ people: [{ email: 'ada@example.com' }] })
  onTestFinished(() => server.close())
  const ada = server.person('ada@example.com')
  const night = await startAtNight({ accountServer: server.origin })
  const user = { id: ada.id, email: ada.email }
  night.host.account.setSession(user, startSession(server.state, ada, 60).access_token)
  await night.host.scheduler.setSessionUser(user)
  night.host.accountDataSync.addLocalTvsAtNextSync(user.id)
  return { ...night, server, ada }
}

test('A TV misses the change for good if the user pauses the automation on another computer', async () => {
  const { ada, host, bedroom, create, runAt } = await startAtNightSignedIn()
  const before = bedroom.art.settings.brightness
  const action = { type: 'set-brightness', params: { ...all, value: 1 } } as const
  // `storageScope` comes after the spread and so overrides the `local` of `daily`.
  await runAt('22:00', await create(action, { ...daily(22), storageScope: 'account' }))
  expect(host.storage.view('missedSettings')).toHaveLength(1)

  // Changed directly on the server, so the host learns of it only by syncing before it makes the
  // missed change.
  ada.automations[0]!.enabled = false
  bedroom.setPower('on')
  await eventually(() => expect(host.storage.view('missedSettings')).toEqual([]))
  expect(bedroom.art.settings.brightness).toBe(before)
})

test('"Run Now" wakes the TV, and its brightness replaces the one that the TV has missed', async () => {
  const { bedroom, run, changeBrightness, runAt } = await startAtNight()
  await runAt('22:00', await changeBrightness(1, 22))
  await run(await changeBrightness(5, 7))
  const values = bedroom.receivedRequests('set_brightness').map(({ value }) => value)
  // The order matters: the missed 1 is sent on connecting and the 5 of the manual run follows. The
  // other way round, the TV would stay at 1.
  expect(values).toEqual([1, 5])
})

test.each<[string, AutomationStep, AutomationStep, (tv: Night['bedroom']) => unknown, unknown]>([
  [
    'brightness',
    { type: 'set-brightness', params: { ...all, value: 1 } },
    { type: 'set-brightness', params: { ...all, value: 5 } },
    ({ art }) => art.settings.brightness,
    '5',
  ],
  [
    'slideshow',
    { type: 'set-slideshow-status', params: { ...all, mode: 'shuffled', duration: '15' } },
    { type: 'set-slideshow-status', params: { ...all, mode: 'sequential', duration: '60' } },
    ({ art }) => art.slideshow.value,
    '60',
  ],
])(
  'The missed %s doesn’t replace a later one, also if the account answers slowly',
  async (_, missed, later, read, expected) => {
    const { server, host, bedroom, run, create, runAt } = await startAtNightSignedIn()
    await runAt('22:00', await create(missed, daily(22)))
    // The delay holds up the sync in `applyMissedSettings` while the manual run makes its own
    // change. The missed value must not overwrite that one afterwards.
    server.fault('GET /api/user-automations', { delayMs: 500 })
    await run(await create(later, daily(7)))
    await eventually(() => expect(host.storage.view('missedSettings')).toEqual([]))
    expect(read(bedroom)).toBe(expected)
  },
)

test('A planned run wakes only the TVs on which it shows pictures', async () => {
  const { host, salon, bedroom, create, runAt } = await startAtNight()
  // The scene has a picture for the first TV alone, so the bedroom isn't among the TVs that the
  // 22:00 run may wake, although the sequence targets all.
  const item = { tvKey: 'tv 0', tvName: null, contentId: 'MY_F0002' }
  const { id: sceneId } = (await host.scenes.create('Night', [item]))!
  const brightness: AutomationStep = { type: 'set-brightness', params: { value: 3 } }
  const sequence = (step: AutomationStep): AutomationAction => ({
    type: 'sequence',
    params: { ...all, steps: [brightness, step] },
  })
  const scene = await create(
    sequence({ type: 'show-scene', params: { sceneId, sceneName: null } }),
    daily(22),
  )
  const picture = await create(
    sequence({
      type: 'display-random-artwork',
      params: { randomSource: 'tv-tracking', repeatBehavior: 'allow-repeat' },
    }),
    daily(23),
  )
  await runAt('22:00', scene)
  expect([salon.gallery.current, bedroom.power]).toEqual(['MY_F0002', 'standby'])
  await runAt('23:00', picture)
  // The random artwork is shown on all TVs, so this run wakes the bedroom, which then also gets
  // brightness 3.
  expect([bedroom.power, bedroom.art.settings.brightness]).toEqual(['on', '3'])
})
