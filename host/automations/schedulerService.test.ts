/*
 * Tests the scheduler through its public methods, with a clock that moves only when a test moves
 * it. `start` builds a scheduler whose `execute` notes each run in `runs`; a test then creates
 * automations, moves the clock and compares the list. `advanceTo` fires timers on the way, while
 * `simulateSleepUntil` jumps past them, usually followed by `resumeAfterSleep`. Handing the same
 * storage to a second `start` acts as a restart of the app.
 */
import { expect, test, vi } from 'vitest'
import type { Automation } from '../../shared/bridge/automations'
import { testStore } from '../storage/testStore'
import { PictureCycles } from './steps/pictureCycles'
import { SchedulerService } from './schedulerService'
import { settled, TestClock } from './runs/testClock'
import { TvQueues } from './runs/tvQueues'

const anna = { id: 'anna', email: 'anna@example.com' }
/**
 * UTC makes the hours of the cron expressions match those in `runs`, which are taken from ISO
 * times.
 */
const dim: Partial<Automation> = { action: { type: 'set-brightness', params: { value: 1 } }, timezone: 'UTC' }
/**
 * "08:05" becomes the cron expression "5 8 * * *". The time is also the name, so an entry such as
 * "08:00 08:12" in `runs` means planned for 08:00 and run at 08:12.
 */
const daily = (time: string): Partial<Automation> => {
  const [hour, minute] = time.split(':').map(Number)
  return { ...dim, name: time, runType: 'recurring', cronExpression: `${minute} ${hour} * * *` }
}
const once = (oneTimeAt: string): Partial<Automation> => ({
  ...dim,
  name: 'once',
  runType: 'one-time',
  oneTimeAt,
})

/**
 * Unless a test passes its own clock, it is 07:00 UTC on 4 May 2026, and nobody is signed in.
 */
async function start({
  storage = testStore(),
  clock = new TestClock('2026-05-04T07:00:00Z'),
  user = null as typeof anna | null,
  queues = null as TvQueues | null,
} = {}) {
  const runs: string[] = []
  const events: string[] = []
  // When a test replaces this function for one call, that run adds nothing to `runs`. Several
  // tests therefore expect one entry fewer than there were runs.
  const execute = vi.fn(async ({ name }: Automation): Promise<unknown> => {
    runs.push(`${name} ${new Date(clock.now()).toISOString().slice(11, 16)}`)
    return { success: true }
  })
  const missed = vi.fn()
  const synced = vi.fn()
  const scheduler = new SchedulerService({
    storage,
    clock,
    pictureCycles: new PictureCycles(storage),
    errorLog: { captureError: vi.fn() },
    log: (event, { reason } = {}) => events.push(reason ? `${event}: ${reason}` : event),
  })
  // `bind` is needed because `runWhenTvsAreFree` uses `this`. Without `queues` the option is left
  // out altogether.
  await scheduler.initialize(execute, user, {
    syncAfterMissedAccountRun: missed,
    onAccountRunEnded: synced,
    ...(queues && { runWhenTvsAreFree: queues.runWhenTvsAreFree.bind(queues) }),
  })
  const stored = async (id: string) => (await scheduler.findAutomationVisibleToUser(id))!
  return { scheduler, storage, clock, runs, events, execute, missed, synced, stored }
}

test('An automation runs once a day, even if its timer fires early or all timers restart at that time', async () => {
  const { scheduler, clock, runs } = await start({ user: anna })
  await scheduler.createWithoutTellingAccount(daily('08:00'))
  // 3,599,998 ms after 07:00 is 07:59:59.998, so the timers restart two milliseconds before the
  // run is due, and once more at 08:00 itself.
  clock.wait(3_599_998, () => void scheduler.setSessionUser(anna))
  await clock.advanceTo('2026-05-04T08:00:00.000Z')
  await scheduler.setSessionUser(anna)
  // Stops a minute before the run of 6 May. The two expected entries are those of 4 and 5 May, and
  // a doubled run would be a third.
  await clock.advanceTo('2026-05-06T07:59:00Z')
  expect(runs).toEqual(['08:00 08:00', '08:00 08:00'])
})

