/*
 * Tests the tray from outside: a test opens the menu of a simulated desktop, clicks an item by its
 * label, and checks the texts, message boxes, refreshes or keys that follow. The first tests
 * replace the scheduler's answers with fixed ones through hostWithTray, others start the real
 * scheduler, and those about TV commands use simulated TVs through connectedTv. A click returns
 * before its command has finished, so the results of commands that take time are awaited with
 * eventually.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { MenuItem } from '../../../platform/desktop'
import type { Automation, AutomationAction } from '../../../shared/bridge/automations'
import { startHome } from '../../../simulators/home'
import type { SimulatedTv } from '../../../simulators/tv/simulatedTv'
import { startScheduler } from '../../automations/startScheduler'
import { createTestHostWithTvs } from '../../bridge/testHostWindow'
import { createTestHost } from '../../testHost'
import { createMainWindow } from '../applicationWindows'
import { eventually } from '../../../script/eventually'

/**
 * Separators become "|", so that a plain list of texts can also check how the menu is grouped.
 */
const labels = (menu: MenuItem[]) => menu.map(({ type, label }) => (type === 'separator' ? '|' : label))
const always = ['Open Orvella', '↻ Check for Updates...', '|', '⏻ Quit']
const tvActions = ['|', 'TV Actions', 'Primary TV not set', 'Enable Art Mode', 'Toggle Power', '|']

const automation = (id: string, changes: Partial<Automation> = {}) =>
  ({
    ...{ id, name: id, enabled: true, runType: 'manual', targetType: 'primary-tv' },
    action: { type: 'show-scene', params: {} },
    ...changes,
  }) as Automation

/**
 * The tray must be created before the menu can be opened. The menu is built from the host's data
 * at each opening, so a test can change a mocked answer later and call menu() again on the same
 * host.
 */
async function hostWithTray(automations: Automation[] = [], script?: Parameters<typeof createTestHost>[0]) {
  const host = createTestHost(script)
  vi.spyOn(host.scheduler, 'getAutomations').mockResolvedValue(automations)
  vi.spyOn(host.scheduler, 'getSessionUser').mockReturnValue(null)
  await host.tray.createTray(host)
  const menu = () => host.desktop.tray!.openMenu()
  return { host, desktop: host.desktop, menu }
}

/** Clicks the menu item whose label begins with the given text. The item may be in a submenu. */
function click(menu: MenuItem[], label: string): void {
  // Each item is followed directly by its submenu. "Run Now" occurs under every automation, so a
  // click on it reaches the first one listed.
  const items = menu.flatMap((item) => [item, ...(item.submenu ?? [])])
  const item = items.find((candidate) => candidate.label?.startsWith(label))
  // An item such as "Open Orvella" has no enabled value at all and still counts as usable. Only an
  // explicit false stops the click.
  expect(item?.enabled).not.toBe(false)
  item!.click!()
}

test('The menu has no TV commands while the user is signed out and has no automations', async () => {
  const { menu, host } = await hostWithTray()
  expect(labels(await menu())).toEqual(always)
  // Being signed in is enough for the longer menu, even while the list of automations is still
  // empty.
  vi.mocked(host.scheduler.getSessionUser).mockReturnValue({ id: 'ada', email: null })
  expect(labels(await menu())).toEqual(['Automations', 'No active automations', ...tvActions, ...always])
})

test('The menu of a store build has no command to check for updates', async () => {
  const { menu } = await hostWithTray([], { buildKind: 'mac-app-store', platform: 'darwin' })
  expect(labels(await menu())).toEqual(['Open Orvella', '|', '⏻ Quit'])
})

test('A check for updates restores a minimised window, because it shows the result, but opens no closed one', async () => {
  const { menu, host } = await hostWithTray()
  const window = createMainWindow(host)
  window.minimize()
  click(await menu(), '↻ Check for Updates')
  expect(window.minimized).toBe(false)
  // A hidden window isn't visible, so the command leaves it closed and only sends its request to
  // the page.
  window.hide()
  click(await menu(), '↻ Check for Updates')
  expect(window.visible).toBe(false)
})

