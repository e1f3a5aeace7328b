import { isDeepStrictEqual } from 'node:util'
import type { Schedule } from '../../shared/bridge/automations'
import { SerialQueue } from '../../shared/serialQueue'
import type { SchedulerService } from '../automations/schedulerService'
import type { AccountCloudSyncService } from './accountCloudSyncService'
import { AccountRefusal } from './accountRefusal'
import type { OwedAutomations, ScheduleField } from './owedAutomations'
import { reasonOf } from './reasonOf'
import { signedInUser, assertStillSignedIn } from './signedInUser'

/** What an automation's user has changed, and how it ran. */
type OwedPart = 'edit' | 'outcome'

interface Services {
  account: AccountCloudSyncService
  scheduler: SchedulerService
  owed: OwedAutomations
}

/**
 * The automations of the signed-in user, the same here and on their account. What the account can't be told at once
 * is owed to it. One thing at a time, so that no list that was read earlier takes back what has changed since.
 */
export class AccountAutomations {
  private readonly queue = new SerialQueue()

  constructor(private readonly services: Services) {}

  /** Reads the account's list and makes it this computer's, with everything that is still owed laid over it. */
  join(userId: string): Promise<Schedule[]> {
    return this.queue.run(() => this.read(userId))
  }

  async create(record: Partial<Schedule>): Promise<Schedule> {
    const { account, scheduler, owed } = this.services
    const owner = record.storageScope === 'local' ? null : scheduler.getSessionUser()
    const userId = signedInUser(account)
    if (!owner || !userId) {
      if (owner) owed.begin(owner.id)
      return scheduler.createSchedule({ ...record, storageScope: owner ? 'account' : 'local' })
    }
    return this.queue.run(async () => {
      assertStillSignedIn(account, userId)
      const automation = await account.createAutomation(record as Schedule)
      assertStillSignedIn(account, userId)
      try {
        const schedule = await scheduler.upsertMirroredSchedule(automation)
        owed.noteSent(userId, automation.id, [])
        return schedule
      } catch (error) {
        // Its user tries again, which would make a second one.
        await this.deleteThere(automation.id).catch(() => {})
        throw error
      }
    })
  }

  async update(id: string, changes: Partial<Schedule>): Promise<Schedule> {
    const { account, scheduler, owed } = this.services
    const { storageScope, ownerUserId } = await this.find(id)
    const userId = signedInUser(account)
    if (userId && this.isOnAccount(userId, id, storageScope)) {
      return this.queue.run(async () => {
        await this.sendPart(userId, id, 'outcome').catch((error: unknown) => warnOfUntold(id, error))
        const { edit, outcome } = await this.owedPatches(userId, id)
        assertStillSignedIn(account, userId)
        const automation = await account.updateAutomation(id, { ...edit, ...changes, storageScope })
        assertStillSignedIn(account, userId)
        // Switching it on again also undoes the end of a one-time automation.
        const decided = [...fieldsOf(changes), ...('enabled' in changes ? ['completedAt' as const] : [])]
        owed.noteSent(userId, id, [...fieldsOf(edit), ...decided])
        // The account's answer lacks an outcome that it hasn't taken.
        return scheduler.upsertMirroredSchedule({ ...automation, ...without(outcome, decided) })
      })
    }
    const schedule = await scheduler.updateSchedule(id, changes)
    if (storageScope === 'account' && ownerUserId) {
      const fields = [...(Object.keys(changes) as ScheduleField[]), 'completedAt' as const]
      owed.noteChanged(ownerUserId, id, fields)
    }
    return schedule
  }

  async delete(id: string): Promise<{ ok: true }> {
    const { account, scheduler, owed } = this.services
    const { storageScope, ownerUserId } = await this.find(id)
    const userId = signedInUser(account)
    if (userId && this.isOnAccount(userId, id, storageScope)) {
      await this.queue.run(async () => {
        assertStillSignedIn(account, userId)
        await this.deleteThere(id)
        assertStillSignedIn(account, userId)
      })
      return scheduler.deleteMirroredSchedule(id)
    }
    const owner = storageScope === 'account' && ownerUserId
    if (owner) owed.begin(owner)
    await scheduler.deleteSchedule(id)
    if (owner) owed.noteDeleted(owner, id)
    return { ok: true }
  }

  /** The outcome of a run, or what the scheduler has changed by itself. Nobody waits for it. */
  async tell({ id, storageScope, ownerUserId }: Schedule, fields: readonly ScheduleField[]): Promise<void> {
    if (storageScope !== 'account' || !ownerUserId) return
    const { account, owed } = this.services
    owed.noteChanged(ownerUserId, id, fields)
    if (signedInUser(account) !== ownerUserId || !this.isOnAccount(ownerUserId, id, storageScope)) return
    try {
      await this.queue.run(() => this.sendOwed(ownerUserId, id))
    } catch (error) {
      warnOfUntold(id, error)
    }
  }

