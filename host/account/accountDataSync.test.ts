/*
 * Checks how the TVs and automations of a computer and of a user's account are merged when both
 * sides change, when requests fail, and when users or sessions change. A test starts its own
 * account server with `start()`, builds computers on it, changes either side and then awaits
 * `report(here)`, which reports a session and waits for the sync. Assigning to `anna.tvList` or
 * `anna.automations` changes the account directly, as another device would. Two computers with the
 * same `folder` stand for one computer before and after a restart. `server.fault` makes a route
 * fail or answer late, until its `times` are used up or the function that it returns is called.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { Automation } from '../../shared/bridge/automations'
import type { Fault } from '../../simulators/web/faults'
import { eventually } from '../../script/eventually'
import { testFolder } from '../storage/testFolder'
import { startTestAccountServer as start, type Computer } from '../testAccounts'

const [a, b, c, d] = ['a', 'b', 'c', 'd'].map((deviceKey, index) => ({
  deviceKey,
  ip: `192.168.77.${21 + index}`,
})) as [Tv, Tv, Tv, Tv]
type Tv = { deviceKey: string; ip: string }

/**
 * Without a TV, the automation targets the primary TV and its key is null. The cast is needed
 * because only the fields that these tests depend on are filled in.
 */
const automation = (id: string, tv?: Tv) =>
  ({
    id,
    name: id,
    enabled: true,
    storageScope: 'account',
    targetType: tv ? 'specific-tv' : 'primary-tv',
    targetDeviceKey: tv?.deviceKey ?? null,
  }) as Automation

// `void` matters: Vitest calls a function returned from `beforeEach` as a cleanup, and the spy
// returned by `mockImplementation` is itself a function.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(() => {
  // Checks that no test has logged an access token.
  expect(JSON.stringify(vi.mocked(console.warn).mock.calls)).not.toContain('eyJ')
  // Has to come after the check above, because restoring puts the real `console.warn` back, which
  // has no recorded calls.
  vi.restoreAllMocks()
})

