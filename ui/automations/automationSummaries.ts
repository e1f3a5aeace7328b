import { readTarget, SCENE_ACTION, SEQUENCE_ACTION, stepsOf } from '../../shared/automationActions'
import type { AutomationStep, Schedule } from '../../shared/bridge/automations'
import {
  formatDateTimeLabel,
  formatTimeLabel,
  intervalLabel,
  parseCronExpression,
  weekdaysLabel,
} from '../../shared/automationTiming'
import type { UserCollection } from '../collections/userCollection'
import { tvDisplayName, tvKeyOf, type WindowTv } from '../window/savedTvs'
import { oneTimeIsoFromForm, type AutomationFormState, type StepFields } from './form/formState'

const pills: Record<string, { color: string; label: string }> = {
  'show-scene': { color: '#c4b5fd', label: 'Scene' },
  sequence: { color: '#f0abfc', label: 'Steps' },
  'set-slideshow-status': { color: '#5e9fff', label: 'Slideshow' },
  'set-brightness': { color: '#ffb020', label: 'Brightness' },
  'set-color-temperature': { color: '#ff7a59', label: 'Color Tone' },
  'display-specific-artwork': { color: '#7dd3fc', label: 'Specific Artwork' },
  'display-random-artwork': { color: '#6ee7b7', label: 'Random Artwork' },
  'sync-collection': { color: '#4ecdc4', label: 'Collection Sync' },
}

/** The colour that marks a kind of action wherever an automation is listed, and its name. */
export const automationActionPill = ({ action }: Pick<Schedule, 'action'>) =>
  pills[action?.type] ?? { color: '#7b8ba3', label: 'Automation' }

/** When an automation runs, in a few words. */
export function describeAutomationSchedule(
  record: Pick<
    Schedule,
    'runType' | 'scheduled' | 'oneTimeAt' | 'completedAt' | 'scheduleConfig' | 'cronExpression'
  >,
): string {
  const runType = record.runType || (record.oneTimeAt ? 'one-time' : 'recurring')
  if (runType === 'manual' || record.scheduled === false) return 'Manual'
  if (runType === 'one-time') {
    return record.completedAt ? 'Completed' : formatDateTimeLabel(record.oneTimeAt) || 'One time'
  }
  const timing = record.scheduleConfig ?? parseCronExpression(record.cronExpression)
  switch (timing.scheduleKind) {
    case 'interval':
      return intervalLabel(timing.intervalMinutes)
    case 'hourly':
      return 'Every hour'
    case 'weekly':
      return `${weekdaysLabel(timing)} at ${formatTimeLabel(timing.time)}`
    case 'daily':
      return `Every day at ${formatTimeLabel(timing.time)}`
    default:
      return record.cronExpression
  }
}

interface HasName {
  name: string
}

type CollectionNames = ReadonlyMap<string, HasName>

/** Where a stored automation runs. */
export function describeAutomationTarget(
  record: Pick<Schedule, 'action' | 'targetType' | 'targetDeviceKey' | 'targetTvName'>,
  savedTvs: readonly WindowTv[],
  walls: readonly (HasName & { id: string })[],
): string {
  const steps = stepsOf(record.action)
  if (steps.length > 0 && steps.every(({ type }) => type === SCENE_ACTION)) return "The scene's TVs"
  const target = readTarget(record)
  if (target.kind === 'wall') {
    return walls.find(({ id }) => id === target.wallId)?.name || target.wallName || 'Unavailable wall'
  }
  if (target.kind === 'all') return 'All TVs'
  if (record.targetType !== 'specific-tv') return 'Primary TV'
  const tv = savedTvs.find((saved) => tvKeyOf(saved) === record.targetDeviceKey)
  return tv ? tvDisplayName(tv) : record.targetTvName || 'Unavailable TV'
}

const signed = (value: unknown) => (Number(value) > 0 ? `+${String(value)}` : String(value))

/** What a stored automation does. */
export function describeAutomationAction(
  { action }: Pick<Schedule, 'action'>,
  collections: CollectionNames,
): string {
  const [first, ...more] = stepsOf(action)
  if (first && more.length > 0) return `${describeStep(first, collections)} + ${more.length} more`
  return action?.type === SEQUENCE_ACTION || !first ? 'Automation action' : describeStep(first, collections)
}