test('After a sleep, a missed one-time automation runs once, and missed recurring ones don’t run', async () => {
  const { scheduler, clock, runs, stored } = await start()
  await scheduler.createWithoutTellingAccount(daily('22:00'))
  await scheduler.createWithoutTellingAccount(daily('07:30'))
  const { id } = await scheduler.createWithoutTellingAccount(once('2026-05-05T05:00:00Z'))
  await clock.advanceTo('2026-05-04T21:00:00Z')
  // The sleep skips the 22:00 run, the one-time run at 05:00 and the 07:30 run. At 09:00 the
  // recurring ones are 11 hours and 90 minutes late, too much to be made up for.
  clock.simulateSleepUntil('2026-05-05T09:00:00Z')
  scheduler.resumeAfterSleep()
  await clock.advanceTo('2026-05-05T21:59:00Z')
  expect(runs).toEqual(['07:30 07:30', 'once 09:00'])
  expect(await stored(id)).toMatchObject({
    enabled: false,
    lastRunStatus: 'success',
    completedAt: expect.any(String),
  })
  // The recurring automation has only lost the run it slept through, and runs again at its next
  // time.
  await clock.advanceTo('2026-05-05T22:00:00Z')
  expect(runs).toHaveLength(3)
})

test('If the computer wakes up some minutes late, recurring automations still run, also after several days', async () => {
  const { scheduler, clock, runs } = await start()
  await scheduler.createWithoutTellingAccount(daily('08:00'))
  await scheduler.createWithoutTellingAccount(daily('08:10'))
  await scheduler.createWithoutTellingAccount(daily('07:40'))
  // On 5 May the runs of 08:00 and 08:10 are 12 and 2 minutes late and are made up for, but 07:40
  // is 32 minutes late. On 9 May the 08:00 run is 2 minutes late, 07:40 is 22, and 08:10 is still
  // to come.
  for (const opened of ['2026-05-05T08:12:00Z', '2026-05-09T08:02:00Z']) {
    clock.simulateSleepUntil(opened)
    scheduler.resumeAfterSleep()
    await clock.advanceTo(opened.replace(/..:..:../, '08:30:00'))
  }
  expect(runs).toEqual(['08:00 08:12', '08:10 08:12', '08:00 08:02', '08:10 08:10'])
})

test.each([
  ['before', daily('08:00'), null],
  ['after', daily('08:00'), null],
  ['before', once('2026-05-04T08:00:00Z'), expect.any(String)],
])('A run that fails %s the computer wakes up is repeated once', async (moment, automation, completedAt) => {
  const { scheduler, clock, runs, execute, stored } = await start()
  const { id } = await scheduler.createWithoutTellingAccount(automation)
  // Does nothing until the run has begun; from then on it makes that run fail.
  let fail = () => {}
  execute.mockImplementationOnce(() => new Promise((_, reject) => (fail = () => reject(new Error('No TV')))))
  await clock.advanceTo('2026-05-04T08:00:00Z')
  if (moment === 'before') fail()
  await settled()
  // The first waking repeats the failed run. The second, a minute later, shows that the successful
  // repeat isn't repeated in turn.
  for (const opened of ['2026-05-04T08:09:00Z', '2026-05-04T08:10:00Z']) {
    clock.simulateSleepUntil(opened)
    scheduler.resumeAfterSleep()
    // In the "before" cases the run has already failed, and rejecting its promise again has no
    // effect.
    fail()
    await settled()
  }
  await clock.advanceTo('2026-05-04T08:11:00Z')
  expect(runs).toEqual([`${automation.name} 08:09`])
  expect(await stored(id)).toMatchObject({ lastRunStatus: 'success', completedAt })
})

