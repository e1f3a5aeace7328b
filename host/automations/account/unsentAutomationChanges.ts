import { isDeepStrictEqual } from 'node:util'
import type { Automation } from '../../../shared/bridge/automations'
import type { AccountClient } from '../../account/accountClient'
import { assertStillSignedIn } from '../../account/signedInUser'
import { loggableMessageOf } from '../../storage/toLoggable'
import type { AutomationField, OwedAutomations } from './owedAutomations'
import type { SchedulerService } from '../schedulerService'

/**
 * The two kinds of changes to send: an `outcome` is the result of an automation's last run, an `edit` is any other
 * change.
 */
type OwedPart = 'edit' | 'outcome'

interface Services {
  account: AccountClient
  scheduler: SchedulerService
  owed: OwedAutomations
}

/**
 * Reads and sends the changes to automations that the account doesn't have yet. `OwedAutomations` stores which fields
 * these are, and the automations have their values.
 */
export class UnsentAutomationChanges {
  constructor(private readonly services: Services) {}

  /** Returns the account's list after applying the deletions and changes that the account doesn't have yet. */
  async applyTo(userId: string, list: Automation[]): Promise<Automation[]> {
    const { deleted } = this.services.owed.storedOrAssumedSyncState(userId)
    const kept = list.filter(({ id }) => !deleted.includes(id))
    return Promise.all(
      kept.map(async (one) => {
        const { edit, outcome } = await this.read(userId, one.id)
        return { ...one, ...edit, ...outcome }
      }),
    )
  }

  /** The current values of an automation's unsent fields. There are none if the user has signed out. */
  async read(userId: string, id: string): Promise<Record<OwedPart, Partial<Automation>>> {
    const fields = this.services.owed.storedOrAssumedSyncState(userId).changed[id] ?? []
    const automation = await this.services.scheduler.findAutomationVisibleToUser(id)
    const patchOf = (chosen: readonly AutomationField[]): Partial<Automation> =>
      automation ? Object.fromEntries(chosen.map((field) => [field, automation[field]])) : {}
    const ofRun = automation ? outcomeFields(automation, fields) : []
    return { edit: patchOf(fields.filter((field) => !ofRun.includes(field))), outcome: patchOf(ofRun) }
  }

  /**
   * Sends an automation's owed changes. Returns the account's new record of the automation, or null if nothing was
   * sent. Throws if the edit can't be sent. If only the outcome can't be sent, this is logged.
   */
  async send(userId: string, id: string): Promise<Automation | null> {
    const edited = await this.sendPart(userId, id, 'edit')
    const ran = await this.sendPart(userId, id, 'outcome').catch((error: unknown) => {
      warnOfUnsentChange(id, error)
      return null
    })
    return ran ?? edited
  }

  /**
   * Sends one kind of owed changes of an automation. The account server has a separate endpoint for each kind. Returns
   * null if there is nothing to send.
   */
  async sendPart(userId: string, id: string, part: OwedPart): Promise<Automation | null> {
    const { account, scheduler, owed } = this.services
    const patch = (await this.read(userId, id))[part]
    const fields = fieldNamesOf(patch)
    if (fields.length === 0) return null
    assertStillSignedIn(account, userId)
    const automation = await (part === 'edit'
      ? account.updateAutomation(id, patch)
      : account.updateAutomationRuntime(id, patch))
    // A field whose value has changed during the request isn't noted as sent, so that the new value is sent too.
    const now = await scheduler.findAutomationVisibleToUser(id)
    const isSent = (field: AutomationField) => isDeepStrictEqual(now?.[field], patch[field])
    owed.noteSent(userId, id, fields.filter(isSent))
    return automation
  }
}

export const fieldNamesOf = (patch: Partial<Automation>) => Object.keys(patch) as AutomationField[]

/**
 * The fields with the result of the last run, if the account doesn't have them yet. The run of a one-time automation
 * can also change `enabled` and `completedAt`.
 */
function outcomeFields(
  { runType, enabled, completedAt }: Automation,
  owed: readonly AutomationField[],
): readonly AutomationField[] {
  const isOfEveryRun = (field: AutomationField) => field.startsWith('lastRun')
  if (!owed.some(isOfEveryRun)) return []
  const hasEnded = runType === 'one-time' && !enabled
  return owed.filter(
    (field) =>
      isOfEveryRun(field) ||
      field === 'lastError' ||
      (hasEnded && (field === 'enabled' || (field === 'completedAt' && completedAt !== null))),
  )
}

export const warnOfUnsentChange = (id: string, error: unknown) =>
  console.warn(
    `[Scheduler] Automation ${id} could not be updated on the account: ${loggableMessageOf(error)}`,
  )
