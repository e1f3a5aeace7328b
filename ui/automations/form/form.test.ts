// @vitest-environment jsdom
import { expect, test } from 'vitest'
import type {
  AutomationStep,
  RandomArtworkStep,
  Schedule,
  SyncCollectionStep,
} from '../../../shared/bridge/automations'
import type { UserCollection } from '../../collections/userCollection'
import {
  describeAutomationAction,
  describeFormScheduleForReview,
  describeStepForReview,
} from '../automationSummaries'
import { rebuildStep } from './currentPictures'
import {
  createAutomationFormState,
  createDefaultStep,
  isStepIncomplete,
  type AutomationFormState,
} from './formState'
import {
  buildCronExpression,
  buildScheduleRecord,
  clearingUnchosen,
  collectionsById,
  scheduleToFormState,
  withOfferedSpreads,
} from './scheduleRecord'

type SyncParams = SyncCollectionStep['params']
type RandomParams = RandomArtworkStep['params']

const form = (fields: Partial<AutomationFormState>) => ({
  ...createAutomationFormState(),
  name: 'x',
  ...fields,
})
const sea = {
  id: '7',
  name: 'Sea',
  type: 'remote',
  remoteImages: [
    { id: 'a', title: 'Waves', urls: { full: 'https://a/w.jpg' } },
    { id: 'b', title: 'No address' },
  ],
} as unknown as UserCollection
const own = {
  id: '8',
  name: 'Own',
  type: 'local',
  isLocalOnly: true,
  localArtifacts: [
    {
      id: 'c',
      assetId: 'c',
      localPath: '/c.jpg',
      isLocal: true,
      variantKey: 'frame-mat:1',
      trackAsDistinctVariant: true,
    },
  ],
} as unknown as UserCollection

test.each([
  [{ scheduleKind: 'interval', intervalMinutes: '60' }, '0 * * * *'],
  [{ scheduleKind: 'interval', intervalMinutes: '15' }, '*/15 * * * *'],
  [{ scheduleKind: 'daily', time: '07:30' }, '30 7 * * *'],
  [{ scheduleKind: 'weekly', weekdays: [], weekday: '5' }, '0 9 * * 5'],
  [{ scheduleKind: 'weekly', weekdays: ['1', '3'] }, '0 9 * * 1,3'],
] as [Partial<AutomationFormState>, string][])('%j runs by %s', (fields, cron) => {
  expect(buildCronExpression(form(fields))).toBe(cron)
})

test('A new automation changes the slideshow of the primary TV when asked', () => {
  expect(buildScheduleRecord(form({}), [])).toMatchObject({
    runType: 'manual',
    cronExpression: '',
    oneTimeAt: null,
    scheduleConfig: null,
    storageScope: 'account',
    targetType: 'primary-tv',
    action: { type: 'set-slideshow-status', params: { mode: 'shuffled', duration: '60' } },
  })
})

test('Several steps on a wall become one sequence, which stays here when one shows a picture of this computer', () => {
  const random = {
    ...createDefaultStep(),
    actionType: 'display-random-artwork',
    selectedCollectionIds: ['7', '8', 'gone'],
  } as const
  const record = buildScheduleRecord(
    form({
      extraSteps: [random as never],
      multiTarget: { kind: 'wall', wallId: 'w', wallName: 'Hall' },
      targetType: 'specific-tv',
      targetDeviceKey: 'tv',
    }),
    [sea, own],
  )
  expect(record).toMatchObject({
    storageScope: 'local',
    targetType: 'primary-tv',
    targetDeviceKey: null,
    action: {
      type: 'sequence',
      params: {
        target: { kind: 'wall', wallId: 'w' },
        steps: [
          { type: 'set-slideshow-status' },
          {
            params: {
              collectionIds: ['7', '8'],
              imagePool: [
                { title: 'Waves' },
                { assetId: 'c', variantKey: 'frame-mat:1', trackAsDistinctVariant: true },
              ],
            },
          },
        ],
      },
    },
  })
})

test('What was saved can be edited and saved again without a change', () => {
  const weekly = form({
    scheduled: true,
    runType: 'recurring',
    scheduleKind: 'weekly',
    weekdays: ['2', '4'],
    time: '21:05',
  })
  const chosen = {
    ...weekly,
    actionType: 'display-specific-artwork',
    selectedCollectionId: '7',
    selectedArtworkId: 'source-item:a',
  } as const
  for (const given of [
    weekly,
    chosen,
    form({ multiTarget: { kind: 'all' } }),
    form({ scheduled: true, runType: 'one-time' }),
  ]) {
    const record = buildScheduleRecord(given as AutomationFormState, [sea])
    expect(buildScheduleRecord(scheduleToFormState(record), [sea])).toEqual(record)
  }
})