test('If the computer sleeps during a run, and this run fails the next morning, the run of that morning still happens', async () => {
  const { scheduler, clock, runs, execute } = await start()
  await scheduler.createWithoutTellingAccount(daily('08:00'))
  let fail = () => {}
  execute.mockImplementationOnce(() => new Promise((_, reject) => (fail = () => reject(new Error('No TV')))))
  await clock.advanceTo('2026-05-04T08:00:00Z')
  clock.simulateSleepUntil('2026-05-05T08:03:00Z')
  scheduler.resumeAfterSleep()
  await clock.advanceTo('2026-05-05T08:04:00Z')
  // The run of 4 May is still under way, so the one of 5 May, three minutes late at waking, has to
  // wait for its end.
  expect(runs).toEqual([])
  fail()
  await settled()
  expect(runs).toEqual(['08:00 08:04'])
})

test('If the computer is started some minutes late, recurring automations still run, but none runs twice', async () => {
  const { scheduler, storage } = await start()
  // Created out of order on purpose: the late runs below are expected in the order of their times,
  // not of their creation.
  for (const time of ['08:10', '08:00', '07:40']) await scheduler.createWithoutTellingAccount(daily(time))
  // Each call starts another scheduler on the same storage, with its own clock, and lets it run
  // until 08:30 of that day.
  const runsAfterStartAt = async (moment: string) => {
    const { clock, runs } = await start({ storage, clock: new TestClock(moment) })
    await clock.advanceTo(moment.replace(/..:..:../, '08:30:00'))
    return runs
  }
  expect(await runsAfterStartAt('2026-05-05T08:12:00Z')).toEqual(['08:00 08:12', '08:10 08:12'])
  // At 08:14 the two runs would be only 14 and 4 minutes late. They don't happen again because the
  // storage already knows of them.
  expect(await runsAfterStartAt('2026-05-05T08:14:00Z')).toEqual([])
})

test.each([
  ['back', '2030-01-01T12:00:00Z'],
  ['forward', '2020-01-01T12:00:00Z'],
])('Automations run at the right time after the clock was set %s', async (_, wrongTime) => {
  const { scheduler, clock, runs } = await start({ clock: new TestClock(wrongTime) })
  await scheduler.createWithoutTellingAccount(daily('08:00'))
  // No `resumeAfterSleep` follows, so the scheduler has to notice the jump by itself. At 12:00 the
  // next 08:00 was 20 hours away; the same wait counted from 07:00 would end at 03:00.
  clock.simulateSleepUntil('2026-05-04T07:00:00Z')
  await clock.advanceTo('2026-05-05T08:00:00Z')
  expect(runs).toEqual(['08:00 08:00', '08:00 08:00'])
})

test('A missed one-time automation waits until the account confirms that no other computer has run it', async () => {
  const storage = testStore()
  const before = await start({ storage, user: anna })
  const record = await before.scheduler.createWithoutTellingAccount({
    ...once('2026-05-04T09:00:00Z'),
    storageScope: 'account',
  })
  const other = await before.scheduler.createWithoutTellingAccount({
    ...once('2026-05-04T09:30:00Z'),
    storageScope: 'account',
  })

  // This second scheduler starts a day later, when the times of both stored automations have
  // passed.
  const { scheduler, clock, runs, missed } = await start({
    storage,
    user: anna,
    clock: new TestClock('2026-05-05T09:00:00Z'),
  })
  await clock.advanceTo('2026-05-05T10:00:00Z')
  // `syncAfterMissedAccountRun` is called once for each automation at the start, then once a minute until the account
  // answers.
  expect(missed).toHaveBeenCalledTimes(2 + 60)
  expect(runs).toEqual([])
  // The account's answer settles both: the first is still open and may run now, while the second
  // was completed elsewhere and must not run here.
  await scheduler.replaceCurrentUserAccountAutomations([
    record,
    { ...other, enabled: false, completedAt: 'yesterday' },
  ])
  await clock.advanceTo('2026-05-05T10:00:01Z')
  expect(runs).toEqual(['once 10:00'])
  // Once the account has answered, the calls made each minute stop, so the count stays the same.
  await clock.advanceTo('2026-05-05T10:05:00Z')
  expect(missed).toHaveBeenCalledTimes(2 + 60)
})