  private async read(userId: string): Promise<Schedule[]> {
    const { account, scheduler, owed } = this.services
    const fromAccount = () => {
      assertStillSignedIn(account, userId)
      return account.getAutomations({ requireList: true })
    }
    let list = await fromAccount()
    const own = await scheduler.getSyncableSchedulesSnapshot()
    // An empty account gets all that an earlier version has left here.
    if (list.length === 0 && owed.of(userId).isAssumed) owed.noteList(userId, [])
    const { known, deleted, changed } = owed.of(userId)
    // An empty list would delete everything: the account has to say it twice.
    if (list.length === 0 && own.some(({ id }) => known.includes(id))) list = await fromAccount()
    const isThere = ({ id }: { id: string }) => list.some((other) => other.id === id)

    const toDelete = deleted.filter((id) => isThere({ id }))
    const toSend = Object.keys(changed).filter((id) => isThere({ id }))
    const toCreate = own.filter((one) => !isThere(one) && !known.includes(one.id))
    const attempt = async <T>(work: () => Promise<T>): Promise<T | null> => {
      assertStillSignedIn(account, userId)
      return work().catch((error: unknown) => {
        console.warn(`Failed to migrate automation to cloud: ${reasonOf(error)}`)
        return null
      })
    }
    const gone = await Promise.all(toDelete.map((id) => attempt(() => this.deleteThere(id).then(() => id))))
    const sent = await Promise.all(toSend.map((id) => attempt(() => this.sendOwed(userId, id))))
    const created = await Promise.all(toCreate.map((one) => attempt(() => account.createAutomation(one))))
    assertStillSignedIn(account, userId)

    const answered = [
      ...list.filter(({ id }) => !gone.includes(id)),
      ...created.filter((one) => one !== null),
    ]
    const latest = answered.map((one) => sent.find((other) => other?.id === one.id) ?? one)
    owed.noteList(
      userId,
      latest.map(({ id }) => id),
    )
    const joined = await this.withOwed(userId, latest)
    const refused = toCreate.filter((_, index) => created[index] === null)
    await scheduler.replaceCurrentUserAccountSchedules(joined, refused)
    return joined
  }

  /** What the account doesn't know yet holds here all the same. */
  private async withOwed(userId: string, list: Schedule[]): Promise<Schedule[]> {
    const { deleted } = this.services.owed.of(userId)
    const kept = list.filter(({ id }) => !deleted.includes(id))
    return Promise.all(
      kept.map(async (one) => {
        const { edit, outcome } = await this.owedPatches(userId, one.id)
        return { ...one, ...edit, ...outcome }
      }),
    )
  }

  private async owedPatches(userId: string, id: string): Promise<Record<OwedPart, Partial<Schedule>>> {
    const fields = this.services.owed.of(userId).changed[id] ?? []
    const schedule = await this.services.scheduler.getScheduleById(id)
    const patchOf = (chosen: readonly ScheduleField[]): Partial<Schedule> =>
      schedule ? Object.fromEntries(chosen.map((field) => [field, schedule[field]])) : {}
    const ofRun = schedule ? outcomeFields(schedule, fields) : []
    return { edit: patchOf(fields.filter((field) => !ofRun.includes(field))), outcome: patchOf(ofRun) }
  }

  /** Answers the automation as the account has it then; null when nothing was owed. */
  private async sendOwed(userId: string, id: string): Promise<Schedule | null> {
    const edited = await this.sendPart(userId, id, 'edit')
    const ran = await this.sendPart(userId, id, 'outcome').catch((error: unknown) => {
      warnOfUntold(id, error)
      return null
    })
    return ran ?? edited
  }

  /** The account takes edits and the outcomes of runs at two addresses. */
  private async sendPart(userId: string, id: string, part: OwedPart): Promise<Schedule | null> {
    const { account, scheduler, owed } = this.services
    const patch = (await this.owedPatches(userId, id))[part]
    const fields = fieldsOf(patch)
    if (fields.length === 0) return null
    assertStillSignedIn(account, userId)
    const automation = await (part === 'edit'
      ? account.updateAutomation(id, patch)
      : account.updateAutomationRuntime(id, patch))
    // It may have changed again on the way.
    const now = await scheduler.getScheduleById(id)
    const isSent = (field: ScheduleField) => isDeepStrictEqual(now?.[field], patch[field])
    owed.noteSent(userId, id, fields.filter(isSent))
    return automation
  }

  /** Somebody else may have deleted it first. */
  private async deleteThere(id: string): Promise<void> {
    await this.services.account.deleteAutomation(id).catch((error: unknown) => {
      if (!(error instanceof AccountRefusal && error.status === 404)) throw error
    })
  }

  private async find(id: string): Promise<Schedule> {
    const schedule = await this.services.scheduler.getScheduleById(id)
    if (!schedule) throw new Error('Automation not found')
    return schedule
  }

  /** One that was made without a token gets there whole, with the next list. */
  private isOnAccount(userId: string, id: string, scope: Schedule['storageScope']): boolean {
    return scope === 'account' && this.services.owed.of(userId).known.includes(id)
  }
}

const fieldsOf = (patch: Partial<Schedule>) => Object.keys(patch) as ScheduleField[]

const without = (patch: Partial<Schedule>, fields: readonly ScheduleField[]): Partial<Schedule> =>
  Object.fromEntries(Object.entries(patch).filter(([field]) => !fields.includes(field as ScheduleField)))

/** Those of the owed fields that tell how an automation ran. A run at its own time also ends a one-time automation. */
function outcomeFields(
  { runType, enabled, completedAt }: Schedule,
  owed: readonly ScheduleField[],
): readonly ScheduleField[] {
  const isOfEveryRun = (field: ScheduleField) => field.startsWith('lastRun')
  if (!owed.some(isOfEveryRun)) return []
  const hasEnded = runType === 'one-time' && !enabled
  return owed.filter(
    (field) =>
      isOfEveryRun(field) ||
      field === 'lastError' ||
      (hasEnded && (field === 'enabled' || (field === 'completedAt' && completedAt !== null))),
  )
}

const warnOfUntold = (id: string, error: unknown) =>
  console.warn(`[Scheduler] Automation ${id} could not be told to the account: ${reasonOf(error)}`)