test('An edit takes away what is chosen no more, and a picture that has left its collection stays chosen', () => {
  const artwork = { title: 'Waves', url: 'https://a/w.jpg', sourceItemId: 'a' }
  const record = {
    action: { type: 'display-specific-artwork', params: { collectionId: '7', artwork, spread: 'same' } },
  }
  const edited = scheduleToFormState(record as unknown as Partial<Schedule>)
  const { action } = buildScheduleRecord({ ...edited, spread: '' }, [{ ...sea, remoteImages: [] }])
  expect(clearingUnchosen(action!).params).toMatchObject({
    target: null,
    spread: null,
    artwork: { title: 'Waves' },
  })
})

const dune = { id: 'd', title: 'Dunes', urls: { full: 'https://a/d.jpg' } }
test.each([
  ['its pictures now', [{ ...sea, remoteImages: [dune] }], ['Dunes']],
  ['nothing of a collection that has gone', [], null],
  ['nothing of one that couldn’t be read', [{ ...sea, imagesLoadFailed: true }], null],
] as [string, UserCollection[], string[] | null][])('A run gets %s', (_, collections, titles) => {
  const syncing = form({ actionType: 'sync-collection', collectionId: '7' })
  const random = form({ actionType: 'display-random-artwork', selectedCollectionIds: ['7'] })
  const titlesOf = (list?: { title?: string | null }[]) => list?.map(({ title }) => title) ?? null
  const rebuilt = [syncing, random].map((fields) => {
    const stored = buildScheduleRecord(fields, [sea]).action as AutomationStep
    return rebuildStep(stored, collectionsById(collections))?.params as SyncParams & RandomParams
  })
  expect(titlesOf(rebuilt[0]?.remoteImages)).toEqual(titles)
  expect(titlesOf(rebuilt[1]?.imagePool)).toEqual(titles)
})

test('A slideshow that was off can be turned on again', () => {
  const off = {
    action: { type: 'set-slideshow-status', params: { mode: 'off', duration: '0' } },
  } as Partial<Schedule>
  expect(scheduleToFormState(off).slideshowDuration).toBe('60')
})

test('A spread that the target doesn’t offer becomes the usual one', () => {
  const specific = form({
    actionType: 'display-specific-artwork',
    spread: 'different',
    multiTarget: { kind: 'wall', wallId: 'w', wallName: null },
  })
  expect(withOfferedSpreads(specific).spread).toBe('split')
  expect(withOfferedSpreads({ ...specific, multiTarget: { kind: 'all' } }).spread).toBe('same')
})

test.each([
  [{ actionType: 'show-scene' }, true],
  [{ actionType: 'display-specific-artwork', selectedCollectionId: '7' }, true],
  [{ actionType: 'display-random-artwork' }, true],
  [{ actionType: 'display-random-artwork', randomSource: 'tv-tracking' }, false],
  [{ actionType: 'set-brightness' }, false],
] as const)('%j is incomplete: %s', (fields, isIncomplete) => {
  expect(isStepIncomplete({ ...createDefaultStep(), ...fields })).toBe(isIncomplete)
})

const names = new Map([['7', { name: 'Seas today' }]])
const random = (params: object) => ({ type: 'display-random-artwork', params })
test.each([
  [{ type: 'set-color-temperature', params: { value: 2 } }, 'Color tone +2'],
  [{ type: 'sync-collection', params: { collectionId: '7', collectionName: 'Sea' } }, 'Sync Seas today'],
  [{ type: 'display-specific-artwork', params: { collectionName: 'Sea' } }, 'Show artwork from Sea'],
  [
    random({ collectionNames: ['A', 'B'], repeatBehavior: 'fair-rotation' }),
    'Random artwork from 2 collections (fair rotation)',
  ],
  [random({ randomSource: 'tv-tracking' }), 'Random artwork already on your primary TV'],
  [
    {
      type: 'sequence',
      params: { steps: [{ type: 'set-brightness', params: { value: 7 } }, random({}), random({})] },
    },
    'Brightness 7 + 2 more',
  ],
])('%j reads: %s', (action, text) => {
  expect(describeAutomationAction({ action } as unknown as Schedule, names)).toBe(text)
})

test('The wizard ends with a sentence', () => {
  expect(describeStepForReview(createDefaultStep(), [], null, [], null)).toBe(
    'set slideshow to shuffled (60 min)',
  )
  expect(describeFormScheduleForReview(form({}))).toBe('when you run it,')
  expect(
    describeFormScheduleForReview(
      form({ scheduled: true, runType: 'recurring', scheduleKind: 'interval', intervalMinutes: '5' }),
    ),
  ).toBe('every 5 minutes')
  const once = { scheduled: true, runType: 'one-time', oneTimeTime: '07:00' } as const
  expect(describeFormScheduleForReview(form({ ...once, oneTimeDate: '2001-02-03' }))).toBe('right away')
})
