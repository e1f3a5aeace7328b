/*
 * Checks the wording that the tray and its question before a run use: timing, action, label,
 * target and warning. Most cases are rows of a table that pair the expected text with the smallest
 * record that should lead to it. No host or TV is started, because the functions under test take
 * plain records and, for connections, a simple function.
 */
import { describe, expect, test } from 'vitest'
import type { Automation, AutomationAction } from '../../../shared/bridge/automations'
import type { SavedTv } from '../../../shared/bridge/settings'
import { confirmRunDialogOptions } from './runAutomationFromTray'
import { describeAction, trayLabelOf, getPrimaryTvTrayState, automationTargetStatus } from './trayTexts'
import { shortTimingText, type TimedAutomation } from './shortTimingText'

/**
 * The cast lets a test leave out parameters or use an unknown type, since stored records may be
 * incomplete and must still get a text.
 */
const action = (type: string, params: object = {}) => ({ type, params }) as AutomationAction
const dim = action('set-brightness', { value: 7 })
const automation = (changes: Partial<Automation> = {}) =>
  ({ name: 'Evening', runType: 'manual', targetType: 'primary-tv', action: dim, ...changes }) as Automation

const config = (scheduleConfig: object) => ({ scheduleConfig }) as TimedAutomation

// The less obvious rows show the fallbacks. "1-5" isn't a list of single days, so it reads
// "Selected days". The text with six fields reads as 9:00 AM. Weekday "7" has no name and is left
// out beside "0" and "6". The time "noon" has no numbers and becomes midnight.
test.each<[string, TimedAutomation]>([
  ['Every 15 min', { cronExpression: '*/15 * * * *' }],
  ['Every hour', { cronExpression: '0 * * * *' }],
  ['Mon, Wed, Fri 8:30 AM', { cronExpression: '30 8 * * 1,3,5' }],
  ['Selected days 8:30 AM', { cronExpression: '30 8 * * 1-5' }],
  ['Every day 9:00 AM', { cronExpression: '0 9 * * *' }],
  ['Every day 9:00 AM', { cronExpression: '0 0 9 * * *' }],
  ['Every day 6:05 PM', { cronExpression: '5 18 1 * *' }],
  ['Every hour', config({ scheduleKind: 'interval', intervalMinutes: 'soon' })],
  ['Every hour', config({ scheduleKind: 'hourly' })],
  ['Every 20 min', config({ scheduleKind: 'interval', intervalMinutes: '20' })],
  ['Sun, Sat 7:15 AM', config({ scheduleKind: 'weekly', weekdays: ['0', '6', '7'], time: '07:15' })],
  ['Tue 9:00 AM', config({ scheduleKind: 'weekly', weekday: '2' })],
  ['Every day 12:00 AM', config({ scheduleKind: 'daily', time: 'noon' })],
  ['Manual', { cronExpression: '0 9 * * *', scheduled: false }],
  ['Mar 5, 9:00 AM', { runType: 'one-time', oneTimeAt: new Date(2026, 2, 5, 9).toISOString() }],
  ['One time', { runType: 'one-time', oneTimeAt: 'someday' }],
])('The timing reads: %s', (text, timed) => {
  // Rows without a run type count as recurring, so that they test the cron text or the
  // configuration. Rows that name a type keep it.
  const recurring = timed.runType ? timed : { runType: 'recurring' as const, ...timed }
  // The locale is fixed, because otherwise the times would be written as the machine running the
  // test is set up.
  expect(shortTimingText(recurring, 'en-US')).toBe(text)
})

// A sequence is named after its first step and the number of the others, so three steps read "+ 2
// more", while a sequence of one gets the general text. Missing parameters lead to a vaguer text,
// and an empty collection name isn't counted.
test.each<[string, AutomationAction]>([
  ['Set brightness to 7', dim],
  ['Set brightness to 7 + 2 more', action('sequence', { steps: [dim, dim, dim] })],
  ['Run automation', action('sequence', { steps: [dim] })],
  ['Show Winter', action('show-scene', { sceneName: 'Winter' })],
  ['Show a scene', action('show-scene')],
  ['Turn slideshow off', action('set-slideshow-status', { mode: 'off' })],
  ['Set slideshow to shuffled', action('set-slideshow-status')],
  ['Set color tone to +2', action('set-color-temperature', { value: 2 })],
  ['Set color tone to -3', action('set-color-temperature', { value: -3 })],
  ['Set color tone to 0', action('set-color-temperature')],
  [
    'Show Poppies from Spring',
    action('display-specific-artwork', { artwork: { title: 'Poppies' }, collectionName: 'Spring' }),
  ],
  ['Show Poppies', action('display-specific-artwork', { artwork: { title: 'Poppies' } })],
  ['Show artwork from Spring', action('display-specific-artwork', { collectionName: 'Spring' })],
  ['Show specific artwork', action('display-specific-artwork')],
  ['Show random artwork from Spring', action('display-random-artwork', { collectionNames: ['', 'Spring'] })],
  [
    'Show random artwork from 2 collections (fair rotation)',
    action('display-random-artwork', { collectionNames: ['a', 'b'], repeatBehavior: 'fair-rotation' }),
  ],
  ['Show random artwork already on TV', action('display-random-artwork', { randomSource: 'tv-tracking' })],
  ['Sync collection', action('sync-collection')],
  ['Run automation', action('play-music')],
])('The action reads: %s', (text, what) => {
  expect(describeAction(what)).toBe(text)
})

