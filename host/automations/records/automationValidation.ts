/*
 * Checks an automation's name, timing and target in turn, then each step of its action against the
 * definition of its type, and stops at the first failure by throwing.
 */
import type { Automation } from '../../../shared/bridge/automations'
import { SEQUENCE_ACTION } from '../../../shared/automations/automationActions'
import { isObject } from '../../../shared/jsonObject'
import { isCronExpression } from '../runs/cronTimes'
import { targetTypes } from './automationRecord'
import { findStepTypeDefinition } from '../steps/stepTypes'

const unsupported = 'Unsupported automation action'

/** Throws if the automation must not be stored. The error names the first reason. */
export function assertValidAutomation(automation: Automation): void {
  const { name, runType, cronExpression, oneTimeAt, targetType, targetDeviceKey, action } = automation
  if (typeof name !== 'string' || !name.trim()) throw new Error('Automation name is required')
  if (!['manual', 'recurring', 'one-time'].includes(runType ?? 'manual')) {
    throw new Error('Automation must use a valid run type')
  }
  // An empty expression fails here too, which matters because `normalizeAutomation` turns a
  // missing one into ''.
  if (runType === 'recurring' && !(cronExpression && isCronExpression(cronExpression))) {
    throw new Error('Automation must include a valid timing rule')
  }
  // `Date.parse` gives NaN for text that isn't a date. A time in the past passes.
  if (runType === 'one-time' && !(oneTimeAt && Number.isFinite(Date.parse(oneTimeAt)))) {
    throw new Error('One-time automations must include a valid date and time')
  }
  if (!targetTypes.includes(targetType)) throw new Error('Automation target is not supported')
  if (targetType === 'specific-tv' && !targetDeviceKey) {
    throw new Error('Specific TV automations must include a target TV')
  }

  // A single action is checked as a list of one step. A missing action becomes `[undefined]`,
  // which `validateStep` rejects.
  const isSequence = action?.type === SEQUENCE_ACTION
  const steps: unknown = isSequence ? action.params.steps : [action]
  if (!Array.isArray(steps) || steps.length === 0) throw new Error(unsupported)
  steps.forEach(validateStep)
}

function validateStep(step: unknown): void {
  const type = isObject(step) ? findStepTypeDefinition(step) : null
  if (!isObject(step) || !type) throw new Error(unsupported)
  // The result is ignored, so a step type can reject parameters only by throwing. Parameters that
  // aren't an object are checked as {}.
  type.validate(isObject(step.params) ? step.params : {})
}
