// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import type {
  AutomationStep,
  RandomArtworkStep,
  Automation,
  SyncCollectionStep,
} from '../../../shared/bridge/automations'
import { collectionsById, type UserCollection } from '../../collections/userCollection'
import { describeAutomationAction, describeFormTiming, describeStepsForReview } from '../automationSummaries'
import { whyActionIsIncomplete } from '../wizard/missingChoices'
import { makeArtworkSnapshot } from './makeArtworkSnapshot'
import { stepWithCurrentPictures } from './stepWithCurrentPictures'
import { createAutomationFormState, type AutomationFormState } from './formState'
import {
  buildCronExpression,
  automationFromForm,
  withNullForMissingTargetAndSpread,
  automationChangesFromForm,
  formFromAutomation,
  replaceUnavailableSpreads,
} from './formConversion'
import { createDefaultStep, withSettings, type StepFormState } from './stepFormState'
import { testCollection } from '../../collections/testCollection'

type SyncParams = SyncCollectionStep['params']
type RandomParams = RandomArtworkStep['params']

const form = (fields: Partial<AutomationFormState>): AutomationFormState => ({
  ...createAutomationFormState(),
  name: 'x',
  ...fields,
})
const step = (type: AutomationStep['type'], settings: object = {}, spread: StepFormState['spread'] = '') =>
  withSettings({ ...createDefaultStep(), type, spread }, settings)
const context = (...collections: UserCollection[]) => ({ collections: collectionsById(collections) })
const wall = { kind: 'wall', wallId: 'w', wallName: 'Hall' } as const

const sea = testCollection({
  id: '7',
  name: 'Sea',
  type: 'remote',
  remoteImages: [
    { id: 'a', original: null, title: 'Waves', urls: { full: 'https://a/w.jpg' } },
    { id: 'b', original: null, title: 'No address' },
  ],
})
const own = testCollection({
  id: '8',
  name: 'Own',
  type: 'local',
  isLocalOnly: true,
  localArtifacts: [
    {
      id: 'c',
      original: null,
      assetId: 'c',
      localPath: '/c.jpg',
      variantKey: 'frame-mat:1',
      trackAsDistinctVariant: true,
    },
  ],
})

test.each([
  [{ scheduleKind: 'interval', intervalMinutes: '60' }, '0 * * * *'],
  [{ scheduleKind: 'interval', intervalMinutes: '15' }, '*/15 * * * *'],
  [{ scheduleKind: 'daily', time: '07:30' }, '30 7 * * *'],
  [{ scheduleKind: 'weekly', weekdays: [], weekday: '5' }, '0 9 * * 5'],
  [{ scheduleKind: 'weekly', weekdays: ['1', '3'] }, '0 9 * * 1,3'],
] as [Partial<AutomationFormState>, string][])('the cron expression for %j is %s', (fields, cron) => {
  expect(buildCronExpression(form(fields))).toBe(cron)
})

test('a new automation runs by hand, and changes the slideshow of the primary TV', () => {
  expect(automationFromForm(form({}), context())).toMatchObject({
    runType: 'manual',
    cronExpression: '',
    oneTimeAt: null,
    scheduleConfig: null,
    storageScope: 'account',
    targetType: 'primary-tv',
    action: { type: 'set-slideshow-status', params: { mode: 'shuffled', duration: '60' } },
  })
})

test('a new automation has the time zone in which the computer is now, also after a journey', () => {
  vi.stubEnv('TZ', 'Asia/Tokyo')
  expect(createAutomationFormState().timezone).toBe('Asia/Tokyo')
  vi.unstubAllEnvs()
})