test('The menu lists the first six active automations, and a broken record removes only itself', async () => {
  // The disabled and the completed record are filtered out before the limit of six is applied, but
  // the broken one isn't. It takes one of the six places and then drops out, which leaves a to e,
  // while f, g and h are cut off.
  const { menu } = await hostWithTray([
    automation('off', { enabled: false }),
    automation('over', { runType: 'one-time', completedAt: '2026-01-01T00:00:00.000Z' }),
    automation('odd', { action: undefined }),
    ...['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'].map((id) => automation(id)),
  ])
  const listed = ['a', 'b', 'c', 'd', 'e'].map((id) => `• ${id} · Manual`)
  expect(labels(await menu()).slice(0, 7)).toEqual(['Automations', ...listed, '|'])
})

test('Run Now asks first, shows a message if the run fails, and refreshes the menu', async () => {
  // The simulated message box reads this variable each time it is shown, so the test can decline
  // the first question with 0 and accept the second with 1.
  let answer = 0
  const { menu, host, desktop } = await hostWithTray([automation('Winter')], { onMessageBox: () => answer })
  const run = vi.spyOn(host.scheduler, 'runNow').mockRejectedValue(new Error('The TV is off'))
  click(await menu(), 'Run Now')
  // The question has to have appeared before the next check means anything. Straight after the
  // click, the run wouldn't have been called in any case.
  await eventually(() => expect(desktop.callsTo('showMessageBox')).toHaveLength(1))
  expect(run).not.toHaveBeenCalled()

  answer = 1
  click(await menu(), 'Run Now')
  await eventually(() => expect(desktop.callsTo('refreshMenu')).toHaveLength(1))
  expect(run.mock.calls).toEqual([['Winter', 'tray']])
  // The question is shown through the same call as the error, so the last box is the one that
  // tells of the failure.
  expect(desktop.callsTo('showMessageBox').at(-1)![0]).toMatchObject({
    title: 'Automation Failed',
    message: 'Could not run "Winter"',
    detail: 'The TV is off',
  })
})

test('The menu marks an automation that failed', async () => {
  // Accepts every question, so that one click on "Run Now" leads straight to the run.
  const host = createTestHost({ onMessageBox: () => 1 })
  await host.tray.createTray(host)
  host.windows.noteOpened()
  await startScheduler(host)
  const action = { type: 'set-brightness', params: { value: 1, target: { kind: 'all' } } } as const
  // Two more than the menu lists, so that the limit is also checked with records that the real
  // scheduler has stored.
  for (let i = 1; i <= 8; i++) await host.scheduler.createWithoutTellingAccount({ name: `Dim ${i}`, action })
  const listed = async () =>
    labels(await host.desktop.tray!.openMenu()).filter((label) => label?.includes('Dim'))
  expect(await listed()).toHaveLength(6)

  click(await host.desktop.tray!.openMenu(), 'Run Now')
  await eventually(async () => expect(await listed()).toContain('☼ Dim 1 · Manual (needs attention)'))
  // The first box is the question and the second one the failure, hence the index 1 below.
  await eventually(() => expect(host.desktop.callsTo('showMessageBox')).toHaveLength(2))
  expect(host.desktop.callsTo('showMessageBox')[1]![0]).toMatchObject({
    message: 'Could not run "Dim 1"',
  })
})

test('The menu is refreshed when the result of a run has been stored', async () => {
  const host = createTestHost()
  host.windows.noteOpened()
  await startScheduler(host)
  const action = { type: 'set-brightness', params: { value: 1, target: { kind: 'all' } } } as const
  const { id } = await host.scheduler.createWithoutTellingAccount({ name: 'Dim', action })
  const listed: unknown[] = []
  // Stands in for the refresh and notes which status is stored at that very moment. If the tray
  // were refreshed only before the result was stored, the last entry wouldn't be "failed", and the
  // user would go on seeing the old state.
  vi.spyOn(host.tray, 'updateTrayContextMenu').mockImplementation(async () => {
    listed.push((await host.scheduler.findAutomationVisibleToUser(id))?.lastRunStatus)
  })
  // The host has no TV, which is a simple way to make a run fail.
  await expect(host.scheduler.runNow(id)).rejects.toThrow('Add a TV')
  await eventually(() => expect(listed.at(-1)).toBe('failed'))
})