test('A one-time automation runs even if its time is further away than the longest timer', async () => {
  const { scheduler, clock, runs } = await start()
  // This is 61 days away, while a timer takes at most 2,147,483,647 ms, which is almost 25 days.
  await scheduler.createWithoutTellingAccount(once('2026-07-04T07:00:00Z'))
  // 31 February doesn't exist, so this automation has no next time. It must neither run nor get in
  // the way of the other one.
  await scheduler.createWithoutTellingAccount({
    ...dim,
    name: 'never',
    runType: 'recurring',
    cronExpression: '0 0 31 2 *',
  })
  await clock.advanceTo('2026-07-04T06:59:59Z')
  expect(runs).toEqual([])
  await clock.advanceTo('2026-07-04T07:00:00Z')
  expect(runs).toEqual(['once 07:00'])
})

test('An automation never runs twice at the same time, and its record has the result', async () => {
  const { scheduler, execute, stored, synced, events } = await start({ user: anna })
  const { id } = await scheduler.createWithoutTellingAccount({
    ...once('2026-05-09T07:00:00Z'),
    storageScope: 'account',
  })
  let fail!: (error: Error) => void
  execute.mockImplementationOnce(() => new Promise((_, reject) => (fail = reject)))
  // Not awaited, so that the run is still under way during the next calls.
  const first = scheduler.runNow(id)
  // The second call isn't an error: its promise is fulfilled with the reason why nothing ran.
  expect(await scheduler.runNow(id)).toEqual({ ok: false, skipped: true, reason: 'already-running' })
  await scheduler.updateWithoutTellingAccount(id, { name: 'renamed meanwhile' })
  fail(new Error('TV is not reachable'))
  await expect(first).rejects.toThrow('TV is not reachable')
  // The result is added to the record as it is after the run, so the new name survives. A failed
  // "Run Now" also leaves the automation enabled for its date, 9 May.
  expect(await stored(id)).toMatchObject({
    name: 'renamed meanwhile',
    enabled: true,
    completedAt: null,
    lastRunStatus: 'failed',
    lastError: 'TV is not reachable',
  })
  // Only the run that took place is reported, not the skipped one.
  expect(synced).toHaveBeenCalledOnce()
  expect(events).toContain('run-skipped: already-running')
})

test('Signing out stops the automations of the account, but not those of this computer', async () => {
  const { scheduler, clock, runs } = await start({ user: anna })
  await scheduler.createWithoutTellingAccount({ ...daily('08:00'), name: 'own' })
  await scheduler.createWithoutTellingAccount({ ...daily('08:00'), name: 'account', storageScope: 'account' })
  await scheduler.setSessionUser(null)
  await clock.advanceTo('2026-05-04T08:00:00Z')
  await scheduler.setSessionUser({ id: 'ben', email: null })
  // The second user sees this computer's own automation, but not the one in the first user's
  // account.
  expect(await scheduler.getAutomationsNewestFirst()).toHaveLength(1)
  await scheduler.setSessionUser(anna)
  await clock.advanceTo('2026-05-05T08:00:00Z')
  // The account's automation has one entry fewer, because nobody was signed in at 08:00 on 4 May.
  // Sorting makes the order of runs at the same time irrelevant.
  expect(runs.sort()).toEqual(['account 08:00', 'own 08:00', 'own 08:00'])
})

test('An edit keeps all other fields, and a completed automation runs again only if the edit enables it', async () => {
  const { scheduler, clock, runs } = await start()
  // The date equals the clock's start, so the automation is due at once and is completed before
  // the first edit.
  const { id } = await scheduler.createWithoutTellingAccount({
    ...once('2026-05-04T07:00:00Z'),
    action: { type: 'set-brightness', params: { value: 1, target: { kind: 'all' } } },
  })
  await clock.advanceTo('2026-05-04T07:01:00Z')
  const renamed = await scheduler.updateWithoutTellingAccount(id, { name: 'later' })
  expect(renamed).toMatchObject({ enabled: false, completedAt: expect.any(String) })
  const action = { type: 'set-brightness', params: { value: 7 } } as const
  // The edit gives only `value`, and `target` is kept from the stored parameters. As the date has
  // passed, enabling the automation makes it run right away, at 07:01.
  expect((await scheduler.updateWithoutTellingAccount(id, { action, enabled: true })).action.params).toEqual({
    value: 7,
    target: { kind: 'all' },
  })
  await clock.advanceTo('2026-05-04T07:02:00Z')
  expect(runs).toEqual(['once 07:00', 'later 07:01'])
})

