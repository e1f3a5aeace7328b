import { CalendarClock, ListOrdered } from 'lucide-react'
import { SEQUENCE_ACTION } from '../../shared/automations/automationActions'
import { findStepTypeEntry, type StepType } from './stepTypes'

type ActionLook = Pick<StepType<unknown, unknown>, 'icon' | 'pill'>

const sequence: ActionLook = { icon: ListOrdered, pill: { color: '#f0abfc', label: 'Steps' } }

/**
 * The general icon, colour and name of automations. They are also used if only newer versions of Orvella know the type
 * of an action.
 */
export const generalLook: ActionLook = {
  icon: CalendarClock,
  pill: { color: '#7b8ba3', label: 'Automation' },
}

/** The icon, colour and name that mark an action, or one of its steps. */
export const actionLook = (action: { type?: string } | null | undefined): ActionLook =>
  action?.type === SEQUENCE_ACTION ? sequence : (findStepTypeEntry(action) ?? generalLook)