describe('TVs', () => {
  // The account's entries come first and keep their keys. Its `manual:` entry has b's address, so
  // it and the local b are one TV; only a is new to the account and goes to the end. The primary
  // TV chosen here survives the merge.
  it('of this computer and of the account become one list at a fresh sign-in', async () => {
    const { anna, computer, report, accountTvs } = await start()
    const here = computer()
    await here.changeTvs([a, b], a.ip)
    anna.tvList.tvs = [{ ...b, deviceKey: `manual:${b.ip}` }, d]
    await report(here)
    expect(accountTvs()).toEqual([`manual:${b.ip}`, 'd', 'a'])
    expect(here.tvs()).toEqual(accountTvs())
    expect(here.settings.current().tv.primaryTvIp).toBe(a.ip)
  })

  it('added offline, and by another device meanwhile, are all kept, with their automations', async () => {
    const { server, anna, computer, report, accountTvs } = await start()
    const here = computer()
    await here.changeTvs([a])
    await report(here)
    await here.storeAutomations([automation('on b', b)])

    // With `carriedOut: false` the account doesn't act on the request, so b exists only here when
    // the connection works again.
    const mend = server.fault('/api/*', { breaks: true, carriedOut: false })
    await here.changeTvs([a, b])
    mend()
    anna.tvList.tvs.push(d)
    await report(here)
    // The account's order a, d comes first, and b, which only this computer had, follows.
    expect(here.tvs()).toEqual(['a', 'd', 'b'])
    expect(accountTvs()).toEqual(['a', 'd', 'b'])
    // The automation on b would have been switched off if b had been taken for a removed TV at any
    // point of the sync.
    expect((await here.scheduler.getAutomationsNewestFirst())[0]?.enabled).toBe(true)
  })

  it.each([
    ['without any field', {}],
    ['with only a name', { name: 'Salon' }],
    ['with a key that isn’t a string', { deviceKey: {} }],
  ])('stay on both sides when the account returns TVs %s', async (_, row) => {
    const { server, computer, report, accountTvs } = await start()
    const here = computer()
    await here.changeTvs([a, b])
    await report(here)
    // The faulty answer has two rows, as many as the real list, so its length gives no hint that
    // something is wrong. It is given once; the second report below reads the real list again.
    server.fault('GET /api/user-tvs', { body: { json: { tvs: [row, row] } }, times: 1 })
    await here.changeTvs([{ ...a, name: 'Studio' }, b])
    expect([here.tvs(), accountTvs()]).toEqual([
      ['a', 'b'],
      ['a', 'b'],
    ])
    await report(here)
    expect([here.tvs(), accountTvs()]).toEqual([
      ['a', 'b'],
      ['a', 'b'],
    ])
    // The rename was made while the account's answer was unusable, and must not be lost with that
    // answer.
    expect(here.settings.current().tv.selectedTVs[0]?.name).toBe('Studio')
  })

  it('added before the window has passed on a token are kept, also after a restart', async () => {
    const { anna, computer, report, accountTvs } = await start()
    const folder = testFolder()
    const first = computer({ folder })
    anna.tvList.tvs = [d]
    // Reports a user without a token. The change on the next line can therefore only be kept in
    // the folder, together with the fact that b is new and hasn't reached the account.
    await first.session.syncAuthenticatedSession({ user: { id: anna.id } })
    await first.changeTvs([b])

    const second = computer({ folder })
    await report(second)
    // d was on the account before, so b is added after it. Neither list may replace the other,
    // although this folder has never been synced with the account.
    expect(accountTvs()).toEqual(['d', 'b'])
    expect(second.tvs()).toEqual(['d', 'b'])
  })

  it('removed on another device are removed here too, and their automations are switched off on both sides', async () => {
    const { anna, computer, report } = await start()
    const here = computer()
    await here.changeTvs([a, b])
    anna.automations = [{ ...automation('on b', b) }, { ...automation('on b too', b) }]
    await report(here)
    anna.tvList.tvs = [a]
    // Copies the number now, so that the difference below counts just the updates of the second
    // report.
    const { updates } = here.tray
    await report(here)
    expect(here.tvs()).toEqual(['a'])
    const off = { enabled: false, lastError: 'Target TV is no longer available' }
    expect(anna.automations).toMatchObject([off, off])
    // The tray's menu is updated once for the disabled automations, and once at the end of the sync.
    expect(here.tray.updates - updates).toBe(2)
  })

  // When b is removed, this computer still has the automation as enabled from its last report.
  // Adding b again must not bring that older state back over the pause.
  it('removed and added again don’t switch on an automation that was paused on another computer', async () => {
    const { anna, computer, report } = await start()
    const here = computer()
    await here.changeTvs([a, b])
    anna.automations = [{ ...automation('on b', b) }]
    await report(here)
    anna.automations[0]!.enabled = false
    await here.changeTvs([a])
    await here.changeTvs([a, b])
    expect(anna.automations).toMatchObject([{ enabled: false }])
  })

  // a was on the account at the last sync, so its absence now means that it was removed. Before a
  // first sync, the same empty list would instead receive a from this computer.
  it('stay removed, even the last one, if another device has removed them', async () => {
    const { anna, computer, report, accountTvs } = await start()
    const here = computer()
    await here.changeTvs([a])
    await report(here)
    anna.tvList.tvs = []
    await report(here)
    expect([here.tvs(), accountTvs()]).toEqual([[], []])
  })

  it('added by another computer stay when this one changes its list', async () => {
    const { anna, computer, report, accountTvs } = await start()
    const here = computer()
    await here.changeTvs([a, b])
    await report(here)
    anna.tvList.tvs.push(d)
    // This list lacks d only because the computer hasn't seen d yet. What it sends must be its own
    // change, the name of a, and not the whole list, or d would be deleted.
    await here.changeTvs([{ ...a, customName: 'Salon' }, b])
    expect(accountTvs()).toEqual(['a', 'b', 'd'])
    expect(here.tvs()).toEqual(['a', 'b', 'd'])
    expect(anna.tvList.tvs[0]).toMatchObject({ customName: 'Salon' })
  })

  it('that the account has without an address keep theirs', async () => {
    const { anna, computer, report } = await start()
    const here = computer()
    await here.changeTvs([a])
    await report(here)
    // The account's entry has no `ip`. Its name is taken over, but a missing field must not erase
    // the address that the computer already knows.
    anna.tvList.tvs = [{ deviceKey: a.deviceKey, customName: 'Salon' }]
    await report(here)
    expect(here.settings.current().tv.selectedTVs).toMatchObject([{ ip: a.ip, customName: 'Salon' }])
  })

  // If the other name wasn't shown here, this computer goes from 'Salon' to 'Hall' while the
  // account says 'Studio', so both sides have changed the same field. The later change, made here,
  // wins in both cases.
  it.each([true, false])(
    'renamed here, then elsewhere, then here again keep the last name (the other name was shown here: %s)',
    async (isShown) => {
      const { anna, computer, report } = await start()
      const here = computer()
      await report(here)
      await here.changeTvs([{ ...a, customName: 'Salon' }])
      anna.tvList.tvs = [{ ...a, customName: 'Studio' }]
      if (isShown) await report(here)
      await here.changeTvs([{ ...a, customName: 'Hall' }])
      expect([here.settings.current().tv.selectedTVs, anna.tvList.tvs]).toMatchObject([
        [{ customName: 'Hall' }],
        [{ customName: 'Hall' }],
      ])
    },
  )

  it('renamed elsewhere stay so when another field changes here, soon after this computer has sent them', async () => {
    const { anna, computer, report } = await start()
    const here = computer({ checkAfterMs: 1000 })
    await report(here)
    // `before` must be read ahead of the update: `syncChangedTvs` gets the old settings and can
    // compare them with the current ones to find the fields that were changed here.
    const turn = async (orientation: 'portrait' | 'landscape') => {
      const before = here.settings.current().tv
      await here.settings.updateTvPreferences({ selectedTVs: [{ ...a, orientation }] })
      await here.accountDataSync.syncChangedTvs(before)
    }
    await turn('landscape')
    // No report follows, so this computer doesn't know the new name when it turns the TV again.
    // Comparing its settings before and after shows a changed orientation and no changed name, so
    // 'Salon' must stay.
    anna.tvList.tvs = [{ ...anna.tvList.tvs[0], customName: 'Salon' }]
    await turn('portrait')
    expect(anna.tvList.tvs).toMatchObject([{ customName: 'Salon' }])
  })

  it('renamed many times keep the last name, even if another device stores an old list at the same time', async () => {
    const { anna, computer, report } = await start()
    const here = computer({ checkAfterMs: 100 })
    await report(here)
    const rename = async (customName: string) => {
      const before = here.settings.current().tv
      await here.settings.updateTvPreferences({ selectedTVs: [{ ...a, customName }] })
      await here.accountDataSync.syncChangedTvs(before)
    }
    for (const name of ['1', '2', '3', '4', '5']) await rename(name)
    const oldList = anna.tvList.tvs
    await rename('Salon')
    // Puts back the list from before 'Salon', as a slower device would. Nothing else is changed
    // here afterwards, so the computer has to notice the loss itself and store its last name again
    // before `settled()` resolves.
    anna.tvList.tvs = oldList
    await here.accountDataSync.settled()
    expect(anna.tvList.tvs).toMatchObject([{ customName: 'Salon' }])
  })

  it.each([
    { customName: 'Salon' },
    { primaryTvKey: 'b' },
    { primaryTvKey: null },
    { autoReconnectEnabled: true },
  ])(
    'changed and changed back at once stay changed back, although the account has got the first change: %o',
    async (choice) => {
      const { anna, computer, report } = await start()
      const here = computer({ checkAfterMs: 1000 })
      anna.tvList = { tvs: [a, b], primaryDeviceKey: 'a', autoReconnectEnabled: false }
      await report(here)
      // `customName` belongs to the TVs and the other choices to the preferences themselves, so
      // they are applied separately. For `{ primaryTvKey: 'b' }`, the TVs stay as they are and
      // only the primary TV moves from a to b.
      const { customName, ...others } = choice
      const old = here.settings.current().tv
      const selectedTVs = old.selectedTVs.map((tv) => (customName ? { ...tv, customName } : tv))
      // The first round makes the change and the second restores `old`. In the second, the
      // settings equal those of the last report again, so a comparison with that report alone
      // would find nothing to send and the account would keep the first change.
      for (const next of [{ ...old, ...others, selectedTVs }, old]) {
        const before = here.settings.current().tv
        await here.settings.replaceTvPreferences(next)
        await here.accountDataSync.syncChangedTvs(before)
      }
      expect(here.settings.current().tv).toEqual(old)
      expect(anna.tvList).toMatchObject({ primaryDeviceKey: 'a', autoReconnectEnabled: false })
      expect(anna.tvList.tvs[0]).not.toMatchObject({ customName: 'Salon' })
    },
  )

  it('renamed or removed offline stay renamed or removed, also after a restart', async () => {
    const { server, anna, computer, report, accountTvs } = await start()
    const folder = testFolder()
    const here = computer({ folder })
    await here.changeTvs([a, b, c])
    await report(here)
    const mend = server.fault('/api/*', { breaks: true, carriedOut: false })
    // Drops b and renames c in one step. Both facts have to be in the folder, because `later`
    // knows nothing else about them.
    await here.changeTvs([a, { ...c, customName: 'Salon' }])
    mend()
    anna.tvList.tvs.push(d)
    const later = computer({ folder })
    await report(later)
    // b is still on the account when `later` signs in and must be deleted there, while d, which is
    // just as unexpected to this computer, must be added here.
    expect(accountTvs()).toEqual(['a', 'c', 'd'])
    expect(later.tvs()).toEqual(['a', 'c', 'd'])
    expect(anna.tvList.tvs[1]).toMatchObject({ customName: 'Salon' })
  })

  it('renamed by another device stay so if this computer had sent its own name just before it quit', async () => {
    const { anna, computer, report } = await start()
    const folder = testFolder()
    // The long delay keeps the check of the sent name from happening within the test, so the
    // folder is left as it was right after sending.
    const here = computer({ folder, checkAfterMs: 60_000 })
    await report(here)
    const before = here.settings.current().tv
    await here.settings.updateTvPreferences({ selectedTVs: [{ ...a, customName: 'Salon' }] })
    await here.accountDataSync.syncChangedTvs(before)
    expect(anna.tvList.tvs).toMatchObject([{ customName: 'Salon' }])
    anna.tvList.tvs = [{ ...a, customName: 'Lounge' }]
    // 'Salon' did reach the account, so 'Lounge' is the newer name. If the restarted computer
    // still took 'Salon' for unsent, it would overwrite it.
    const later = computer({ folder })
    await report(later)
    expect([anna.tvList.tvs, later.settings.current().tv.selectedTVs]).toMatchObject(
      Array(2).fill([{ customName: 'Lounge' }]),
    )
  })

  it('renamed or removed offline stay so after a new sign-in, also if another user had them meanwhile', async () => {
    const { server, ben, computer, report, accountTvs } = await start()
    const here = computer()
    await here.changeTvs([a, b])
    await report(here)
    const mend = server.fault('/api/*', { breaks: true, carriedOut: false })
    await here.changeTvs([{ ...a, customName: 'Salon' }])
    mend()
    // Anna's rename of a and removal of b haven't reached the account yet. They must be kept for
    // her alone while Ben uses the same TVs, and be applied when she returns.
    await here.session.clearSessionUser()
    await report(here, { email: ben.email, password: 'sunset' })
    await here.changeTvs([{ ...a, customName: "Ben's" }])
    await here.session.clearSessionUser()
    await report(here)
    expect(accountTvs()).toEqual(['a'])
    // The name is Anna's again, not the one that Ben gave the same TV on the same computer in
    // between.
    expect(here.settings.current().tv.selectedTVs.map(({ customName }) => customName)).toEqual(['Salon'])
  })

  it('changed after a long failure reach the account when it works again', async () => {
    const { server, computer, report, accountTvs, nextRequest } = await start()
    const here = computer({ checkAfterMs: 1 })
    await report(here)
    const mend = server.fault('/api/*', { breaks: 'at once', carriedOut: false })
    await here.changeTvs([a])
    const changed = here.changeTvs([a, b])
    // Waits until a request of the second change is on its way, so the account starts to work in
    // the middle of that change. Awaiting `changed` afterwards shows that it gets through without
    // a further change or report.
    await nextRequest()
    mend()
    await changed
    expect(accountTvs()).toEqual(['a', 'b'])
  })

  it('are synced even if the automations can’t be read', async () => {
    const { server, anna, computer, report } = await start()
    const here = computer()
    anna.tvList.tvs = [a]
    anna.walls = [{ id: 'hall', panels: [] }]
    // Has no `times`, so it lasts for the whole test. One unreadable list must not hold back the
    // TVs or the walls.
    server.fault('GET /api/user-automations', { status: 500 })
    await report(here)
    expect([here.tvs(), here.settings.current().walls.map(({ id }) => id)]).toEqual([['a'], ['hall']])
  })

  it('changed while a request is under way stay changed', async () => {
    const { server, computer, report, accountTvs, nextRequest } = await start()
    const here = computer()
    await here.changeTvs([a, b])
    await report(here)
    server.fault('PUT /api/user-tvs', { delayMs: 60, times: 1 })
    const first = here.changeTvs([a, b, c])
    // The first change has to be under way before the second starts. The answer to the first still
    // contains b; if it were stored as the newest state, b would return here and on the account.
    await nextRequest()
    await Promise.all([here.changeTvs([a, c]), first])
    expect(here.tvs()).toEqual(['a', 'c'])
    expect(accountTvs()).toEqual(['a', 'c'])
  })

  it('changed while the account is read stay changed, and the account’s new TVs are added', async () => {
    const { server, anna, computer, report, accountTvs, nextRequest } = await start()
    const here = computer()
    await here.changeTvs([a, b])
    await report(here)
    anna.tvList.tvs.push(d)
    server.fault('GET /api/user-tvs', { delayMs: 60, times: 1 })
    const reported = report(here)
    // The account's list a, b, d is now being read, and b is removed before it arrives. The old
    // answer must not restore b, yet d in the same answer is new and must be taken: the result is
    // a, d.
    await nextRequest()
    await Promise.all([here.changeTvs([a]), reported])
    expect(here.tvs()).toEqual(['a', 'd'])
    expect(accountTvs()).toEqual(['a', 'd'])
  })
})

