import { expect, test } from 'vitest'
import { getArtworkStableId } from '../../shared/automations/automationPictures'
import { testStore } from '../storage/testStore'
import { pickNextInCycle, PictureCycles, type PictureCycle } from './steps/pictureCycles'
import { getSystemTimezone, normalizeAutomation } from './records/automationRecord'
import { assertValidAutomation } from './records/automationValidation'
import { normalizeSchedulerState } from './records/schedulerState'
import { describeShortfall } from './steps/shortfalls'

test('An empty record becomes a manual automation without an action', () => {
  expect(normalizeAutomation({})).toMatchObject({
    id: expect.stringMatching(/^[0-9a-f-]{36}$/),
    name: 'Untitled Automation',
    enabled: true,
    scheduled: false,
    runType: 'manual',
    timezone: getSystemTimezone(),
    targetType: 'primary-tv',
    action: { type: '', params: {} },
    storageScope: 'account',
    lastRunAt: null,
  })
})

test.each([
  [
    { scheduled: false, runType: 'recurring', cronExpression: '0 * * * *' },
    { runType: 'manual', cronExpression: '0 * * * *' },
  ],
  [{ oneTimeAt: '2026-05-04T07:00:00Z' }, { runType: 'one-time', scheduled: true }],
  [{ cronExpression: ' 0 8 * * * ' }, { runType: 'recurring', cronExpression: '0 8 * * *' }],
  [{ enabled: null }, { enabled: true }],
  [{ timezone: ' Europe/Berlin ' }, { timezone: 'Europe/Berlin' }],
  [{ timezone: 'Mars/Base' }, { timezone: getSystemTimezone() }],
  [{ targetType: 'wall' }, { targetType: 'primary-tv' }],
  [
    { action: { type: 'display-specific-artwork', params: { artwork: { localPath: '/sea.jpg' } } } },
    { storageScope: 'local' },
  ],
])('%j is read as %j', (given, read) => {
  expect(normalizeAutomation(given)).toMatchObject(read)
})

test('Local automations of earlier versions move out of their user’s list, and broken records are left out', () => {
  const own = { id: 'own', storageScope: 'local', updatedAt: '2026-01-02T00:00:00Z', name: 'newer' }
  const state = normalizeSchedulerState({
    deviceSchedules: [{ id: 'own', updatedAt: '2026-01-01T00:00:00Z' }, null, 7],
    users: {
      ' anna ': { schedules: [own, 'odd', { id: 'hers', storageScope: 'account' }] },
      ' ': { schedules: [own] },
    },
  })
  expect(state.deviceSchedules).toMatchObject([{ id: 'own', name: 'newer', ownerUserId: null }])
  expect(Object.keys(state.users)).toEqual(['anna'])
  expect(state.users.anna!.schedules).toMatchObject([{ id: 'hers', ownerUserId: 'anna' }])
  expect(normalizeSchedulerState(state)).toEqual(state)
})

const art = { urls: { thumb: 'https://a/b' } }
const sequence = (...steps: unknown[]) => ({ type: 'sequence', params: { steps } })
const brightness = (value: unknown) => ({ type: 'set-brightness', params: { value } })
const random = (params: object) => ({
  type: 'display-random-artwork',
  params: { collectionIds: ['a'], imagePool: [art], ...params },
})

test.each([
  [{ action: brightness('') }, null],
  [{ action: brightness(10.5) }, 'Brightness automations must use a value between 0 and 10'],
  [{ action: brightness(undefined) }, 'Brightness automations must use a value between 0 and 10'],
  [{ action: { type: 'toString', params: {} } }, 'Unsupported automation action'],
  [{ action: sequence() }, 'Unsupported automation action'],
  [{ action: sequence(brightness(1), sequence(brightness(1))) }, 'Unsupported automation action'],
  [
    { action: sequence(brightness(1), brightness(11)) },
    'Brightness automations must use a value between 0 and 10',
  ],
  [{ action: random({}) }, null],
  [
    { action: random({ repeatBehavior: null }) },
    'Random artwork automations must use allow-repeat or fair-rotation',
  ],
  [
    { action: random({ imagePool: [art, { url: ' ' }] }) },
    'Random artwork automations must include valid artwork snapshots',
  ],
  [{ action: { type: 'display-random-artwork', params: { randomSource: 'tv-tracking' } } }, null],
  [{ runType: 'recurring', cronExpression: '@daily' }, 'Automation must include a valid timing rule'],
  [{ runType: 'recurring', cronExpression: '*/20 * * * *' }, null],
  [{ runType: 'one-time', oneTimeAt: 'soon' }, 'One-time automations must include a valid date and time'],
  [{ targetType: 'specific-tv' }, 'Specific TV automations must include a target TV'],
])('The error for %j is: %s', (given, message) => {
  const check = () =>
    assertValidAutomation(normalizeAutomation({ name: 'x', action: brightness(1), ...given }))
  if (message) expect(check).toThrow(message)
  else expect(check).not.toThrow()
})

