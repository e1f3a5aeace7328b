import { getArtworkStableId } from '../../../shared/artworkStableId'
import { SEQUENCE_ACTION, stepsOf } from '../../../shared/automationActions'
import { parseCronExpression } from '../../../shared/automationTiming'
import type {
  ArtworkSnapshot,
  AutomationStep,
  AutomationTarget,
  Schedule,
  ScheduleAction,
  ScheduleConfig,
} from '../../../shared/bridge/automations'
import type { Orientation } from '../../../shared/bridge/pictures'
import type { SlideshowMode } from '../../../shared/bridge/tv'
import { getCollectionDisplayImages } from '../../collections/collectionDisplayImages'
import { defaultCollection } from '../../collections/libraryRecords'
import type { UserCollection } from '../../collections/userCollection'
import { automationRunType } from '../automationRunType'
import {
  buildImagePool,
  isLocalSnapshot,
  makeArtworkSnapshot,
  normalizeSyncRemoteImage,
} from './artworkSnapshots'
import {
  allSteps,
  createAutomationFormState,
  formatLocalDate,
  formatLocalTime,
  oneTimeIsoFromForm,
  pickStepFields,
  spreadsOffered,
  type AutomationFormState,
  type StepFields,
} from './formState'

export const automationTimeZone: string =
  new Intl.DateTimeFormat().resolvedOptions().timeZone || 'America/New_York'

interface RecordOptions {
  orientationMode?: Orientation
}

type Collections = ReadonlyMap<string, UserCollection>

export const collectionsById = (collections: readonly UserCollection[]): Collections =>
  new Map(collections.map((collection) => [String(collection.id), collection]))

/** What the host stores of a form. It adds the id, the owner and how the runs went. */
export function buildScheduleRecord(
  form: AutomationFormState,
  collections: readonly UserCollection[],
  options: RecordOptions = {},
): Partial<Schedule> {
  const { scheduled, runType, multiTarget, targetDeviceKey, targetTvName, primaryTvName } = form
  const byId = collectionsById(collections)
  const steps = allSteps(form).map((step) => buildAutomationStep({ ...step, primaryTvName }, byId, options))
  const action: ScheduleAction = steps.length === 1 ? steps[0]! : { type: SEQUENCE_ACTION, params: { steps } }
  const target = targetOf(multiTarget)
  const isOneTv = !target && form.targetType === 'specific-tv'
  return {
    name: form.name.trim(),
    enabled: form.enabled,
    scheduled: Boolean(scheduled),
    runType: scheduled ? runType : 'manual',
    cronExpression: scheduled && runType === 'recurring' ? buildCronExpression(form) : '',
    oneTimeAt: scheduled && runType === 'one-time' ? oneTimeIsoFromForm(form) : null,
    timezone: automationTimeZone,
    targetType: isOneTv ? 'specific-tv' : 'primary-tv',
    targetDeviceKey: (isOneTv && targetDeviceKey) || null,
    targetTvName: (isOneTv && targetTvName) || null,
    action: (target ? { ...action, params: { ...action.params, target } } : action) as ScheduleAction,
    storageScope: recordStorageScope(action),
    scheduleConfig: scheduleConfigOf(form),
  }
}

const targetOf = (target: AutomationTarget | null): AutomationTarget | null =>
  target?.kind === 'wall'
    ? target.wallId
      ? { kind: 'wall', wallId: target.wallId, wallName: target.wallName || null }
      : null
    : target

const daysOf = ({ weekdays, weekday }: Pick<AutomationFormState, 'weekday' | 'weekdays'>): string[] =>
  weekdays.length > 0 ? weekdays : [weekday || '1']

function scheduleConfigOf(form: AutomationFormState): ScheduleConfig | null {
  const { scheduled, runType, time, weekday, oneTimeDate, oneTimeTime } = form
  if (!scheduled || runType === 'manual') return null
  if (runType === 'one-time') return { scheduleKind: 'one-time', date: oneTimeDate, time: oneTimeTime }
  const scheduleKind = form.scheduleKind === 'one-time' ? 'daily' : form.scheduleKind
  const interval = scheduleKind === 'interval' && { intervalMinutes: form.intervalMinutes || '60' }
  return { scheduleKind, ...interval, time, weekday, weekdays: daysOf(form) }
}