test('The menu opens even if the automations or the primary TV can’t be read', async () => {
  const { menu, host } = await hostWithTray()
  vi.mocked(host.scheduler.getAutomations).mockRejectedValue(new Error('unreadable'))
  // With no readable automations, only a signed-in user gets the part of the menu that shows the
  // state of the primary TV.
  vi.mocked(host.scheduler.getSessionUser).mockReturnValue({ id: 'ada', email: null })
  vi.spyOn(host.settings, 'getPrimaryTv').mockRejectedValue(new Error('unreadable'))
  expect(labels(await menu())).toContain('Primary TV unavailable')
})

/**
 * Starts two simulated TVs, saves both and connects the first, which the tests below treat as the
 * primary one. The returned menu is opened once, at the end, and keeps the state of that moment. A
 * test that needs the current state has to open the menu again.
 */
async function connectedTv() {
  const usual = { kind: 'frame-2022', person: 'allows' } as const
  const home = await startHome({ tvs: [usual, usual] })
  const window = createTestHostWithTvs(home.lan, { limits: { answer: 300 } })
  // Registered before the remaining steps, so that the window and the TVs are also stopped if one
  // of those steps fails.
  onTestFinished(() => {
    window.close()
    home.stop()
  })
  const { host, desktop, ask } = window
  const tv = home.tvs[0]!
  vi.spyOn(host.scheduler, 'getSessionUser').mockReturnValue({ id: 'ada', email: null })
  await host.tray.createTray(host)
  await window.saveTvs({ ip: tv.ip }, { ip: home.tvs[1]!.ip })
  await ask('tvConnection.connect', { ip: tv.ip })
  // Art Mode starts switched off, because otherwise a test couldn't tell whether the command had
  // enabled it.
  tv.art.setArtMode(false)
  const keysOf = ({ eventLog }: SimulatedTv) =>
    eventLog.events.filter(({ what }) => what === 'key').map(({ name }) => name)
  return { ...window, tv, otherTv: home.tvs[1]!, keysOf, menu: await desktop.tray!.openMenu() }
}

test('Enable Art Mode shows the current piece of the TV, and the window is told', async () => {
  const { tv, menu, heard, keysOf } = await connectedTv()
  const { current } = tv.gallery
  click(menu, 'Enable Art Mode')
  await eventually(() => expect(heard('tvArt.onCurrentArtChange')).toHaveLength(1))
  expect(heard('tvArt.onCurrentArtChange')).toMatchObject([
    { tvIp: tv.ip, currentArt: { content_id: current } },
  ])
  expect(tv.art.artMode).toBe(true)
  // The TV answered, so the power key, which is the fallback for a silent TV, must not have been
  // sent as well.
  expect(keysOf(tv)).toEqual([])
})

test('Enable Art Mode sends the power key if the TV doesn’t answer, and shows a message if the TV refuses', async () => {
  const { tv, menu, keysOf, desktop } = await connectedTv()
  tv.planAnswer('get_current_artwork', { silent: true })
  click(menu, 'Enable Art Mode')
  await eventually(() => expect(keysOf(tv)).toEqual(['KEY_POWER']))

  // An error is an answer too. It has to reach the user as a message, unlike the silence above.
  tv.planAnswer('get_current_artwork', { error: '-1' })
  click(menu, 'Enable Art Mode')
  await eventually(() => expect(desktop.callsTo('showMessageBox')).toHaveLength(1))
  expect(desktop.callsTo('showMessageBox')[0]![0]).toMatchObject({
    title: 'Action Failed',
    message: 'Could not run "Enable Art Mode"',
    detail: 'TV error code: -1',
  })
})