test('Automations of a removed TV are switched off; a TV with a new key keeps its automations', async () => {
  const { scheduler } = await start()
  const onTv = (name: string) =>
    scheduler.createWithoutTellingAccount({
      ...daily('08:00'),
      targetType: 'specific-tv',
      targetDeviceKey: name as Automation['targetDeviceKey'],
    })
  await onTv('hall')
  await onTv('manual:1')
  // The automation follows its TV to the new key. Otherwise the next call, which lists only
  // "bedroom", would switch it off too.
  await scheduler.changeTvKeyWithoutTellingAccount('manual:1' as never, 'bedroom' as never)
  expect(await scheduler.switchAutomationsOfRemovedAndAddedTvs(['bedroom'])).toMatchObject([
    { targetDeviceKey: 'hall', enabled: false, lastError: 'Target TV is no longer available' },
  ])
  // The result holds only what this call has changed, so an automation that is already off isn't
  // returned again.
  expect(await scheduler.switchAutomationsOfRemovedAndAddedTvs(['bedroom'])).toEqual([])
})

test('A change that can’t be stored fails, and the automation runs as before', async () => {
  const { scheduler, storage, clock, runs } = await start()
  const onTv = { targetType: 'specific-tv', targetDeviceKey: 'hall' } as const
  const { id } = await scheduler.createWithoutTellingAccount({ ...daily('08:00'), ...onTv })
  // From here on each write reports failure. The first automation was stored before that.
  vi.spyOn(storage, 'atomicWriteWithoutCopy').mockResolvedValue(false)
  const refused = "Orvella couldn't save your automations. Try again."
  await expect(scheduler.createWithoutTellingAccount(daily('09:00'))).rejects.toThrow(refused)
  await expect(scheduler.updateWithoutTellingAccount(id, { enabled: false })).rejects.toThrow(refused)
  await expect(scheduler.deleteWithoutTellingAccount(id)).rejects.toThrow(refused)
  // Returns no automation, because the new key wasn't stored. The caller sends the stored keys of all returned
  // automations to the account.
  expect(await scheduler.changeTvKeyWithoutTellingAccount('hall', 'den')).toEqual([])
  // Going past 09:00 shows that the refused new automation isn't armed, while the existing one ran
  // at 08:00 in spite of the refused pause and deletion.
  await clock.advanceTo('2026-05-04T09:01:00Z')
  expect(runs).toEqual(['08:00 08:00'])
})

const nine = '2026-05-04T09:00:00.000Z'
const tomorrow = '2026-05-05T09:00:00.000Z'
// The columns are the title, when the edit happens, the edit itself and the times of all runs
// until 11:00 on 5 May. A new date enables a completed automation even if the edit says `enabled:
// false`; sending the old date again with `enabled: true` doesn't.
test.each([
  ['a new date, chosen during the run', 'during', { oneTimeAt: tomorrow }, ['09:00', '09:00']],
  ['a new date, chosen after the run', 'after', { oneTimeAt: tomorrow, enabled: false }, ['09:00', '09:00']],
  [
    'an earlier date, which means right away',
    'after',
    { oneTimeAt: '2026-05-04T08:00:00Z' },
    ['09:00', '09:01'],
  ],
  [
    'a daily time',
    'after',
    { runType: 'recurring', cronExpression: '0 10 * * *' },
    ['09:00', '10:00', '10:00'],
  ],
  ['a pause during the run', 'during', { enabled: false }, ['09:00']],
  [
    'a new name, from a form that was opened before the run',
    'after',
    { enabled: true, oneTimeAt: nine },
    ['09:00'],
  ],
] as [string, string, Partial<Automation>, string[]][])(
  'A one-time automation runs once for each date, also after %s',
  async (_, moment, changes, times) => {
    const { scheduler, clock, runs, execute } = await start()
    const { id } = await scheduler.createWithoutTellingAccount(once(nine))
    if (moment === 'during') {
      // The replacement makes the edit inside the run, and adds the entry that `execute` would
      // otherwise have added.
      execute.mockImplementationOnce(async () => {
        runs.push('once 09:00')
        await scheduler.updateWithoutTellingAccount(id, changes)
      })
    }
    await clock.advanceTo('2026-05-04T09:01:00Z')
    if (moment === 'after') await scheduler.updateWithoutTellingAccount(id, changes)
    // Makes the scheduler go through its automations once more, which must not cause another run.
    await scheduler.setSessionUser(null)
    await clock.advanceTo('2026-05-05T11:00:00Z')
    expect(runs).toEqual(times.map((time) => `once ${time}`))
  },
)

