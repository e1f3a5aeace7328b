/*
 * Checks automations before they are stored, and throws an error with a message at the first rule
 * that is broken. `validateScheduleInput` checks the name, timing and target first, then hands
 * each step of the action to `validateActionStep`, which picks the rule for the step's type from
 * `rules`. The order of the checks therefore decides which message appears when several things are
 * wrong.
 */
import type { Schedule } from '../../shared/bridge/automations'
import { SEQUENCE_ACTION } from '../../shared/automationActions'
import { isObject, type JsonObject } from '../../shared/jsonObject'
import { hasArtworkSource, validateArtworkSnapshot } from './artworkSnapshots'
import { isCronExpression } from './cronTimes'
import { targetTypes } from './scheduleRecord'

const unsupported = 'Unsupported automation action'

/** Fails with the first thing that keeps an automation from being stored. */
export function validateScheduleInput(schedule: Schedule): void {
  const { name, runType, cronExpression, oneTimeAt, targetType, targetDeviceKey, action } = schedule
  if (typeof name !== 'string' || !name.trim()) throw new Error('Automation name is required')
  // A missing run type counts as manual, which needs no timing.
  if (!['manual', 'recurring', 'one-time'].includes(runType ?? 'manual')) {
    throw new Error('Automation must use a valid run type')
  }
  if (runType === 'recurring' && !(cronExpression && isCronExpression(cronExpression))) {
    throw new Error('Automation must include a valid timing rule')
  }
  // The date only has to be readable; one in the past passes too.
  if (runType === 'one-time' && !(oneTimeAt && Number.isFinite(Date.parse(oneTimeAt)))) {
    throw new Error('One-time automations must include a valid date and time')
  }
  if (!targetTypes.includes(targetType)) throw new Error('Automation target is not supported')
  if (targetType === 'specific-tv' && !targetDeviceKey) {
    throw new Error('Specific TV automations must include a target TV')
  }

  const isSequence = action?.type === SEQUENCE_ACTION
  // A single action is checked as a list of one step. A missing action becomes `[undefined]`,
  // which `validateActionStep` refuses.
  const steps: unknown = isSequence ? action.params.steps : [action]
  if (!Array.isArray(steps) || steps.length === 0) throw new Error(unsupported)
  for (const step of steps) validateActionStep(step)
}

export function validateActionStep(step: unknown): void {
  const type = isObject(step) ? String(step.type) : ''
  // `Object.hasOwn` keeps inherited names such as "toString" from being taken for a rule.
  if (!isObject(step) || !Object.hasOwn(rules, type)) throw new Error(unsupported)
  rules[type]!(isObject(step.params) ? step.params : {})
}

/**
 * The `asserts` type lets TypeScript treat `imagePool` as an array after its check.
 */
function require(condition: unknown, message: string): asserts condition {
  if (!condition) throw new Error(message)
}

/** Text counts as its number, and nothing at all as none. */
function isBetween(value: unknown, least: number, most: number): boolean {
  // Comparisons with NaN are false, so a missing value or "abc" is refused. For brightness, "7"
  // passes and "11" doesn't.
  const number = value === undefined ? NaN : Number(value)
  return number >= least && number <= most
}

const rules: Record<string, (params: JsonObject) => void> = {
  'set-brightness': ({ value }) =>
    require(isBetween(value, 0, 10), 'Brightness automations must use a value between 0 and 10'),

  'set-color-temperature': ({ value }) =>
    require(isBetween(value, -5, 5), 'Color tone automations must use a value between -5 and 5'),

  'set-slideshow-status': ({ mode }) =>
    require(['shuffled', 'sequential', 'off'].includes(
      String(mode),
    ), 'Slideshow automations must use shuffled, sequential, or off'),

  'display-specific-artwork': ({ collectionId, artwork }) => {
    require(collectionId, 'Specific artwork automations must target a collection')
    validateArtworkSnapshot(artwork, 'Specific artwork automations must include a valid artwork snapshot')
  },

  'display-random-artwork'({ repeatBehavior, randomSource, collectionIds, imagePool }) {
    require(repeatBehavior === undefined ||
      ['allow-repeat', 'fair-rotation'].includes(
        String(repeatBehavior),
      ), 'Random artwork automations must use allow-repeat or fair-rotation')
    // With this source, neither collections nor a pool of artworks is needed, so the checks below
    // are left out.
    if (randomSource === 'tv-tracking') return
    require(Array.isArray(collectionIds) &&
      collectionIds.length > 0, 'Random artwork automations must target at least one collection')
    require(Array.isArray(imagePool) &&
      imagePool.length > 0, 'Random artwork automations must include at least one artwork')
    // `every` is true for an empty list, so the length has to be checked first.
    require(imagePool.every(
      hasArtworkSource,
    ), 'Random artwork automations must include valid artwork snapshots')
  },

  'sync-collection': ({ collectionId, remoteImages }) => {
    require(collectionId, 'Collection sync automations must target a collection')
    require(remoteImages == null ||
      Array.isArray(remoteImages), 'Collection sync automations must store collection images as a list')
  },

  'show-scene': ({ sceneId }) => require(sceneId, 'Scene automations must include a scene'),
}