test('The menu shows the primary TV as it is while another TV is open in the window', async () => {
  const { tv, otherTv, ask, host, desktop } = await connectedTv()
  await ask('tvConnection.connect', { ip: otherTv.ip })
  // The spy is set after both connections are made, so that it doesn't count refreshes from
  // before. It still calls the real method.
  const refreshed = vi.spyOn(host.tray, 'updateTrayContextMenu')
  const before = labels(await desktop.tray!.openMenu())
  tv.setPower('off')
  tv.servers.cutAllConnections()
  await eventually(() => expect(refreshed).toHaveBeenCalled())
  expect(labels(await desktop.tray!.openMenu())).not.toEqual(before)
})

test('The TV commands can be used while another TV than the primary one is open in the window', async () => {
  const { otherTv, ask, desktop } = await connectedTv()
  // Opening the other TV must not disable the commands, since they depend on the connection of the
  // primary TV alone.
  await ask('tvConnection.connect', { ip: otherTv.ip })
  const menu = await desktop.tray!.openMenu()
  expect(labels(menu)).toContainEqual(expect.stringMatching(/^Primary TV connected/))
  expect(menu.find(({ label }) => label === 'Toggle Power')).toMatchObject({ enabled: true })
})

test('A TV command connects the primary TV first if its connection was lost', async () => {
  const { menu, keysOf, tv, otherTv, ask, host } = await connectedTv()
  await ask('tvConnection.connect', { ip: otherTv.ip })
  tv.closeChannels(1000)
  // The click must wait until the host has noticed the loss, or the command would still find the
  // old connection.
  await eventually(() => expect(host.tvConnections.isConnected(tv)).toBe(false))
  // This menu was opened while the TV was connected, so its item is still enabled. In a menu
  // opened now it would be disabled, and click would fail.
  click(menu, 'Toggle Power')
  await eventually(() => expect(keysOf(tv)).toEqual(['KEY_POWER']))
  expect(keysOf(otherTv)).toEqual([])
})

test('The menu names TVs, walls and collections as they are called now', async () => {
  const host = createTestHost()
  await host.tray.createTray(host)
  // The name the user gave, "Salon", has to win over the TV's own name.
  const selectedTVs = [{ ip: '192.0.2.7', deviceKey: 'tv', name: 'TV', customName: 'Salon' }]
  await host.settings.updateTvPreferences({ selectedTVs, primaryTvIp: '192.0.2.7' })
  await host.settings.replaceWalls([{ id: 'w', name: 'Hall', gapCm: 5, bezel: 'gray', panels: [] }])
  await host.library.updateCollectionMetadata('c', { name: 'Summer' })
  const dim = { type: 'set-brightness', params: { value: 1 } } as const
  // Each record carries a name that is out of date or incomplete. The second has two ids but only
  // one name, so the "2 collections" expected below must come from the ids.
  const steps: AutomationAction[] = [
    { type: 'sync-collection', params: { collectionId: 'c', collectionName: 'Old' } as never },
    {
      type: 'display-random-artwork',
      params: { collectionIds: ['x', 'c'], collectionNames: ['Other'] } as never,
    },
    { type: 'display-random-artwork', params: { randomSource: 'tv-tracking', tvName: 'Old' } as never },
    { type: 'sequence', params: { steps: [dim], target: { kind: 'wall', wallId: 'w', wallName: 'Old' } } },
  ]
  // The stored key still matches the saved TV, and only the name beside it is old.
  const old = { targetType: 'specific-tv', targetDeviceKey: 'tv', targetTvName: 'Old' } as const
  vi.spyOn(host.scheduler, 'getAutomations').mockResolvedValue(
    steps.map((action, place) => automation(`${place}`, { ...old, action })),
  )
  const texts = (await host.desktop.tray!.openMenu()).flatMap(({ submenu }) => labels(submenu ?? []))
  expect(texts).toEqual(expect.arrayContaining(['Sync Summer', 'Runs on Hall']))
  expect(texts).toContain('Show random artwork from 2 collections')
  expect(texts).toContain('Show random artwork already on Salon')
  // One search through the joined texts covers every submenu, so an old name can't slip through in
  // a line that the checks above don't mention.
  expect(texts.join()).not.toContain('Old')
})