describe('Automations', () => {
  // A function, so that each test gets its own objects and can't change those of another.
  const fiveAutomations = () => ['1', '2', '3', '4', '5'].map((id) => automation(id))
  const localAutomationsOf = async ({ scheduler }: Computer) =>
    (await scheduler.getAutomationsNewestFirst()).filter(({ storageScope }) => storageScope === 'local')
  // Sorted, because these tests are about which automations are shown and not about their order.
  const visibleIds = async ({ scheduler }: Computer) =>
    (await scheduler.getAutomations()).map(({ id }) => id).sort()

  // Three of the five are refused, so 5 - 3 = 2 reach the account. A 400 is final: the other three
  // change their scope from 'account' to 'local', and the user still sees all five.
  it('of an earlier version are created on an empty account; those that it refuses stay here', async () => {
    const { server, anna, computer, report } = await start()
    const here = computer()
    await here.storeAutomations(fiveAutomations(), anna.id)
    server.fault('POST /api/user-automations', { status: 400, times: 3 })
    await report(here)
    expect(anna.automations).toHaveLength(2)
    expect(await localAutomationsOf(here)).toHaveLength(3)
    expect(await visibleIds(here)).toEqual(['1', '2', '3', '4', '5'])
  })

  // Unlike the 400 above, these failures say nothing against the automation itself. It stays
  // visible, isn't made local for good, and the second report brings all five to the account.
  it.each([{ status: 500 }, { status: 429 }, { breaks: true }] as const)(
    'that the account couldn’t take at the moment (%j) are sent again at the next sync',
    async (fault) => {
      const { server, anna, computer, report } = await start()
      const here = computer()
      await here.storeAutomations(fiveAutomations(), anna.id)
      server.fault('POST /api/user-automations', { ...fault, times: 3 })
      await report(here)
      expect(await visibleIds(here)).toEqual(['1', '2', '3', '4', '5'])
      await report(here)
      expect(anna.automations).toHaveLength(5)
      expect(await localAutomationsOf(here)).toEqual([])
    },
  )

  it('aren’t duplicated when the account stored them but its answer was lost', async () => {
    const { server, anna, computer, report } = await start()
    const here = computer()
    await here.storeAutomations(fiveAutomations(), anna.id)
    // One spoilt answer for each of the five. The account has stored them all, so the second
    // report must recognise them there and not create them again.
    server.fault('POST /api/user-automations', { body: 'cut off', times: 5 })
    await report(here)
    await report(here)
    expect(anna.automations).toHaveLength(5)
    expect(await visibleIds(here)).toEqual(['1', '2', '3', '4', '5'])
    expect(await localAutomationsOf(here)).toEqual([])
  })

  const dim = (name: string) => ({
    name,
    cronExpression: '0 22 * * *',
    action: { type: 'set-brightness', params: { value: 1 } } as const,
  })

  it('exist once if the answer to the first attempt to create them was lost', async () => {
    const { server, anna, computer, report } = await start()
    const here = computer()
    await report(here)
    server.fault('POST /api/user-automations', { breaks: true, times: 1 })
    // Without an answer, Orvella tries to delete the automation from the account, in case it was stored. This request
    // fails, too, so the next sync must repeat it.
    server.fault('/api/user-automations/*', { status: 500, times: 1 })
    await expect(here.automations.createAndTellAccount(dim('Night'))).rejects.toThrow()
    // The user's second try after the error. If the copy from the first try stayed on the account,
    // the next sync would bring a second 'Night' here.
    await here.automations.createAndTellAccount(dim('Night'))
    await report(here)
    expect(anna.automations).toMatchObject([{ name: 'Night' }])
    expect(await visibleIds(here)).toEqual([anna.automations[0]!.id])
  })

  it('made, changed, run or deleted without a token reach the account later, and its older list undoes none of it', async () => {
    const { server, anna, computer, report } = await start()
    const folder = testFolder()
    const here = computer({ folder })
    // Each id is also the name, and says what happens to the automation below. Index 3 is 'on the
    // phone', which the renaming further down relies on.
    anna.automations = ['paused', 'deleted', 'ran', 'on the phone', 'deleted there'].map((id) => ({
      ...automation(id),
      ...dim(id),
    }))
    await report(here)

    const offline = computer({ folder })
    // A user without a token: from here on, each change is stored in the folder and waits for the
    // next sync.
    await offline.session.syncAuthenticatedSession({ user: { id: anna.id } })
    const { id } = await offline.automations.createAndTellAccount(dim('made'))
    await offline.automations.updateAndTellAccount('paused', { enabled: false })
    await offline.automations.deleteAndTellAccount('deleted')
    await offline.automations.updateAndTellAccount('deleted there', { name: 'too late' })
    const ran = (await offline.scheduler.findAutomationVisibleToUser('ran'))!
    // Names the one changed field, so only the run's status waits to be sent and not a whole,
    // possibly older, copy of the automation.
    await offline.automations.sendNowOrLater({ ...ran, lastRunStatus: 'failed' }, ['lastRunStatus'])
    Object.assign(anna.automations[3]!, { name: 'renamed on the phone' })
    anna.automations = anna.automations.filter((one) => one.id !== 'deleted there')

    const expected = ['made true', 'on the phone true', 'paused false', 'ran true']
    // The id of the automation made offline isn't known in advance, so it is shown as 'made'.
    // Sorting makes the result independent of the order on either side.
    const summariesOf = (list: { name?: unknown; id?: unknown; enabled?: unknown }[]) =>
      list.map((one) => `${String(one.id === id ? 'made' : one.id)} ${String(one.enabled)}`).sort()
    // With PUT failing, the first report reads the account's older list but can't deliver the
    // edits. 'paused' is still enabled in that list and must stay paused here until the second
    // report gets through.
    const mend = server.fault('PUT /api/user-automations/*', { status: 500 })
    await report(offline)
    expect(summariesOf(await offline.scheduler.getAutomationsNewestFirst())).toEqual(expected)
    mend()
    await report(offline)
    expect(summariesOf(await offline.scheduler.getAutomationsNewestFirst())).toEqual(expected)
    expect(summariesOf(anna.automations)).toEqual(expected)
    // This computer still had the old name. As it didn't change that automation itself, it must
    // not send its copy.
    expect(anna.automations.map(({ name }) => name)).toContain('renamed on the phone')
  })

  it('edited offline keep the edit when they run before the account has got it', async () => {
    const { server, anna, computer, report } = await start()
    const folder = testFolder()
    anna.automations = [{ ...automation('1'), ...dim('before') }]
    await report(computer({ folder }))

    const here = computer({ folder })
    await here.session.syncAuthenticatedSession({ user: { id: anna.id } })
    await here.automations.updateAndTellAccount('1', { name: 'after' })
    await here.scheduler.initialize(async () => {}, { id: anna.id, email: null })
    await here.scheduler.runNow('1')
    const ran = (await here.scheduler.findAutomationVisibleToUser('1'))!
    // Gives only the fields of the run. They have to join the waiting change of the name; if they
    // replaced it, 'after' would never be sent.
    await here.automations.sendNowOrLater(ran, [
      'lastRunAt',
      'lastRunFinishedAt',
      'lastRunStatus',
      'lastError',
    ])

    // Edits are sent with PUT and results of runs with PATCH, so this stops only the result: the
    // account gets the name 'after' but no `lastRunAt`.
    const mend = server.fault('PATCH /api/user-automations/*', { status: 500 })
    await report(here)
    expect(anna.automations).toMatchObject([{ name: 'after' }])
    expect(anna.automations[0]).not.toHaveProperty('lastRunAt')
    const { lastRunAt } = ran
    await here.automations.updateAndTellAccount('1', { name: 'later' })
    // The account's copy has no `lastRunAt` yet. Taking over its state after the edit must not
    // erase the result that is still waiting here.
    expect(await here.scheduler.getAutomationsNewestFirst()).toMatchObject([{ name: 'later', lastRunAt }])
    mend()
    // This edit also delivers the waiting result of the run, without another report.
    await here.automations.updateAndTellAccount('1', { enabled: false })
    const expected = [{ name: 'later', enabled: false, lastRunAt, lastRunStatus: 'success' }]
    expect(anna.automations).toMatchObject(expected)
    expect(await here.scheduler.getAutomationsNewestFirst()).toMatchObject(expected)
  })

  it('keep the result of a run that ends while the account stores an edit', async () => {
    const { server, anna, computer, report, nextRequest } = await start()
    anna.automations = [{ ...automation('1'), ...dim('before') }]
    const here = computer()
    // Does nothing until `run` has been called and has put its own `resolve` here. The run then
    // lasts until the test calls `end()`.
    let end = () => {}
    const run = () => new Promise<void>((resolve) => (end = resolve))
    await here.scheduler.initialize(run, null, {
      // The keys of `patch` are exactly the fields that the run has changed, so an edit made
      // meanwhile isn't overwritten by the older `ran`.
      onAccountRunEnded: (ran, patch) =>
        void here.automations.sendNowOrLater(ran, Object.keys(patch) as (keyof Automation)[]),
    })
    await report(here)
    const running = here.scheduler.runNow('1')
    server.fault('PUT /api/user-automations/*', { delayMs: 60 })
    const edit = here.automations.updateAndTellAccount('1', { name: 'after' })
    await nextRequest()
    // The run ends while the delayed PUT is still open. The account's answer to it can't contain
    // the result, so storing that answer as it is would lose `lastRunStatus`.
    end()
    await Promise.all([running, edit])
    await report(here)
    const expected = [{ name: 'after', lastRunStatus: 'success' }]
    expect(await here.scheduler.getAutomationsNewestFirst()).toMatchObject(expected)
    expect(anna.automations).toMatchObject(expected)
  })

  it.each([true, false])('have no null in place of a removed wall (with a token: %s)', async (hasToken) => {
    const { anna, computer, report } = await start()
    const here = computer()
    const action = (params: object) => ({ type: 'set-brightness', params }) as never
    const target = { kind: 'wall', wallId: 'hall', wallName: 'Hall' }
    anna.automations = [{ ...automation('1'), action: action({ value: 3, target }) }]
    await report(here)
    // Reports the same user without a token, so the edit is stored and sent later, not at once.
    // Both ways must drop the nulls.
    if (!hasToken) await here.session.syncAuthenticatedSession({ user: { id: anna.id } })
    const edit = { action: action({ value: 3, target: null, spread: null }) }
    await here.automations.updateAndTellAccount('1', edit)
    await report(here)
    // `toEqual` ignores keys that are undefined but not those that are null, so a leftover
    // `target: null` or `spread: null` fails here.
    expect(anna.automations[0]?.action).toEqual(action({ value: 3 }))
    expect((await here.scheduler.getAutomations())[0]?.action).toEqual(action({ value: 3 }))
  })

  // With an empty account, all five would be uploaded. Here it lists 2 and 4, so 1, 3 and 5 count
  // as deleted elsewhere. 'made' is missing there too, but is known to be new and is sent, while 4
  // is deleted on the account.
  it('missing on the account at the first sync after an update are removed here; one made offline since is kept', async () => {
    const { anna, computer, report } = await start()
    const here = computer()
    await here.storeAutomations(fiveAutomations(), anna.id)
    anna.automations = [{ ...automation('2') }, { ...automation('4') }]
    await here.session.syncAuthenticatedSession({ user: { id: anna.id } })
    const { id } = await here.automations.createAndTellAccount(dim('made'))
    await here.automations.deleteAndTellAccount('4')
    await report(here)
    expect(await visibleIds(here)).toEqual(['2', id].sort())
    expect(anna.automations.map((one) => one.id).sort()).toEqual(['2', id].sort())
  })

  it.each([false, true])(
    'move to this computer when they get an own photo, of which the account isn’t told (offline: %s)',
    async (isOffline) => {
      const { server, anna, computer, report } = await start()
      const here = computer()
      anna.automations = [{ ...automation('1'), ...dim('1') }]
      await report(here)
      const mend = isOffline ? server.fault('/api/*', { status: 500 }) : () => {}
      const artwork = { kind: 'local', title: 'Anna asleep', localPath: '/home/anna/asleep.jpg' }
      const params = { collectionId: 'trips', artwork }
      await here.automations.updateAndTellAccount('1', {
        action: { type: 'display-specific-artwork', params } as never,
      })
      mend()
      await report(here)
      expect(anna.automations).toEqual([])
      // Both the title and the path contain 'asleep', so this one search through the recorded
      // requests covers them both.
      expect(JSON.stringify(server.requests)).not.toContain('asleep')
      expect(await here.scheduler.getAutomationsNewestFirst()).toMatchObject([
        { id: '1', storageScope: 'local' },
      ])
    },
  )

  it('that this computer can’t store cause an error and leave no copy on the account', async () => {
    const { anna, computer, report } = await start()
    const here = computer()
    anna.automations = [{ ...automation('1'), ...dim('1') }]
    await report(here)
    const mend = here.fillDisk()
    const refused = "Orvella couldn't save your automations. Try again."
    await expect(here.automations.createAndTellAccount(dim('new'))).rejects.toThrow(refused)
    // Still just the old automation: the new one must not stay on the account when this computer
    // couldn't store it.
    expect(anna.automations).toHaveLength(1)
    await expect(here.automations.updateAndTellAccount('1', { enabled: false })).rejects.toThrow(refused)
    await expect(here.automations.deleteAndTellAccount('1')).rejects.toThrow(refused)
    mend()
    await here.automations.deleteAndTellAccount('1')
    await here.automations.createAndTellAccount(dim('new'))
    await report(here)
    expect(anna.automations).toMatchObject([{ name: 'new' }])
    expect(await here.scheduler.getAutomationsNewestFirst()).toMatchObject([{ name: 'new' }])
  })

  it('deleted on another device disappear here too, even the last one, and deleting one again succeeds', async () => {
    const { anna, computer, report } = await start()
    const here = computer()
    anna.automations = [{ ...automation('1'), ...dim('1') }]
    await report(here)
    anna.automations = []
    // The account no longer has it, but what the user wants is already true, so this counts as
    // success.
    const other = here.automations.deleteAndTellAccount('1')
    await expect(other).resolves.toEqual({ ok: true })
    anna.automations = [{ ...automation('2'), ...dim('2') }]
    await report(here)
    anna.automations = []
    await report(here)
    expect(await visibleIds(here)).toEqual([])
    expect(anna.automations).toEqual([])
  })

  it('have all arrived when the report of a sign-in ends, even if reading the TVs failed', async () => {
    const { server, anna, computer, report } = await start()
    const here = computer()
    anna.automations = [{ ...automation('1') }]
    // This read fails at once while the other takes 60 ms. If the report ended at the first
    // failure, the list would still be empty when it is checked.
    server.fault('GET /api/user-tvs', { status: 500 })
    server.fault('GET /api/user-automations', { delayMs: 60 })
    await report(here)
    expect(await visibleIds(here)).toEqual(['1'])
  })

  it('keep their TV when the account knows it under another key', async () => {
    const { anna, computer, report } = await start()
    const here = computer()
    const byAddress = { deviceKey: `manual:${a.ip}`, ip: a.ip }
    await here.changeTvs([byAddress])
    await here.storeAutomations([{ ...automation('own', byAddress), storageScope: 'local' }])
    anna.tvList.tvs = [a]
    // The TV's key changes from `manual:` with its address to 'a'. The automation's key must
    // change with it, or it would point to no known TV and be switched off like those of a removed
    // TV.
    await report(here)
    expect(await here.scheduler.getAutomationsNewestFirst()).toMatchObject([
      { enabled: true, targetDeviceKey: 'a' },
    ])
  })

  it('of one user never reach the next user', async () => {
    const { server, anna, ben, computer, report, tvAndAutomationRequests, nextRequest } = await start()
    const here = computer()
    anna.automations = fiveAutomations().map((one) => ({ ...one }))
    server.fault('GET /api/user-automations', { delayMs: 60, times: 1 })
    const first = report(here)
    await nextRequest()
    // Anna signs out while her list is still on its way. It arrives during Ben's session and must
    // be dropped: neither shown to him nor uploaded to his account.
    await here.session.clearSessionUser()
    await Promise.all([report(here, { email: ben.email, password: 'sunset' }), first])
    expect(await visibleIds(here)).toEqual([])
    expect(ben.automations).toEqual([])
    const reads = ['GET /api/user-automations', 'GET /api/user-tvs']
    // Two reads for each user and no write. Sorted, because the requests of the two sessions can
    // overlap in any order.
    expect(tvAndAutomationRequests().sort()).toEqual([...reads, ...reads].sort())
  })
})