export function buildCronExpression(
  form: Pick<AutomationFormState, 'scheduleKind' | 'intervalMinutes' | 'time' | 'weekday' | 'weekdays'>,
): string {
  const [hour = 0, minute = 0] = (form.time || '09:00').split(':').map((part) => parseInt(part, 10) || 0)
  const interval = form.intervalMinutes || '60'
  if (form.scheduleKind === 'hourly') return '0 * * * *'
  if (form.scheduleKind === 'interval') return interval === '60' ? '0 * * * *' : `*/${interval} * * * *`
  const days = form.scheduleKind === 'weekly' ? daysOf(form).join(',') : '*'
  return `${minute} ${hour} * * ${days}`
}

/** The host lays an edit over what is stored: null takes away a target or a spread that is chosen no more. */
export const clearingUnchosen = (action: ScheduleAction): ScheduleAction =>
  ({ ...action, params: { target: null, spread: null, ...action.params } }) as ScheduleAction

export function buildAutomationStep(
  step: StepFields & { primaryTvName?: string | null },
  collections: Collections,
  { orientationMode = 'landscape' }: RecordOptions = {},
): AutomationStep {
  const spread = step.spread && { spread: step.spread }
  switch (step.actionType) {
    case 'show-scene':
      return {
        type: 'show-scene',
        params: { sceneId: step.sceneId, sceneName: step.sceneName || null },
      }
    case 'set-slideshow-status': {
      const mode = step.slideshowMode as SlideshowMode
      const duration = mode === 'off' ? '0' : step.slideshowDuration
      return { type: 'set-slideshow-status', params: { mode, duration } }
    }
    case 'set-brightness':
      return { type: 'set-brightness', params: { value: parseInt(step.brightness, 10) } }
    case 'set-color-temperature':
      return { type: 'set-color-temperature', params: { value: parseInt(step.colorTemperature, 10) } }
    case 'display-specific-artwork': {
      const collection = collections.get(step.selectedCollectionId)
      const artwork = artworkOf(step, collection)
      return {
        type: 'display-specific-artwork',
        params: {
          collectionId: step.selectedCollectionId,
          collectionName: collection?.name || artwork?.collectionName || null,
          // The host refuses a step without one.
          artwork: artwork as ArtworkSnapshot,
          ...spread,
        },
      }
    }
    case 'display-random-artwork': {
      const repeatBehavior = step.repeatBehavior === 'fair-rotation' ? 'fair-rotation' : 'allow-repeat'
      if (step.randomSource === 'tv-tracking') {
        const tvName = step.primaryTvName || null
        return {
          type: 'display-random-artwork',
          params: { randomSource: 'tv-tracking', tvName, repeatBehavior },
        }
      }
      const chosen = step.selectedCollectionIds.flatMap((id) => collections.get(id) ?? [])
      return {
        type: 'display-random-artwork',
        params: {
          randomSource: 'collections',
          collectionIds: chosen.map(({ id }) => String(id)),
          collectionNames: chosen.flatMap(({ name }) => name || []),
          imagePool: buildImagePool(chosen),
          repeatBehavior,
          ...spread,
        },
      }
    }
    case 'sync-collection': {
      const collection = collections.get(step.collectionId)
      return {
        type: 'sync-collection',
        params: {
          collectionId: step.collectionId,
          collectionName: collection?.name || null,
          collectionType: collection?.type || 'remote',
          collectionEmoji: collection?.emoji || defaultCollection.emoji,
          collectionColor: collection?.color || defaultCollection.color,
          remoteImages: (collection?.remoteImages ?? collection?.images ?? []).map(normalizeSyncRemoteImage),
          clearExisting: Boolean(step.clearExisting),
          orientationMode,
        },
      }
    }
    default:
      return { type: step.actionType, params: {} } as unknown as AutomationStep
  }
}

/** The picture that a step names, from its collection or as it was when it was chosen. */
export function artworkOf(
  { selectedArtworkId, selectedArtworkSnapshot }: StepFields,
  collection: UserCollection | undefined,
): ArtworkSnapshot | null {
  const image = getCollectionDisplayImages(collection).find(
    (one) => getArtworkStableId(makeArtworkSnapshot(one, collection)) === selectedArtworkId,
  )
  const chosen = image ?? selectedArtworkSnapshot
  return chosen && makeArtworkSnapshot(chosen as never, collection)
}

/** A picture of this computer keeps its automation here. */
function stepStorageScope(step: AutomationStep): Schedule['storageScope'] {
  const isLocal =
    (step.type === 'display-specific-artwork' && isLocalSnapshot(step.params.artwork)) ||
    (step.type === 'display-random-artwork' && step.params.imagePool?.some(isLocalSnapshot))
  return isLocal ? 'local' : 'account'
}