test('A planned run follows at once if "Run Now" is still running at its time', async () => {
  const { scheduler, clock, runs, execute } = await start()
  const { id } = await scheduler.createWithoutTellingAccount(once(nine))
  let end!: (result: unknown) => void
  execute.mockImplementationOnce(() => new Promise((resolve) => (end = resolve)))
  // This run starts at 07:00 and isn't noted, since its `execute` is replaced. The single entry
  // expected below is the planned run, which had to wait from 09:00 to 09:05.
  const byHand = scheduler.runNow(id)
  await clock.advanceTo('2026-05-04T09:05:00Z')
  end(null)
  await byHand
  await settled()
  await clock.advanceTo('2026-05-04T20:00:00Z')
  expect(runs).toEqual(['once 09:05'])
})

test.each([
  ['deleted', []],
  ['paused', []],
  ['moved to another time', []],
  ['changed', ['changed 08:10']],
] as const)(
  'An automation that was %s while it waited for its TV runs with these changes, or not at all',
  async (what, expected) => {
    // The first four letters of the name serve as the TV's key: both "hall" automations share a
    // queue, and "bedroom" has its own. Renaming to "changed" also gives the key "chan", so that
    // automation moves to a free queue before it runs.
    const { scheduler, clock, runs, execute } = await start({
      queues: new TvQueues(({ name }) => [name.slice(0, 4)]),
    })
    let end!: (result: unknown) => void
    execute.mockImplementationOnce(() => new Promise((resolve) => (end = resolve)))
    await scheduler.createWithoutTellingAccount({ ...daily('08:00'), name: 'hall, first' })
    const { id } = await scheduler.createWithoutTellingAccount({ ...daily('08:01'), name: 'hall, second' })
    await scheduler.createWithoutTellingAccount({ ...daily('08:02'), name: 'bedroom' })
    await clock.advanceTo('2026-05-04T08:10:00Z')
    // The first "hall" run still holds its TV and isn't noted, the second one waits behind it, and
    // "bedroom" isn't held up by either.
    expect(runs).toEqual(['bedroom 08:02'])
    if (what === 'deleted') await scheduler.deleteWithoutTellingAccount(id)
    else if (what === 'paused') await scheduler.updateWithoutTellingAccount(id, { enabled: false })
    else if (what === 'changed') await scheduler.updateWithoutTellingAccount(id, { name: 'changed' })
    else await scheduler.updateWithoutTellingAccount(id, { cronExpression: '0 20 * * *' })
    end(null)
    await settled()
    // Leaves out the entry of "bedroom", which is the same in all cases.
    expect(runs.slice(1)).toEqual(expected)
  },
)

test('A run whose user signs out meanwhile is stored, so that it isn’t repeated after the next sign-in', async () => {
  const { scheduler, clock, execute, stored } = await start({ user: anna })
  const { id } = await scheduler.createWithoutTellingAccount({ ...once(nine), storageScope: 'account' })
  // The user signs out inside the run, so its result has to be stored when the account's
  // automations are no longer visible.
  execute.mockImplementationOnce(() => scheduler.setSessionUser(null))
  await clock.advanceTo('2026-05-04T09:01:00Z')
  await scheduler.setSessionUser(anna)
  await clock.advanceTo('2026-05-04T09:02:00Z')
  expect(execute).toHaveBeenCalledOnce()
  expect(await stored(id)).toMatchObject({ enabled: false, lastRunStatus: 'success' })
})