const faults: Fault[] = [
  { status: 500 },
  { silent: 'at once' },
  { silent: 'in the body' },
  { breaks: true },
  { body: 'empty' },
  { body: 'html' },
  { body: 'cut off' },
  { body: 'ok' },
]

it.each([
  'GET /api/user-automations',
  'GET /api/user-tvs',
  'PUT /api/user-tvs',
  'POST /api/user-automations',
])('when %s fails, in whatever way, no TV or automation is lost or duplicated', async (route) => {
  // Each fault has its own server and folder, so all of them can run at the same time without
  // affecting each other.
  const outcomes = faults.map(async (fault) => {
    const { server, anna, computer, report, accountTvs } = await start()
    const folder = testFolder()
    // The short timeout keeps the faults in which the server falls silent from holding up the
    // test.
    const here = computer({ folder, timeoutMs: 500 })
    await here.changeTvs([a, b])
    anna.tvList.tvs = [c]
    await here.storeAutomations([automation('1', a), automation('2')], anna.id)
    const mend = server.fault(route, fault)
    await report(here)
    // Builds on the current list, because whether c has already arrived from the account depends
    // on the route and the fault.
    await here.changeTvs([...here.settings.current().tv.selectedTVs, d])
    await report(here)
    // Signs out, because this computer would otherwise repeat its sync while `later` uses the same folder.
    here.account.clearSession()
    mend()
    const later = computer({ folder })
    await report(later)
    const automations = await later.scheduler.getAutomations()
    // Includes the fault, so that a failing comparison shows which one caused it. `Promise.all`
    // keeps the order of `faults`, which the expected list follows.
    return {
      fault,
      here: later.tvs().sort(),
      account: accountTvs().sort(),
      automations: automations.map(({ id, enabled }) => `${id} ${enabled}`).sort(),
    }
  })
  const tvs = ['a', 'b', 'c', 'd']
  expect(await Promise.all(outcomes)).toEqual(
    faults.map((fault) => ({ fault, here: tvs, account: tvs, automations: ['1 true', '2 true'] })),
  )
})