test('several steps are stored as one sequence, which stays on this computer if a picture is only here', () => {
  const random = step('display-random-artwork', { collectionIds: ['7', '8', 'gone'] })
  const record = automationFromForm(
    form({
      steps: [createDefaultStep(), random],
      multiTarget: wall,
      targetType: 'specific-tv',
      targetDeviceKey: 'tv',
    }),
    context(sea, own),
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

const waves = makeArtworkSnapshot(sea.remoteImages[0]!, sea)

test('a stored automation that is opened and saved again stays as it was', () => {
  const weekly = form({
    scheduled: true,
    runType: 'recurring',
    scheduleKind: 'weekly',
    weekdays: ['2', '4'],
    time: '21:05',
  })
  for (const given of [
    weekly,
    form({ multiTarget: { kind: 'all' } }),
    form({ scheduled: true, runType: 'one-time' }),
    form({
      steps: [
        step('set-brightness', { value: 7 }),
        step('set-color-temperature', { value: -2 }),
        step('set-slideshow-status', { mode: 'off' }),
        step('display-specific-artwork', { collectionId: '7', artwork: waves }, 'same'),
        step('display-random-artwork', { collectionIds: ['7'], repeatBehavior: 'fair-rotation' }),
        step('display-random-artwork', { randomSource: 'tv-tracking' }),
        step('sync-collection', { collectionId: '7', clearExisting: true }),
        step('show-scene', { sceneId: 's', sceneName: 'Winter' }),
      ],
    }),
  ]) {
    const record = automationFromForm(given, context(sea))
    expect(automationFromForm(formFromAutomation(record), context(sea))).toEqual(record)
  }
})

test('an edit removes the old spread, and keeps a chosen picture that has left its collection', () => {
  const record = {
    action: {
      type: 'display-specific-artwork',
      params: { collectionId: '7', artwork: waves, spread: 'same' },
    },
  }
  const { steps, ...edited } = formFromAutomation(record as unknown as Partial<Automation>)
  const { action } = automationFromForm(
    { ...edited, steps: [{ ...steps[0]!, spread: '' }] },
    context({ ...sea, remoteImages: [] }),
  )
  expect(withNullForMissingTargetAndSpread(action!).params).toMatchObject({
    target: null,
    spread: null,
    artwork: { title: 'Waves' },
  })
})

const dune = { id: 'd', title: 'Dunes', urls: { full: 'https://a/d.jpg' } }
test.each([
  ['the current pictures of its collections', [{ ...sea, remoteImages: [dune] }], ['Dunes']],
  ['no new pictures if all collections were deleted', [], null],
  ['no new pictures if a collection couldn’t be loaded', [{ ...sea, imagesLoadFailed: true }], null],
] as [string, UserCollection[], string[] | null][])(
  'a step that is rebuilt for a run has %s',
  (_, collections, titles) => {
    const syncing = step('sync-collection', { collectionId: '7' })
    const random = step('display-random-artwork', { collectionIds: ['7'] })
    const titlesOf = (list?: { title?: string | null }[]) => list?.map(({ title }) => title) ?? null
    const rebuilt = [syncing, random].map((one) => {
      const stored = automationFromForm(form({ steps: [one] }), context(sea)).action as AutomationStep
      return stepWithCurrentPictures(stored, collectionsById(collections))?.params as SyncParams &
        RandomParams
    })
    expect(titlesOf(rebuilt[0]?.remoteImages)).toEqual(titles)
    expect(titlesOf(rebuilt[1]?.imagePool)).toEqual(titles)
  },
)

test('a slideshow that was off can be turned on again', () => {
  const off = { action: { type: 'set-slideshow-status', params: { mode: 'off', duration: '0' } } } as const
  const { steps } = formFromAutomation(off)
  const on = form({ steps: [withSettings(steps[0]!, { mode: 'shuffled' })] })
  expect(automationFromForm(on, context()).action?.params).toEqual({ mode: 'shuffled', duration: '60' })
})

test('a spread that the target doesn’t offer is replaced by the default', () => {
  const specific = form({ steps: [step('display-specific-artwork', {}, 'different')], multiTarget: wall })
  expect(replaceUnavailableSpreads(specific).steps[0]!.spread).toBe('split')
  expect(replaceUnavailableSpreads({ ...specific, multiTarget: { kind: 'all' } }).steps[0]!.spread).toBe(
    'same',
  )
})

test('the settings of a step’s type are kept while the user tries another type', () => {
  const bright = step('set-brightness', { value: 9 })
  const tried = withSettings({ ...bright, type: 'set-color-temperature' }, { value: 1 })
  const { action } = automationFromForm(form({ steps: [{ ...tried, type: 'set-brightness' }] }), context())
  expect(action).toEqual({ type: 'set-brightness', params: { value: 9 } })
})

test.each([
  ['show-scene', {}, 'Scene automations must include a scene'],
  ['display-specific-artwork', { collectionId: '7' }, 'Choose the artwork to display'],
  ['display-random-artwork', {}, 'Choose at least one collection'],
  ['display-random-artwork', { collectionIds: ['7'] }, null],
  ['display-random-artwork', { collectionIds: ['9'] }, 'Choose collections that have saved artwork'],
  ['display-random-artwork', { randomSource: 'tv-tracking' }, null],
  ['set-brightness', {}, null],
] as const)('what the wizard says is missing in the step %s with %j: %s', (type, settings, missing) => {
  const empty = { ...sea, id: '9', remoteImages: [] }
  expect(whyActionIsIncomplete([step(type, settings)], 0, collectionsById([sea, empty]))).toBe(missing)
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
])('%j is described as: %s', (action, text) => {
  expect(describeAutomationAction({ action } as unknown as Automation, names)).toBe(text)
})

test('the last sentence of the wizard says what the automation does and when', () => {
  expect(describeStepsForReview([createDefaultStep()], context())).toBe('set slideshow to shuffled (60 min)')
  expect(describeFormTiming(form({}))).toBe('when you run it,')
  expect(
    describeFormTiming(
      form({ scheduled: true, runType: 'recurring', scheduleKind: 'interval', intervalMinutes: '5' }),
    ),
  ).toBe('every 5 minutes')
  const once = { scheduled: true, runType: 'one-time', oneTimeTime: '07:00' } as const
  const past = form({ ...once, oneTimeDate: '2001-02-03' })
  expect(describeFormTiming(past)).toBe('right away')
  const stored = automationFromForm(past, context()) as Automation
  expect(describeFormTiming(past, stored)).toMatch(/^once on /)
  expect(describeFormTiming({ ...past, oneTimeDate: '2001-02-04' }, stored)).toBe('right away')
})

test('an edit keeps a step that only newer versions of Orvella know', () => {
  const unknown = { type: 'new', params: { value: 7 } }
  const params = { steps: [{ type: 'set-brightness', params: { value: 1 } }, unknown] }
  const { steps, ...edited } = formFromAutomation({ action: { type: 'sequence', params } as never })
  const brighter = { ...edited, steps: [withSettings(steps[0]!, { value: 9 }), steps[1]!] }
  expect(automationFromForm(brighter, context()).action).toMatchObject({
    params: { steps: [{ params: { value: 9 } }, unknown] },
  })
})

test('an edit changes only what the user has changed in the form', () => {
  const daily = form({ scheduled: true, runType: 'recurring', time: '09:00' })
  const stored = { ...automationFromForm(daily, context()), timezone: 'Pacific/Apia' }
  const before = formFromAutomation(stored)
  expect(automationChangesFromForm({ ...before, name: 'y' }, before, context())).toEqual({ name: 'y' })
  const bright = { ...before, steps: [step('set-brightness', { value: 7 })] }
  expect(Object.keys(automationChangesFromForm(bright, before, context()))).toEqual(['action'])
})

test('without the account, an edit keeps the collections that couldn’t be loaded', () => {
  const both = step('display-random-artwork', { collectionIds: ['7', '8'] })
  const { action } = automationFromForm(form({ steps: [both] }), context(sea, own))
  const { steps } = formFromAutomation({ action })
  const offline = { ...context(own), isIncomplete: true }
  const edited = form({ steps: [withSettings(steps[0]!, { repeatBehavior: 'fair-rotation' })] })
  expect(automationFromForm(edited, offline).action?.params).toMatchObject({
    collectionIds: ['8', '7'],
    collectionNames: ['Own', 'Sea'],
    imagePool: [{ assetId: 'c' }, { title: 'Waves' }],
  })
  expect(whyActionIsIncomplete(steps, 0, offline.collections, { isIncomplete: true })).toBeNull()
})

const photo = { assetId: 'x', localPath: '/x' }

test('an automation can be edited although its photo was removed from the collection', () => {
  const chosen = step('display-specific-artwork', { collectionId: '8', artwork: photo })
  expect(whyActionIsIncomplete([chosen], 0, context(own).collections)).toBeNull()
})

test.each([
  ['a photo of a deleted collection', 'display-specific-artwork', { collectionId: '9', artwork: photo }],
  ['a scene that was deleted', 'show-scene', { sceneId: 'gone', sceneName: 'Winter' }],
  ['a collection that was deleted on another computer', 'sync-collection', { collectionId: '7' }],
] as const)('the wizard asks for another choice instead of %s', (_, type, settings) => {
  const chosen = step(type, { collectionId: '8', ...settings })
  const collections = collectionsById([own, { ...sea, missingFromAccount: 'deleted' }])
  expect(whyActionIsIncomplete([chosen], 0, collections, { scenes: [] })).not.toBeNull()
})