test.each(['quits', 'crashes'])(
  'A run that is under way when Orvella %s has failed, and isn’t repeated at the next start',
  async (how) => {
    const { scheduler, storage, clock, execute } = await start({ user: anna })
    const { id } = await scheduler.createWithoutTellingAccount({ ...once(nine), storageScope: 'account' })
    // This promise is never settled, so the run is still open when the next scheduler starts.
    execute.mockImplementationOnce(() => new Promise(() => {}))
    await clock.advanceTo('2026-05-04T09:01:00Z')
    // After a crash there is no `shutdown`, so the next start has to recognise the unfinished run
    // from the storage alone.
    if (how === 'quits') await scheduler.shutdown()
    const next = await start({ storage, clock, user: anna })
    expect(await next.stored(id)).toMatchObject({
      enabled: false,
      lastRunStatus: 'failed',
      lastError: 'Orvella was closed during this run.',
    })
    await clock.advanceTo('2026-05-04T10:00:00Z')
    expect(next.runs).toEqual([])
  },
)

test.each(['slept', 'was off'])(
  'One-time automations that were missed while the computer %s run in the order of their times',
  async (what) => {
    const before = await start()
    // The later automation is created first, so the order of creation can't produce the expected
    // result by chance.
    await before.scheduler.createWithoutTellingAccount({ ...once('2026-05-04T20:00:00Z'), name: 'evening' })
    await before.scheduler.createWithoutTellingAccount({ ...once('2026-05-04T08:00:00Z'), name: 'morning' })
    const clock = what === 'slept' ? before.clock : new TestClock('2026-05-04T21:00:00Z')
    // In the "was off" case the clock already shows 21:00, and this changes nothing.
    clock.simulateSleepUntil('2026-05-04T21:00:00Z')
    const { scheduler, runs } = what === 'slept' ? before : await start({ storage: before.storage, clock })
    scheduler.resumeAfterSleep()
    await clock.advanceTo('2026-05-04T21:01:00Z')
    expect(runs).toEqual(['morning 21:00', 'evening 21:00'])
  },
)

// Each row has the user's change while the TV is gone, and the state expected once the TV is back.
// A changed name is enough to keep the automation off, while choosing a TV that is still there
// switches it on.
test.each([
  ['nothing', {}, { enabled: true, lastError: null }],
  ['a pause', { enabled: false }, { enabled: false, lastError: null }],
  ['an edit', { name: 'Evening' }, { enabled: false, lastError: null }],
  ['the choice of another TV', { targetDeviceKey: 'other' }, { enabled: true, lastError: null }],
] as [string, Partial<Automation>, Partial<Automation>][])(
  'An automation is switched on again when its TV is added again, unless the user has changed it in between: %s',
  async (_what, change, expected) => {
    const { scheduler, stored, clock, runs } = await start()
    const onTv = { targetType: 'specific-tv', targetDeviceKey: 'tv' } as const
    const { id } = await scheduler.createWithoutTellingAccount({ ...daily('08:00'), ...onTv })
    // The list names all saved TVs. As "tv" isn't among them, its automation is switched off.
    await scheduler.switchAutomationsOfRemovedAndAddedTvs(['other'])
    expect(await stored(id)).toMatchObject({ enabled: false })
    if (Object.keys(change).length > 0) await scheduler.updateWithoutTellingAccount(id, change)
    await scheduler.switchAutomationsOfRemovedAndAddedTvs(['other', 'tv'])
    expect(await stored(id)).toMatchObject(expected)
    await clock.advanceTo('2026-05-04T08:00:00Z')
    expect(runs).toHaveLength(expected.enabled ? 1 : 0)
  },
)

