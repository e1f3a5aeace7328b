import { stepsOf } from './automationActions'
import type { Automation } from '../bridge/automations'
import type { ClearScope } from '../bridge/library'

/** Which old pieces a sync deletes from the TV. "all" also deletes the photos that phones have sent. */
export const requestedDeletionScopeOf = ({
  clearScope,
  clearExisting,
}: {
  clearScope?: ClearScope | null
  clearExisting?: boolean
}): ClearScope =>
  clearScope === 'collection' || clearScope === 'all' ? clearScope : clearExisting ? 'all' : 'none'

/** Whether a run of the automation deletes all photos that are on the TV. */
export const deletesAllPhotosOnTv = ({ action }: Pick<Automation, 'action'>): boolean =>
  stepsOf(action).some(
    (step) => step.type === 'sync-collection' && requestedDeletionScopeOf(step.params) === 'all',
  )

/** The question that the user must answer before an automation clears the TV. */
export const questionBeforeClearingTv = (automationName: string, whatItDoes: string) => ({
  type: 'warning' as const,
  title: 'Replace Current TV Art',
  message: 'Delete all current art on your TV?',
  detail: `"${automationName}" will ${whatItDoes} and remove everything currently stored in My Photos on your TV before syncing. This cannot be undone.`,
  buttons: ['Cancel', 'Delete & Run'],
  defaultId: 1,
  cancelId: 0,
})