function describeStep(step: AutomationStep, collections: CollectionNames): string {
  const nameOf = (params: { collectionId?: string; collectionName?: string | null }) =>
    collections.get(String(params.collectionId))?.name || params.collectionName
  switch (step.type) {
    case 'show-scene':
      return `Show ${step.params.sceneName || 'a scene'}`
    case 'set-slideshow-status':
      return step.params.mode === 'off'
        ? 'Turn slideshow off'
        : `Set slideshow to ${step.params.mode || 'shuffled'}`
    case 'set-brightness':
      return `Brightness ${step.params.value}`
    case 'set-color-temperature':
      return `Color tone ${signed(step.params.value)}`
    case 'display-specific-artwork':
      return `Show ${artworkWords(step.params.artwork?.title, nameOf(step.params))}`
    case 'display-random-artwork': {
      const { repeatBehavior, randomSource, tvName, collectionNames = [] } = step.params
      const ending = repeatBehavior === 'fair-rotation' ? ' (fair rotation)' : ''
      if (randomSource === 'tv-tracking') {
        return `Random artwork already on ${tvName || 'your primary TV'}${ending}`
      }
      if (collectionNames.length === 0) return `Show random artwork${ending}`
      const from = collectionNames.length === 1 ? collectionNames[0] : `${collectionNames.length} collections`
      return `Random artwork from ${from}${ending}`
    }
    case 'sync-collection':
      return `Sync ${nameOf(step.params) || 'collection'}`
    default:
      return 'Automation action'
  }
}

function artworkWords(title: string | null | undefined, collection: string | null | undefined): string {
  if (title) return collection ? `${title} from ${collection}` : title
  return collection ? `artwork from ${collection}` : 'specific artwork'
}

/** What a step of the form will do, in the middle of a sentence. */
export function describeStepForReview(
  step: StepFields,
  collections: readonly UserCollection[],
  artwork: { title?: string | null } | null,
  pool: readonly unknown[],
  primaryTvName: string | null,
): string {
  const nameOf = (id: string) => collections.find((collection) => String(collection.id) === id)?.name
  switch (step.actionType) {
    case 'set-slideshow-status':
      return step.slideshowMode === 'off'
        ? 'turn slideshow off'
        : `set slideshow to ${step.slideshowMode} (${step.slideshowDuration} min)`
    case 'set-brightness':
      return `set brightness to ${step.brightness}`
    case 'set-color-temperature':
      return `set color tone to ${signed(step.colorTemperature)}`
    case 'display-specific-artwork':
      return `show ${artworkWords(artwork?.title, nameOf(step.selectedCollectionId))}`
    case 'display-random-artwork': {
      if (step.randomSource === 'tv-tracking') {
        return `show random artwork already on ${primaryTvName || 'your primary TV'}`
      }
      const names = step.selectedCollectionIds.flatMap((id) => nameOf(id) ?? [])
      if (names.length === 0) return 'show random artwork'
      if (names.length === 1) return `show random artwork from ${names[0]}`
      return `show random artwork from ${names.length} collections (${pool.length} images)`
    }
    case 'sync-collection':
      return `sync ${nameOf(step.collectionId) ?? 'a collection'}`
    default:
      return 'run an automation'
  }
}

/** When the form's automation will run, in the middle of a sentence. */
export function describeFormScheduleForReview(form: AutomationFormState): string {
  if (!form.scheduled || form.runType === 'manual') return 'when you run it,'
  if (form.runType === 'one-time') {
    const moment = oneTimeIsoFromForm(form)
    if (!moment) return 'once'
    // What is past runs as soon as it is saved.
    return Date.parse(moment) < Date.now() ? 'right away' : `once on ${formatDateTimeLabel(moment)}`
  }
  if (form.scheduleKind === 'interval') {
    const minutes = form.intervalMinutes || '60'
    return parseInt(minutes, 10) === 60 ? 'every hour' : `every ${minutes} minutes`
  }
  const at = `at ${formatTimeLabel(form.time)}`
  return form.scheduleKind === 'weekly' ? `on ${weekdaysLabel(form)} ${at}` : `every day ${at}`
}
