/*
 * Opens one or two simulated computers of the same user against a test account server and checks
 * which of them does a planned run, and with which data. A test stores an automation on the
 * account and gives each computer's scheduler a callback that records the run, together with a
 * real `RunCoordinator`. It then moves the clock to the planned time, waits until the schedulers
 * have no open runs and compares the records. The planned times follow a `TestClock`, but the
 * coordinator's waits are real milliseconds. So `report` has to come before the clock moves, and
 * the waits of two computers must differ enough to decide who is first.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Automation } from '../../../shared/bridge/automations'
import { LIBRARY_AWAY_MESSAGE } from '../../../shared/bridge/library'
import type { AutomationField } from '../account/owedAutomations'
import { startTestAccountServer, type Computer } from '../../testAccounts'
import { eventually } from '../../../script/eventually'
import { RunCoordinator } from './runCoordinator'
import { nextCronTime } from './cronTimes'
import { TestClock } from './testClock'
import { TvQueues } from './tvQueues'

/**
 * Real milliseconds, because the coordinator pauses with Node's timers and not with the
 * `TestClock`. What matters is the distance between them: the best computer waits at most 20 ms,
 * and one that isn't the best waits at least 200 ms. By then, the first one has told the account
 * about its run and has passed the check after 40 ms. If `randomWait` came near `notBestWait`, the
 * order would be left to chance.
 */
const times = {
  randomWait: 20,
  outOfReachWait: 200,
  notBestWait: 200,
  accountTimeout: 2000,
  tokenTimeout: 4000,
  checkDelay: 40,
  firstResultWait: 30,
}
const MINUTE_MS = 60_000

/** How the user wants an automation to be. `value` is the brightness that the automation sets. */
interface Wish {
  value: number
  /**
   * For a one-time automation, the simulation sets this to false itself as soon as the planned
   * time has come.
   */
  enabled: boolean
  /**
   * A daily automation has its cron expression in `daily`. A one-time automation has its time in `once`, in
   * milliseconds.
   */
  daily?: string
  /**
   * Exactly one of `daily` and `once` is set. The code tells the two kinds apart by whether `once`
   * is truthy.
   */
  once?: number
  /**
   * Set when a one-time automation has come due. If it gets a new time afterwards, it's expected
   * to be switched on again.
   */
  hasRun?: boolean
}

/** Returns a random number generator that gives the same numbers for the same seed. */
function randomFrom(seed: number) {
  // The seed must not be 0, because each product would then stay 0. The products stay far below
  // 2^53, so the arithmetic is exact. With seed 7, the first state is 7 × 48,271 = 337,897, and
  // `any(3)` returns 1. Results go from 0 to `count - 1`, and a `count` of 0 gives NaN.
  let state = seed
  return (count: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % count
  }
}

/**
 * Two computers of one user, who edits, pauses, renames and deletes automations on both at random. Returns what each
 * run has done, and what it should have done.
 */