test('The label of an automation has a character for its action, its timing, and a note if it failed', () => {
  expect(trayLabelOf(automation())).toBe('☼ Evening · Manual')
  // The other action changes the character at the front, and the failed run adds the note at the
  // end.
  const failed = automation({ lastRunStatus: 'failed', action: action('show-scene') })
  expect(trayLabelOf(failed)).toBe('• Evening · Manual (needs attention)')
})

describe('Where an automation runs', () => {
  // Has two names, and the one the user gave is expected in the menu.
  const living = {
    ip: '192.168.77.21',
    name: 'TV',
    customName: 'Living Room',
    deviceKey: 'living',
  } as SavedTv
  const hallway = { ip: '192.168.77.22', name: 'Hallway', deviceKey: 'hallway' } as SavedTv
  // The name "Kitchen" belongs to neither saved TV. It may appear only if the key matches none of
  // them, as with "gone".
  const on = (targetDeviceKey: string) =>
    automation({ targetType: 'specific-tv', targetDeviceKey, targetTvName: 'Kitchen' })
  // Here the target is part of the action, and it has to win over the record's own "primary-tv".
  const target = (where: object) => automation({ action: action('set-brightness', { target: where }) })
  const scene = action('show-scene')

  // Walls, all TVs and scenes can run whatever is connected. A single TV, whether chosen or
  // primary, can run only while it is connected.
  test.each<[string, boolean, Automation]>([
    ['Runs on Stairs', true, target({ kind: 'wall', wallId: 'w', wallName: 'Stairs' })],
    ['Runs on a wall', true, target({ kind: 'wall', wallId: 'w' })],
    ['Runs on all TVs', true, target({ kind: 'all' })],
    ["Runs on the scene's TVs", true, automation({ action: action('sequence', { steps: [scene, scene] }) })],
    ['Target TV connected: Living Room', true, on('living')],
    ['Target TV not connected: Hallway', false, on('hallway')],
    ['Target TV unavailable: Kitchen', false, on('gone')],
    ['Primary TV not connected: Hallway', false, automation()],
  ])('The menu says: %s', (statusLabel, canRun, automation) => {
    // Compares the objects themselves, so the functions under test have to pass on the same saved
    // TV that they were given.
    const isLiving = (tv: SavedTv) => tv === living
    const primary = getPrimaryTvTrayState(hallway, isLiving)
    const state = automationTargetStatus(automation, [living, hallway], primary, isLiving)
    expect(state).toEqual({ statusLabel, canRun })
  })
})

test('The question before a run says what the automation does, and warns if it deletes art', () => {
  const ordinary = automation({ runType: 'recurring', cronExpression: '0 9 * * *' })
  expect(confirmRunDialogOptions(ordinary, 'en-US')).toMatchObject({
    message: 'Run "Evening" now?',
    detail: 'Set brightness to 7\n\nAutomation timing: Every day 9:00 AM',
  })
  // A manual automation has no timing worth showing, so the detail ends after the action.
  expect(confirmRunDialogOptions(automation())).toMatchObject({ detail: 'Set brightness to 7' })

  const dim = { type: 'set-brightness', params: { value: 7 } }
  // The flag to clear existing art turns the ordinary question into a warning. The text expected
  // below has the collection's name in small letters.
  const sync = action('sync-collection', { collectionName: 'Old Masters', clearExisting: true })
  expect(confirmRunDialogOptions(automation({ action: sync }))).toMatchObject({
    type: 'warning',
    message: 'Delete all current art on your TV?',
    detail: expect.stringMatching(/^"Evening" will sync old masters and remove everything .* be undone\.$/),
    buttons: ['Cancel', 'Delete & Run'],
  })
  // The step that deletes comes second, so a check of the first step alone would miss it.
  const last = action('sequence', { steps: [dim, sync] })
  expect(confirmRunDialogOptions(automation({ action: last })).type).toBe('warning')
})