export const recordStorageScope = (action: ScheduleAction): Schedule['storageScope'] =>
  stepsOf(action).some((step) => stepStorageScope(step) === 'local') ? 'local' : 'account'

export function readMultiTarget({ action }: Pick<Schedule, 'action'>): AutomationTarget | null {
  const target = action?.params?.target
  if (target?.kind === 'wall' && target.wallId) {
    return { kind: 'wall', wallId: String(target.wallId), wallName: target.wallName || null }
  }
  return target?.kind === 'all' ? { kind: 'all' } : null
}

/** A stored automation, ready to be edited. */
export function scheduleToFormState(record: Partial<Schedule>): AutomationFormState {
  const defaults = createAutomationFormState()
  const timing = record.scheduleConfig ?? parseCronExpression(record.cronExpression)
  const [first, ...more] = stepsOf(record.action)
  const runType = automationRunType(record)
  const isHourly = timing.scheduleKind === 'hourly'
  const recurring = timing.scheduleKind === 'one-time' ? null : timing
  const weekday = String(recurring?.weekday || defaults.weekday)
  const moment = new Date(record.oneTimeAt ?? '')
  const isMoment = !Number.isNaN(moment.getTime())
  return {
    ...defaults,
    ...stepToFields(first ?? record.action, defaults),
    name: record.name || '',
    enabled: record.enabled !== false,
    scheduled: typeof record.scheduled === 'boolean' ? record.scheduled : runType !== 'manual',
    runType,
    scheduleKind: isHourly ? 'interval' : timing.scheduleKind || defaults.scheduleKind,
    intervalMinutes: isHourly ? '60' : String(recurring?.intervalMinutes || defaults.intervalMinutes),
    time: timing.time || defaults.time,
    weekday,
    weekdays: recurring?.weekdays?.length ? recurring.weekdays.map(String) : [weekday],
    oneTimeDate: isMoment ? formatLocalDate(moment) : defaults.oneTimeDate,
    oneTimeTime: isMoment ? formatLocalTime(moment) : defaults.oneTimeTime,
    targetType: record.targetType === 'specific-tv' ? 'specific-tv' : 'primary-tv',
    targetDeviceKey: record.targetDeviceKey || '',
    targetTvName: record.targetTvName || null,
    multiTarget: record.action ? readMultiTarget({ action: record.action }) : null,
    extraSteps: more.map((step) => pickStepFields(stepToFields(step, defaults))),
  }
}

/** Any record's parameters, as far as they are there. */
type StoredParams = Partial<{
  [name: string]: unknown
  artwork: ArtworkSnapshot
  collectionIds: unknown[]
}>

function stepToFields(step: ScheduleAction | undefined, defaults: StepFields): StepFields {
  const params = (step?.params ?? {}) as unknown as StoredParams
  const text = (name: string, fallback = '') => (params[name] ? String(params[name]) : fallback)
  const value = (fallback: string) => (params.value == null ? fallback : String(params.value))
  const { artwork, spread } = params
  return {
    actionType: step?.type || defaults.actionType,
    brightness: value(defaults.brightness),
    colorTemperature: value(defaults.colorTemperature),
    slideshowMode: text('mode', defaults.slideshowMode),
    // "0" belongs to a slideshow that is off; turned on again, it would stay so.
    slideshowDuration: text('duration') === '0' ? '60' : text('duration', defaults.slideshowDuration),
    randomSource: text('randomSource', defaults.randomSource),
    repeatBehavior: params.repeatBehavior === 'fair-rotation' ? 'fair-rotation' : 'allow-repeat',
    collectionId: text('collectionId'),
    selectedCollectionId: text('collectionId'),
    selectedCollectionIds: Array.isArray(params.collectionIds) ? params.collectionIds.map(String) : [],
    selectedArtworkId: getArtworkStableId(artwork),
    selectedArtworkSnapshot: artwork ?? null,
    clearExisting: Boolean(params.clearExisting),
    sceneId: text('sceneId'),
    sceneName: text('sceneName'),
    spread: spread === 'split' || spread === 'same' || spread === 'different' ? spread : '',
  }
}

/** Spreads that the target doesn't offer become its usual one, as the wizard shows it. */
export function withOfferedSpreads(form: AutomationFormState): AutomationFormState {
  if (!form.multiTarget) return form
  const corrected = <T extends StepFields>(step: T): T => {
    const offered = spreadsOffered(step, form.multiTarget)
    return step.spread && offered[0] && !offered.includes(step.spread)
      ? { ...step, spread: offered[0] }
      : step
  }
  return { ...corrected(form), extraSteps: form.extraSteps.map(corrected) }
}