async function simulateRunsAndEdits(seed: number, days: number, isLaptopAway: boolean) {
  // The edits and the lengths of the runs draw from the same sequence. The edits of a seed can
  // still be repeated, because each recorded run draws one number and the next edits wait until
  // the runs have ended, whichever computer did them.
  const any = randomFrom(seed)
  const clock = new TestClock('2026-05-04T00:00:30Z')
  const { anna, computer, report } = await startTestAccountServer()
  anna.tvList.tvs = [0, 1, 2].map((number) => ({ deviceKey: `tv ${number}`, ip: `192.168.77.2${number}` }))
  const runs: string[] = []
  // `aheadMs` puts this computer's clock ahead of the shared one. The coordinator recognises its
  // own run by the time that the account has stored. If both computers began a run with exactly
  // the same time, both would take it for their own.
  const open = async (aheadMs: number, isAway = false) => {
    const here = computer({ clock: { now: () => clock.now() + aheadMs, wait: clock.wait.bind(clock) } })
    // Has to be taken before the method is replaced below. The replacement calls it, and would
    // otherwise call itself without end.
    const getAutomations = here.account.getAutomations.bind(here.account)
    // The account server may return a time in another format than it received.
    here.account.getAutomations = async (...options) =>
      JSON.parse(
        JSON.stringify(await getAutomations(...options)).replaceAll(/(\d)Z"/g, '$1+00:00"'),
      ) as Automation[]
    // Each computer has its own queues, one for each target TV. They can't keep the two computers
    // from doing the same run, so that is left to the coordinator.
    const queues = new TvQueues(({ targetDeviceKey }) => [targetDeviceKey ?? ''])
    await here.scheduler.initialize(
      async ({ id, action }) => {
        // Throws before anything is recorded. An away laptop's attempt therefore fails without an
        // entry in `runs`, and as a failed run doesn't count as done, the computer at home still
        // has to do it.
        reach(isAway)
        // Cuts "2026-05-04T08:15:00.000Z" down to "04T08:15". The expected entries are cut in the
        // same way from the planned time, so a run in a later minute doesn't match.
        const moment = new Date(clock.now()).toISOString().slice(8, 16)
        runs.push(`${moment} ${id} ${JSON.stringify((action.params as { value: number }).value)}`)
        await pause(any(30))
      },
      null,
      {
        runWhenTvsAreFree: (read, run) => queues.runWhenTvsAreFree(read, run),
        runCoordinator: coordinatorOf(here, isAway),
        // Sends just the fields that the end of the run has changed, so that the other computer
        // can learn the result from the account. The run doesn't wait for this.
        onAccountRunEnded: (automation, patch) =>
          void here.automations.sendNowOrLater(automation, Object.keys(patch) as AutomationField[]),
      },
    )
    await report(here)
    return here
  }
  // The order matters: the loop below takes the first computer as the one at home. The second
  // one's clock is 7 ms ahead.
  const computers = [await open(0), await open(7, isLaptopAway)]
  // What the user wants now, by the automation's id. Each edit changes this map and the automation
  // alike, and the expected runs are derived from the map alone.
  const wishes = new Map<string, Wish>()
  const expected: string[] = []
  // Waits until neither scheduler has an open run. The clock must not move on before that, or
  // later edits could affect a run that is still under way.
  const settled = () =>
    eventually(() => expect(computers.map(({ scheduler }) => scheduler['runs'].size)).toEqual([0, 0]))

  const read = (here: Computer) => here.automations.syncWithAccount(here.scheduler.getSessionUser()!.id)
  // When an automation changes its kind, this doesn't clear the other kind's time.
  // `scheduleIncludes` goes by `runType` and reads only the time that belongs to it.
  const timingOf = ({ daily, once }: Partial<Wish>): Partial<Automation> =>
    once
      ? { scheduled: true, runType: 'one-time', oneTimeAt: new Date(once).toISOString() }
      : { scheduled: true, runType: 'recurring', cronExpression: daily, timezone: 'UTC' }
  // Picks a new time within the five minutes that belong to `place`, from 0 to 11. Place 3 gives
  // minutes 15 to 18, so automations with different places never share a minute. About two of
  // three are daily. The kind that wasn't chosen is returned as undefined on purpose, because
  // `Object.assign` then overwrites the old time in the wish.
  const newTiming = (place: number): Partial<Wish> => {
    const minute = place * 5 + any(4)
    if (any(3) > 0) return { daily: `${minute} ${any(24)} * * *`, once: undefined }
    // One to twelve hours ahead. Rounding down to the full hour below can't give a past time: at
    // 10:20, the earliest result is 11:00 plus the minute.
    const once = clock.now() + any(12) * 60 * MINUTE_MS + 60 * MINUTE_MS
    return {
      once: Math.floor(once / (60 * MINUTE_MS)) * 60 * MINUTE_MS + minute * MINUTE_MS,
      daily: undefined,
    }
  }
  // Hands out the twelve places in turn. After twelve automations they repeat, so two automations
  // can then be due in the same minute.
  let made = 0
  const create = async (here: Computer) => {
    const wish = { value: any(11), enabled: true, ...newTiming(made++ % 12) }
    const { id } = await here.automations.createAndTellAccount({
      ...{ name: 'New', targetType: 'specific-tv', targetDeviceKey: `tv ${any(3)}` },
      ...{ action: { type: 'set-brightness', params: { value: wish.value } }, ...timingOf(wish) },
    } as Partial<Automation>)
    wishes.set(id, wish)
  }
  // Makes one random edit on one of the computers. The clock stands still meanwhile, so nothing
  // comes due between the change of the wish and the change of the automation.
  const change = async () => {
    const here = computers[any(2)]!
    // Sometimes, the user opens the window before the change. The window then reads the automations from the account.
    if (any(2)) await read(here)
    // A computer that hasn't read the account lately may still list an automation that was deleted
    // on the other one, or may not know a new one yet. Only automations that it knows and that
    // still exist can be edited.
    const known = (await here.scheduler.getAutomationsNewestFirst()).filter(({ id }) => wishes.has(id))
    // `any(0)` would be NaN, so an empty list draws from one number. The result is then undefined,
    // and a new automation is created instead.
    const chosen = known[any(known.length || 1)]
    if (!chosen || wishes.size < 10) return create(here)
    const { id } = chosen
    const wish = wishes.get(id)!
    // The minute of the current time, from the start of the cron expression or from the one-time
    // date. "17 8 * * *" gives 17, and dividing by 5 below gives place 3 again, so a new time
    // stays within minutes 15 to 18.
    const place = Number((wish.daily ?? String(new Date(wish.once!).getUTCMinutes())).split(' ')[0])
    const kind = any(6)
    if (kind === 0) {
      await here.automations.deleteAndTellAccount(id)
      wishes.delete(id)
    } else if (kind === 1) {
      // One-time automations aren't paused here. Their `enabled` only says whether their time is
      // still to come.
      if (wish.once) return
      wish.enabled = !wish.enabled
      await here.automations.updateAndTellAccount(id, { enabled: wish.enabled })
    } else if (kind === 2) await here.automations.updateAndTellAccount(id, { name: `Name ${any(99)}` })
    else if (kind === 3) {
      wish.value = any(11)
      const action = { type: 'set-brightness', params: { value: wish.value } } as const
      await here.automations.updateAndTellAccount(id, { action })
    } else {
      // The update below sends only the new time, without `enabled`. So the test expects that a
      // new time alone switches a finished one-time automation on again. A paused daily automation
      // stays paused, because `Object.assign` ignores the undefined value.
      const wasRun = wish.hasRun && { enabled: true, hasRun: false }
      Object.assign(wish, newTiming(Math.floor(place / 5)), wasRun)
      await here.automations.updateAndTellAccount(id, timingOf(wish))
    }
  }

  for (let i = 0; i < 10; i++) await create(computers[i % 2]!)
  const end = clock.now() + days * 24 * 60 * MINUTE_MS
  while (clock.now() < end) {
    // Makes no edit, one or two before each planned time.
    for (let i = any(3); i > 0; i--) await change()
    // While the laptop is away, only the computer at home can run automations. It reads the account here, to get the
    // changes that were made on the laptop. Outside this test, it does so whenever it renews the user's access token.
    if (isLaptopAway) await read(computers[0]!)
    // The next time of each automation that is switched on. A one-time automation whose time has
    // passed is left out, and a daily one that has just run comes back with its time on the next
    // day.
    const dues = [...wishes].flatMap(([id, { daily, once, enabled }]) => {
      const due = once ?? nextCronTime(daily!, 'UTC', clock.now())!
      return enabled && due > clock.now() ? [{ id, due }] : []
    })
    // The clock stays where it is, and further rounds of edits follow until something is due.
    if (dues.length === 0) continue
    const next = Math.min(...dues.map(({ due }) => due))
    // All automations with the same earliest time are expected, because the clock reaches them in
    // one step.
    for (const { id } of dues.filter(({ due }) => due === next)) {
      const wish = wishes.get(id)!
      expected.push(`${new Date(next).toISOString().slice(8, 16)} ${id} ${wish.value}`)
      if (wish.once) Object.assign(wish, { enabled: false, hasRun: true })
    }
    await clock.advanceTo(new Date(next).toISOString())
    await settled()
    await clock.advanceTo(new Date(next + 1000).toISOString())
  }
  await Promise.all(computers.map(({ scheduler }) => scheduler.shutdown()))
  // Sorted, because runs of the same minute may end in any order. A run that both computers did is
  // still found, as it leaves two entries.
  return { runs: runs.sort(), expected: expected.sort() }
}

/**
 * Builds a coordinator from the computer's own parts, but with a simulated pool and fixed
 * settings. `changed` and `pool` replace single values and keep the others. With `isAway` and no
 * other pool, the TV can't be reached and wasn't on before, so the computer waits for
 * `outOfReachWait`.
 */
function coordinatorOf(
  here: Computer,
  isAway = false,
  changed: Partial<typeof times> = {},
  pool = {},
): RunCoordinator {
  // `pool` and `settings` come after `here`, so they win over the computer's own. Only the
  // coordinator sees them: a test that reads `here.settings` still gets the real settings.
  const host = {
    ...here,
    pool: { reach: async () => reach(isAway), wasOnSinceStartOrComputerSleep: () => false, ...pool },
    settings: { current: () => ({ tv: { selectedTVs: [], primaryTvKey: 'tv' }, walls: [] }) },
  }
  return new RunCoordinator(host as never, { ...times, ...changed })
}

/**
 * Plays the connection to a TV. Within the async `pool.reach`, the error becomes a rejected
 * promise. In a run's callback, it makes the run fail.
 */
function reach(isAway: boolean): void {
  if (isAway) throw new Error('TV is not reachable')
}

/** To search for rare faults, set the environment variables SEEDS (such as "7,8,9") and DAYS. */
const seeds = (process.env.SEEDS ?? '7').split(',').map(Number)

test.each(seeds.flatMap((seed) => [false, true].map((isLaptopAway) => ({ seed, isLaptopAway }))))(
  'two computers do each planned run once, with the latest changes to the automation (%j)',
  async ({ seed, isLaptopAway }) => {
    const { runs, expected } = await simulateRunsAndEdits(seed, Number(process.env.DAYS ?? 1), isLaptopAway)
    // Two empty lists would also be equal, so this makes sure that at least six runs were planned.
    expect(expected.length).toBeGreaterThan(5)
    expect(runs).toEqual(expected)
  },
)

// In the first case, the laptop lacks the source of a piece and waits once for `notBestWait`,
// while the desktop doesn't wait. In the second, the laptop has one own photo against the
// desktop's two and waits twice, 400 ms. The desktop waits at most once, 200 ms, for not having
// done the last sync.
test.each<[string, object, string?]>([
  [
    'a scene is shown by the computer that could also send its pieces again',
    { type: 'show-scene', params: { sceneId: 'evening', sceneName: null } },
  ],
  [
    'a collection is synced by the computer that has most of the user’s own photos, even if it didn’t do the last sync',
    {
      type: 'sync-collection',
      params: { collectionId: 'family', ownPhotos: { desktop: ['photo1', 'photo2'], laptop: ['photo3'] } },
    },
    '2026-05-03T08:00:00Z',
  ],
])('%s', async (_, action, lastRunAt) => {
  const clock = new TestClock('2026-05-04T07:00:00Z')
  const { anna, computer, report } = await startTestAccountServer()
  const daily = { runType: 'recurring', cronExpression: '0 8 * * *', timezone: 'UTC' }
  // Without a `lastRunAt`, as in the first case, both computers count as the one that did the last
  // run. Only the scene's source then makes a difference.
  anna.automations = [{ id: '1', name: 'Morning', action, lastRunAt, ...daily }]
  const runs: string[] = []
  const open = async (name: string, source: object | null, photos: string[]) => {
    const localArtifacts = photos.map((assetId) => ({ assetId, localPath: `/${assetId}.jpg` }))
    const library = { requireLibrary: async () => {}, getLocalArtifacts: async () => localArtifacts }
    const here = { ...computer({ clock }), library }
    vi.spyOn(here.scenes, 'get').mockReturnValue({ items: [{ tvKey: 'tv', source }] } as never)
    // Without a random wait, only the waits for a better computer decide the order.
    const runCoordinator = coordinatorOf(here as never, false, { randomWait: 0 })
    await here.scheduler.initialize(async () => void runs.push(name), null, { runCoordinator })
    await report(here)
    return here
  }
  const computers = [
    await open('laptop', null, ['photo3']),
    await open('desktop', { kind: 'local', localPath: '/photo' }, ['photo1', 'photo2']),
  ]
  await clock.advanceTo('2026-05-04T08:00:00Z')
  await eventually(() => expect(computers.map(({ scheduler }) => scheduler['runs'].size)).toEqual([0, 0]))
  expect(runs).toEqual(['desktop'])
})

test('a step that only newer versions know is run by the computer that has one', async () => {
  const clock = new TestClock('2026-05-04T07:00:00Z')
  const { anna, computer, report } = await startTestAccountServer()
  const daily = { runType: 'recurring', cronExpression: '0 8 * * *', timezone: 'UTC' }
  anna.automations = [{ id: '1', name: 'Morning', action: { type: 'new', params: {} }, ...daily }]
  const runs: string[] = []
  const open = async (name: string, waits: Partial<typeof times>) => {
    const here = computer({ clock })
    const runCoordinator = coordinatorOf(here, false, waits)
    await here.scheduler.initialize(async () => void runs.push(name), null, { runCoordinator })
    await report(here)
    return here
  }
  // `notBestWait: 0` simulates the newer version: it knows the step, so it doesn't wait for a better computer.
  const newer = await open('newer', { randomWait: 100, notBestWait: 0 })
  // Both computers count one wait, because neither knows the step. This one waits for 1,000 ms and
  // the other for at most 100 ms, which leaves about 900 ms for the newer one's run to reach the
  // account.
  const older = await open('older', { randomWait: 0, notBestWait: 1000 })
  await clock.advanceTo('2026-05-04T08:00:00Z')
  await eventually(() =>
    expect([newer, older].map(({ scheduler }) => scheduler['runs'].size)).toEqual([0, 0]),
  )
  expect(runs).toEqual(['newer'])
})

test('while the TV is off, the computer at home does the run, because only it can change the missed setting later', async () => {
  const clock = new TestClock('2026-05-04T06:00:00Z')
  const { anna, computer, report } = await startTestAccountServer()
  const action = { type: 'set-brightness', params: { value: 9 } }
  const daily = { runType: 'recurring', cronExpression: '0 7 * * *', timezone: 'UTC' }
  anna.automations = [{ id: '1', name: 'Bright in the morning', action, ...daily }]
  const runs: string[] = []
  const open = async (name: string, randomWait: number, wasOnSinceStartOrComputerSleep: boolean) => {
    const here = computer({ clock })
    const pool = { wasOnSinceStartOrComputerSleep: () => wasOnSinceStartOrComputerSleep }
    // The pool passed here leaves out `reach`, so the TV stays out of reach for both. The office
    // then waits 200 ms, the usual `outOfReachWait`. The computer at home waits 0 ms plus a random
    // time of up to 100 ms. The callback doesn't use the TV, so the run itself succeeds.
    const runCoordinator = coordinatorOf(here, true, { randomWait, notBestWait: 0 }, pool)
    await here.scheduler.initialize(async () => void runs.push(name), null, { runCoordinator })
    await report(here)
    return here
  }
  const computers = [await open('office', 0, false), await open('home', 100, true)]
  await clock.advanceTo('2026-05-04T07:00:00Z')
  await eventually(() => expect(computers.map(({ scheduler }) => scheduler['runs'].size)).toEqual([0, 0]))
  expect(runs).toEqual(['home'])
})

/**
 * The test below compares with this very object to know when to pick a picture, so the table has
 * to use it and not a copy.
 */
const fairRotation = {
  type: 'display-random-artwork',
  params: { repeatBehavior: 'fair-rotation', collectionIds: ['family'] },
}
const sync = { type: 'sync-collection', params: { collectionId: 'family' } }

interface LaterRuns {
  action: object
  isTvOffAt9?: boolean
  hasDesktopPhotos?: boolean
  hasLaptopPhotos?: boolean
  isLaptopsDriveAway?: boolean
}

// The last column names the computer that does the runs at 9 and 10 o'clock. The first run is
// always the desktop's, because the laptop is opened after it.
test.each<[string, LaterRuns, string]>([
  [
    'the computer that did the last run goes on with a fair rotation, so no picture is repeated early',
    { action: fairRotation },
    'desktop',
  ],
  ['the same computer goes on after the TV was off', { action: fairRotation, isTvOffAt9: true }, 'desktop'],
  [
    'a computer with own photos of the collection can take over, so they are shown, too',
    { action: fairRotation, hasLaptopPhotos: true },
    'laptop',
  ],
  [
    'a computer doesn’t take over while its library’s drive is disconnected, because it can’t send its own photos',
    { action: fairRotation, hasLaptopPhotos: true, isLaptopsDriveAway: true },
    'desktop',
  ],
  [
    'the computer that did the last sync also does the next one, so no picture in a mat is on the TV twice',
    { action: sync },
    'desktop',
  ],
  [
    'the same computer also goes on with a sync if both share their own photos on a drive',
    { action: sync, hasDesktopPhotos: true, hasLaptopPhotos: true },
    'desktop',
  ],
])('%s', async (_, given, expected) => {
  const { action, isTvOffAt9, hasDesktopPhotos, hasLaptopPhotos, isLaptopsDriveAway } = given
  // Gives the desktop a longer random wait than the laptop. Without the rules that this test checks, the laptop would
  // run the automation first.
  const random = vi.spyOn(Math, 'random').mockReturnValue(0.9)
  // Also restores the real function if an expectation fails, so that later tests get random waits
  // again.
  onTestFinished(() => random.mockRestore())
  const clock = new TestClock('2026-05-04T07:00:00Z')
  const { anna, computer, report } = await startTestAccountServer()
  const hourly = { runType: 'recurring', cronExpression: '0 * * * *', timezone: 'UTC' }
  anna.automations = [{ id: '1', name: 'Hourly', action, ...hourly }]
  const runs: string[] = []
  let isTvOff = false
  // `reach` looks at `isTvOff` when it's called, so the TV can change between the hours. Both
  // computers count as being at home. While the TV is off, the desktop waits 2,500 + 900 = 3,400
  // ms and the laptop 2,500 + 2,500 = 5,000 ms, so the desktop still goes first.
  const pool = { reach: async () => reach(isTvOff), wasOnSinceStartOrComputerSleep: () => true }
  const open = async (name: string, randomWait: number, photos: object[]) => {
    // `findOwnPhotos` turns this error into an empty list. The laptop then counts as having no
    // photos of its own and waits 2,500 ms, while the desktop waits 900 ms.
    const requireLibrary = async () => {
      if (name === 'laptop' && isLaptopsDriveAway) throw new Error(LIBRARY_AWAY_MESSAGE)
    }
    const here = {
      ...computer({ clock }),
      library: { requireLibrary, getLocalArtifacts: async () => photos },
    }
    const show = async ({ id }: Automation) => {
      // While the TV is off, no picture is picked, but the run is still recorded. That this
      // computer did the last run is noted when it claims the run, so it doesn't depend on a
      // picture.
      if (!isTvOff && action === fairRotation)
        await here.pictureCycles.pickNext(id, ['boats', 'sea'], (picture) => picture)
      runs.push(name)
    }
    // `notBestWait` must be longer than a busy machine needs for a run.
    const runCoordinator = coordinatorOf(here, false, { randomWait, notBestWait: 2500 }, pool)
    await here.scheduler.initialize(show, null, { runCoordinator })
    await report(here)
    return here
  }
  const photos = [{ localPath: '/photo.jpg' }]
  const computers = [await open('desktop', 1000, hasDesktopPhotos ? photos : [])]
  for (const hour of ['08', '09', '10']) {
    // Must be set before the clock moves, because the coordinator tries to reach the TV as soon as
    // the run is due.
    isTvOff = isTvOffAt9 === true && hour === '09'
    await clock.advanceTo(`2026-05-04T${hour}:00:00Z`)
    // The list has one or two entries, depending on the hour, so this checks that none of them
    // still has its one run open.
    await eventually(() => expect(computers.map(({ scheduler }) => scheduler['runs'].size)).not.toContain(1))
    if (hour === '08') {
      computers.push(await open('laptop', 0, hasLaptopPhotos ? photos : []))
    }
  }
  expect(runs).toEqual(['desktop', expected, expected])
})

test('a laptop that slept doesn’t take over a fair rotation that another computer has continued', async () => {
  const { anna, computer, report } = await startTestAccountServer()
  const action = { type: 'display-random-artwork', params: { repeatBehavior: 'fair-rotation' } }
  const hourly = { runType: 'recurring', cronExpression: '0 * * * *', timezone: 'UTC' }
  anna.automations = [{ id: '1', name: 'Hourly', action, ...hourly }]
  const runs: string[] = []
  const open = async (name: string, randomWait: number) => {
    // Each computer has its own clock here, so that one can sleep while the other goes on.
    const clock = new TestClock('2026-05-04T07:30:00Z')
    // This automation names no collections, so the library is only asked whether it's there.
    const here = { ...computer({ clock }), library: { requireLibrary: async () => {} } }
    const show = async ({ id }: Automation) => {
      await here.pictureCycles.pickNext(id, ['boats', 'sea'], (picture) => picture)
      runs.push(name)
    }
    await here.scheduler.initialize(show, null, {
      runCoordinator: coordinatorOf(here, false, { randomWait }),
    })
    await report(here)
    const settled = () => eventually(() => expect(here.scheduler['runs'].size).toBe(0))
    const advanceTo = (time: string) => clock.advanceTo(`2026-05-04T${time}:00Z`)
    return { clock, advanceTo, settled }
  }
  const [laptop, desktop] = [await open('laptop', 0), await open('desktop', 20)]
  await laptop.advanceTo('08:00')
  await laptop.settled()
  // Half an hour after the run at 8:00 is more than `LONGEST_DELAY_MS`, so the desktop has nothing
  // to catch up on. The same holds for the laptop and the run at 9:00.
  desktop.clock.simulateSleepUntil('2026-05-04T08:30:00Z')
  await desktop.advanceTo('09:00')
  await desktop.settled()
  laptop.clock.simulateSleepUntil('2026-05-04T09:30:00Z')
  // The laptop has noted only its own run at 8:00, but the account names the desktop's run at 9:00
  // as the last one. So the laptop waits 200 ms, and the desktop at most 20 ms. Without this
  // comparison, the laptop would be first, as it has no random wait.
  await Promise.all([laptop.advanceTo('10:00'), desktop.advanceTo('10:00')])
  await Promise.all([laptop.settled(), desktop.settled()])
  expect(runs).toEqual(['laptop', 'desktop', 'desktop'])
})

test('a planned run uses the scene and the primary TV as another computer has changed them', async () => {
  const clock = new TestClock('2026-05-04T07:00:00Z')
  const { anna, computer, report } = await startTestAccountServer()
  const action = { type: 'show-scene', params: { sceneId: 'evening', sceneName: null } }
  const daily = { runType: 'recurring', cronExpression: '0 8 * * *', timezone: 'UTC' }
  anna.automations = [{ id: '1', name: 'Morning', action, ...daily }]
  anna.walls = [{ id: 'hall', name: 'Hall', panels: [{ tvKey: 'tv' }] }]
  const scene = { id: 'evening', wallId: 'hall', name: 'Evening' }
  anna.setups = [{ ...scene, tvs: [{ tvKey: 'tv', contentId: 'MY_F0001' }] }]
  const tvs = ['tv', 'new'].map((deviceKey, index) => ({ deviceKey, ip: `192.168.77.2${index}` }))
  anna.tvList = { tvs, primaryDeviceKey: 'tv', autoReconnectEnabled: true }
  const here = computer({ clock })
  const shown: unknown[] = []
  // Reads the scene and the settings only when the run happens, so it shows what the computer
  // knows at that moment.
  const show = async () =>
    void shown.push(here.scenes.get('evening')?.items[0]?.contentId, here.settings.current().tv.primaryTvKey)
  await here.scheduler.initialize(show, null, { runCoordinator: coordinatorOf(here) })
  await report(here)
  // Changed on the account after `report`, so the computer still has the old scene and the old
  // primary TV. It gets the new ones from the sync in `reachTvsAndWaitForTurn`, before the run.
  anna.setups = [{ ...scene, tvs: [{ tvKey: 'tv', contentId: 'MY_F0002' }] }]
  anna.tvList.primaryDeviceKey = 'new'
  await clock.advanceTo('2026-05-04T08:00:00Z')
  await eventually(() => expect(here.scheduler['runs'].size).toBe(0))
  expect(shown).toEqual(['MY_F0002', 'new'])
})

test('a planned run also happens if the account can’t store that it has begun', async () => {
  const clock = new TestClock('2026-05-04T07:00:00Z')
  const { server, anna, computer, report } = await startTestAccountServer()
  const action = { type: 'set-brightness', params: { value: 1 } }
  const daily = { runType: 'recurring', cronExpression: '0 8 * * *', timezone: 'UTC' }
  // The account keeps this time from the day before, because it can't store the new one. It's
  // earlier than the planned time, so it can't belong to another computer's run of today, and
  // `claimRun` returns true.
  anna.automations = [{ id: '1', name: 'Morning', lastRunAt: '2026-05-03T08:00:01.000Z', action, ...daily }]
  const here = computer({ clock })
  const run = vi.fn(async () => {})
  await here.scheduler.initialize(run, null, { runCoordinator: coordinatorOf(here) })
  await report(here)
  server.fault('PATCH /api/user-automations/*', { status: 500 })
  await clock.advanceTo('2026-05-04T08:00:00Z')
  await eventually(() => expect(here.scheduler['runs'].size).toBe(0))
  expect(run).toHaveBeenCalledOnce()
})

test('a planned run also happens if the account stores only whole seconds', async () => {
  const clock = new TestClock('2026-05-04T07:00:00Z')
  const { anna, computer, report } = await startTestAccountServer()
  const action = { type: 'set-brightness', params: { value: 1 } }
  anna.automations = [{ id: '1', action, runType: 'recurring', cronExpression: '0 8 * * *', timezone: 'UTC' }]
  // The clock is 700 ms ahead, so the run begins at 08:00:00.700 by this computer's time.
  const here = computer({ clock: { now: () => clock.now() + 700, wait: clock.wait.bind(clock) } })
  const send = here.account.updateAutomationRuntime.bind(here.account)
  // The account gets 08:00:00 instead of 08:00:00.700. That isn't earlier than the planned time
  // and differs from the computer's own time, so it looks like another computer's run. Only the
  // comparison with the account's answer, which has the same whole second, shows that the run is
  // this computer's.
  here.account.updateAutomationRuntime = (id, patch) =>
    send(id, { ...patch, lastRunAt: patch.lastRunAt!.replace('.700Z', 'Z') })
  const run = vi.fn(async () => {})
  await here.scheduler.initialize(run, null, { runCoordinator: coordinatorOf(here) })
  await report(here)
  await clock.advanceTo('2026-05-04T08:00:00Z')
  await eventually(() => expect(here.scheduler['runs'].size).toBe(0))
  expect(run).toHaveBeenCalledOnce()
})

test.each(['the access token must be renewed', 'the window must send a token after a start'])(
  'an automation that was paused on another computer doesn’t run and wakes no TV, even if %s first',
  async (reason) => {
    const clock = new TestClock('2026-05-04T07:00:00Z')
    const { server, anna, computer, report } = await startTestAccountServer()
    const action = { type: 'set-brightness', params: { value: 1 } }
    const daily = { runType: 'recurring', cronExpression: '0 8 * * *', timezone: 'UTC' }
    anna.automations = [{ id: '1', name: 'Morning', action, ...daily }]
    const here = computer({ clock })
    const run = vi.fn(async () => {})
    // Shorter than the 1,000 ms that the page needs below. The first sync therefore has to go on
    // waiting within `tokenTimeout`, here 4,000 ms, to learn that the automation is paused.
    const runCoordinator = coordinatorOf(here, false, { accountTimeout: 500 })
    // The spy still calls the real method and only records the calls.
    const wakeTvs = vi.spyOn(runCoordinator, 'reachTvsAndWaitForTurn')
    await here.scheduler.initialize(run, null, { runCoordinator })
    await report(here)

    // Changed only on the account. This computer still takes the automation for enabled until its
    // next sync.
    anna.automations[0]!.enabled = false
    if (reason.includes('renewed')) server.state.secret = 'new'
    else here.account.setSession(here.account.getSessionUser())
    // The page of a closed window takes some seconds to load.
    here.account.renewToken = () => pause(1000).then(() => report(here))
    await clock.advanceTo('2026-05-04T08:00:00Z')
    await eventually(() => expect(here.scheduler['runs'].size).toBe(0))
    expect(run).not.toHaveBeenCalled()
    expect(wakeTvs).not.toHaveBeenCalled()
  },
)

test('a computer that wakes up late wakes no TV for a run that another one has done', async () => {
  const clock = new TestClock('2026-05-04T07:00:00Z')
  const { anna, computer, report } = await startTestAccountServer()
  const action = { type: 'set-brightness', params: { value: 1 } }
  const daily = { runType: 'recurring', cronExpression: '0 8 * * *', timezone: 'UTC' }
  anna.automations = [{ id: '1', name: 'Morning', action, ...daily }]
  const here = computer({ clock })
  const runCoordinator = coordinatorOf(here)
  const wakeTvs = vi.spyOn(runCoordinator, 'reachTvsAndWaitForTurn')
  const run = vi.fn(async () => {})
  await here.scheduler.initialize(run, null, { runCoordinator })
  await report(here)

  // Wakes the computer ten minutes after the planned time. That is more than a minute late, so
  // another computer may have done the run, but still within `LONGEST_DELAY_MS`, so a missed run
  // is caught up on.
  const wakeUpAt = async (time: string) => {
    clock.simulateSleepUntil(time)
    here.scheduler.resumeAfterSleep()
    await clock.advanceTo(time)
    await eventually(() => expect(here.scheduler['runs'].size).toBe(0))
  }
  // The run ended after it began and has succeeded, so it counts as done for this day. On the next
  // day, the same times are older than the planned time, and the run is due again.
  const done = { lastRunAt: '2026-05-04T08:00:02.000Z', lastRunFinishedAt: '2026-05-04T08:00:04.000Z' }
  Object.assign(anna.automations[0]!, { ...done, lastRunStatus: 'success' })
  await wakeUpAt('2026-05-04T08:10:00Z')
  expect(wakeTvs).not.toHaveBeenCalled()
  anna.automations[0]!.targetDeviceKey = 'chosen on the other computer'
  await wakeUpAt('2026-05-05T08:10:00Z')
  expect(run).toHaveBeenCalledOnce()
  // Exactly one call, from the second morning. It has the new target, so the automation was synced
  // before any TV was reached.
  expect(wakeTvs.mock.calls).toMatchObject([[{ targetDeviceKey: 'chosen on the other computer' }]])
})

test('if the account server doesn’t answer, a planned run begins soon', async () => {
  const clock = new TestClock('2026-05-04T07:00:00Z')
  const { server, anna, computer, report } = await startTestAccountServer()
  const action = { type: 'display-random-artwork', params: { repeatBehavior: 'fair-rotation' } }
  const daily = { runType: 'recurring', cronExpression: '0 8 * * *', timezone: 'UTC' }
  anna.automations = [{ id: '1', name: 'Morning', action, ...daily }]
  const here = computer({ clock })
  const run = vi.fn(async () => {})
  // The server's answers take 60 seconds, and so does `tokenTimeout`. If the run waited for either
  // of them in full, it would miss the limit of 30 seconds below. The computer has its token
  // already, so only the 20 ms of `accountTimeout` should count.
  const runCoordinator = coordinatorOf(here, false, { accountTimeout: 20, tokenTimeout: 60_000 })
  await here.scheduler.initialize(run, null, { runCoordinator })
  await report(here)
  for (const request of ['GET /api/user-automations', 'PATCH /api/user-automations/*'])
    server.fault(request, { delayMs: 60_000 })
  // Measures real time, because the test clock jumps to the planned time at once.
  const start = Date.now()
  await clock.advanceTo('2026-05-04T08:00:00Z')
  await eventually(() => expect(run).toHaveBeenCalledOnce())
  expect(Date.now() - start).toBeLessThan(30_000)
})