test('An automation is switched on again with its TV, also if the TV was removed during a run or “Run Now” has failed without it', async () => {
  const { scheduler, stored, execute } = await start()
  const onTv = { targetType: 'specific-tv', targetDeviceKey: 'tv' } as const
  const { id } = await scheduler.createWithoutTellingAccount({ ...daily('08:00'), ...onTv })
  // The TV disappears while the run is under way, so storing the result afterwards must not undo
  // the switching off or lose its cause.
  execute.mockImplementationOnce(() => scheduler.switchAutomationsOfRemovedAndAddedTvs([]))
  await scheduler.runNow(id)
  // The second run fails with an error of its own. This must not hide that the automation is off
  // because of its TV.
  execute.mockRejectedValueOnce(new Error('The TV assigned to this automation is no longer available'))
  await expect(scheduler.runNow(id)).rejects.toThrow()
  await scheduler.switchAutomationsOfRemovedAndAddedTvs(['tv'])
  expect(await stored(id)).toMatchObject({ enabled: true, lastError: null })
})

test('An automation that an earlier version has switched off stays off after the update', async () => {
  const { scheduler, stored } = await start()
  const onTv = { targetType: 'specific-tv', targetDeviceKey: 'tv' } as const
  const { id } = await scheduler.createWithoutTellingAccount({ ...daily('08:00'), ...onTv })
  // Here an edit leaves the automation off with this message, not the removal of its TV. The
  // message alone must not be enough to switch it on when the TV returns.
  await scheduler.updateWithoutTellingAccount(id, {
    enabled: false,
    lastError: 'Target TV is no longer available',
  })
  // The TV is there, is removed and comes back. The automation stays off each time, and the old
  // message is cleared.
  for (const savedTvKeys of [['tv'], [], ['tv']]) {
    await scheduler.switchAutomationsOfRemovedAndAddedTvs(savedTvKeys)
    expect(await stored(id)).toMatchObject({ enabled: false, lastError: null })
  }
})

test('A one-time automation doesn’t run late because its TV is added again', async () => {
  const { scheduler, clock, runs, stored } = await start()
  const onTv = { targetType: 'specific-tv', targetDeviceKey: 'tv' } as const
  const { id } = await scheduler.createWithoutTellingAccount({ ...once('2026-05-04T08:00:00Z'), ...onTv })
  await scheduler.switchAutomationsOfRemovedAndAddedTvs([])
  // The date passes while the automation is off, so when the TV returns two days later there is no
  // run left to wait for.
  await clock.advanceTo('2026-05-06T08:00:00Z')
  await scheduler.switchAutomationsOfRemovedAndAddedTvs(['tv'])
  await clock.advanceTo('2026-05-06T09:00:00Z')
  expect(runs).toEqual([])
  expect(await stored(id)).toMatchObject({
    enabled: false,
    lastError: expect.stringContaining('time passed'),
  })
})

test('The error of a full TV is no longer shown once the automation runs on another TV or does something else', async () => {
  const { scheduler, execute, stored } = await start()
  const full = 'Delete some of its art.'
  const failed = { lastRunStatus: 'failed', lastError: full }
  const hall = { targetType: 'specific-tv', targetDeviceKey: 'hall' } as const
  const { id } = await scheduler.createWithoutTellingAccount({ ...dim, ...hall, name: 'Art' })
  // Applies to all calls, since each round of the loop needs a failed run to begin with.
  execute.mockRejectedValue(new Error(full))
  const changes: Partial<Automation>[] = [
    { targetDeviceKey: 'den' },
    { action: { type: 'set-brightness', params: { value: 9 } } },
  ]
  for (const change of changes) {
    await expect(scheduler.runNow(id)).rejects.toThrow(full)
    // This edit names the same TV again. Only a different value counts as a change, so the error
    // stays.
    await scheduler.updateWithoutTellingAccount(id, { ...hall, name: 'Evening art' })
    expect(await stored(id)).toMatchObject(failed)
    await scheduler.updateWithoutTellingAccount(id, change)
    // Only the message goes; the last run still counts as failed.
    expect(await stored(id)).toMatchObject({ ...failed, lastError: null })
    // Goes back to the first TV, so that the next round changes nothing but the action.
    await scheduler.updateWithoutTellingAccount(id, hall)
  }
})