/**
 * Picks a picture for each string in `pools`, one after another. The letters of a string are the pictures that exist at
 * that moment.
 */
function pickFromEach(pools: string[], state?: PictureCycle): { shown: string; state: PictureCycle } {
  let shown = ''
  for (const pool of pools) {
    const { chosenId, nextState } = pickNextInCycle([...pool], state)
    state = nextState
    shown += chosenId
  }
  return { shown, state: state! }
}

test('Fair rotation shows each picture once before any repeats, and none twice in a row', () => {
  for (let i = 0; i < 50; i++) {
    const { shown } = pickFromEach(Array<string>(9).fill('ABC'))
    for (const cycle of [shown.slice(0, 3), shown.slice(3, 6), shown.slice(6)]) {
      expect([...cycle].sort().join('')).toBe('ABC')
    }
    expect(shown).not.toMatch(/(.)\1/)
  }
})

test.each(['AB', 'ABC', 'ABCD', 'ABCDE'])(
  'Two TVs share one fair rotation of %s, and neither gets the same picture twice in a row',
  async (pictures) => {
    const cycles = new PictureCycles(testStore())
    const shown: string[][] = []
    for (let run = 0; run < 30; run++) {
      shown.push(await cycles.pickNextForTvs('id', [...pictures], (one) => one, ['left', 'right']))
    }
    const counts = [...pictures].map((one) => shown.flat().filter((other) => other === one).length)
    expect(new Set(counts)).toEqual(new Set([60 / pictures.length]))
    for (const tv of [0, 1]) expect(shown.map((run) => run[tv]).join('')).not.toMatch(/(.)\1/)
  },
)

test('With fair rotation, three TVs never get the same picture at once, also when a new cycle begins', async () => {
  const cycles = new PictureCycles(testStore())
  const shown: string[] = []
  for (let run = 0; run < 40; run++) {
    const picks = await cycles.pickNextForTvs('id', [...'ABCD'], (one) => one, ['left', 'middle', 'right'])
    expect(new Set(picks).size).toBe(3)
    shown.push(...picks)
  }
  for (const one of 'ABCD') expect(shown.filter((other) => other === one)).toHaveLength(30)
})

test('Fair rotation neither skips nor repeats a picture when others are added or removed', () => {
  const state = { order: ['A', 'B', 'C', 'D'], cursor: 2, lastShownId: 'B' }
  expect(pickFromEach(['BCD', 'BCD'], state).shown).toBe('CD')
  expect(pickFromEach(['ABD'], state).shown).toBe('D')
  expect(pickFromEach(['ABCDE', 'ABCDE', 'ABCDE'], state).shown).toBe('CDE')
  expect(pickFromEach(['A', 'A']).shown).toBe('AA')
})

test.each([
  [{ assetId: '1', localPath: '/a' }, 'asset:1'],
  [{ remoteImageId: '42', source: 'remote' }, 'remote:42'],
  [{ remoteImageId: '42', source: 'met' }, 'remote:42 (met)'],
  [{ urls: { raw: 'r' } }, ''],
  [{ urls: { regular: 'r', thumb: 't' } }, 'urls-regular:r'],
  [null, ''],
])('The stable id of %j is %j', (artwork, id) => {
  expect(getArtworkStableId(artwork)).toBe(id)
})

test('The text about a run names each TV that failed, and says why in words for the user', () => {
  const selectedTVs = ['Salon', 'Hallway', 'Study'].map((name) => ({ deviceKey: name, name }))
  const host = { settings: { current: () => ({ tv: { selectedTVs } }) } } as never
  const text = describeShortfall(host, { targetTvName: null }, [
    { tvKey: 'Salon', success: true },
    { tvKey: 'Hallway', success: false, error: 'Not connected to TV' },
    { tvKey: 'Study', success: false, error: 'Error: The TV is full.' },
    { tvKey: 'a TV that was sold', success: false, offline: true },
  ])
  expect(text).toBe('Hallway: not connected. Study: The TV is full. One of its TVs was removed from Orvella.')
})

test('A successful run on the primary TV says nothing about a removed TV whose key is still in the record', () => {
  const tv = { selectedTVs: [{ deviceKey: 'Salon', name: 'Salon' }], primaryTvKey: 'Salon' }
  const host = { settings: { current: () => ({ tv }) } } as never
  const describe = (result: unknown) =>
    describeShortfall(host, { targetTvName: 'Salon' }, [
      { tvKey: 'a TV that was sold', success: true, result },
    ])
  expect(describe({})).toBeNull()
  expect(describe({ reason: 'tv-off' })).toBe('Salon was off.')
})