it('what another device has changed arrives after a failed sync, without another session report', async () => {
  const { server, anna, computer, report } = await start()
  const here = computer()
  anna.walls = [{ id: 'hall', panels: [] }]
  anna.automations = [{ ...automation('night') }]
  // Each read fails once and then works. No second report follows, so the computer must repeat the
  // sync by itself; `eventually` waits for that.
  for (const path of ['GET /api/user-automations', 'GET /api/user-walls'])
    server.fault(path, { status: 503, times: 1 })
  await report(here)
  await eventually(async () => {
    expect(here.settings.current().walls).toMatchObject([{ id: 'hall' }])
    expect(await here.scheduler.getAutomationsNewestFirst()).toMatchObject([{ id: 'night' }])
  })
})

it('a sync without changes makes two requests, and waiting syncs share them', async () => {
  const { anna, computer, report, tvAndAutomationRequests } = await start()
  const here = computer()
  await here.changeTvs([a, b])
  anna.automations = [{ ...automation('1') }]
  await report(here)
  const before = tvAndAutomationRequests().length
  const sync = () => here.accountDataSync.syncAll()
  // Three separate syncs would make six reads. They share one read of the TVs and one of the
  // automations.
  await Promise.all([sync(), sync(), sync()])
  // Waits for any work that the syncs have left behind, so that a late write would be counted too.
  await here.settled()
  const reads = tvAndAutomationRequests().slice(before)
  expect(reads.every((one) => one.startsWith('GET'))).toBe(true)
  expect(reads).toHaveLength(2)
})
