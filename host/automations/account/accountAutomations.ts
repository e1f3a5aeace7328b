import { randomUUID } from 'node:crypto'
import type { Automation, AutomationAction } from '../../../shared/bridge/automations'
import { SerialQueue } from '../../../shared/serialQueue'
import type { TvKey } from '../../../shared/tvKeys'
import {
  withEditableFieldsMerged,
  withNullTargetAndSpreadRemoved,
  type ReferencedKind,
} from '../records/automationEdits'
import type { SchedulerService } from '../schedulerService'
import { AccountRefusal, type AccountClient } from '../../account/accountClient'
import type { OwedAutomations, AutomationField } from './owedAutomations'
import { loggableMessageOf } from '../../storage/toLoggable'
import { userIdIfHasToken, assertStillSignedIn } from '../../account/signedInUser'
import { fieldNamesOf, UnsentAutomationChanges, warnOfUnsentChange } from './unsentAutomationChanges'

interface Services {
  account: AccountClient
  scheduler: SchedulerService
  owed: OwedAutomations
  /**
   * Whether an action needs files or scenes that only this computer has. Automations with such an action aren't stored
   * on the account.
   */
  needsThisComputer(action: Automation['action']): Promise<boolean>
  /**
   * Records in the action which of the user's own photos this computer has, so that the user's other computers can say
   * how many they lack. Returns the new action.
   */
  withOwnPhotosRecorded?(action: AutomationAction): Promise<AutomationAction>
}

/**
 * Keeps the signed-in user's automations the same on this computer and on their account. Changes that are made without
 * an access token, and results of runs that couldn't be sent, are recorded as owed and sent later. While a sync runs,
 * changes to the account wait in a queue, so that the sync's older list can't undo them.
 */
export class AccountAutomations {
  private readonly queue = new SerialQueue()
  private readonly unsent: UnsentAutomationChanges

  constructor(private readonly services: Services) {
    this.unsent = new UnsentAutomationChanges(services)
  }

  /**
   * Sends the changes that the account doesn't have yet, then stores the account's list on this computer. Changes that
   * couldn't be sent are kept. Automations that now need this computer's files are deleted from the account and stored
   * only here. Returns the automations that are on the account afterwards.
   */
  syncWithAccount(userId: string): Promise<Automation[]> {
    return this.queue.run(() => this.syncNow(userId))
  }

  /**
   * Stores a new automation on the account and on this computer. If the user is signed in and the account can't store
   * it, this throws and nothing is stored. Without an access token, the next sync sends the automation. One that needs
   * this computer's files or scenes is stored only here.
   */
  async createAndTellAccount(record: Partial<Automation>): Promise<Automation> {
    const { account, scheduler, owed } = this.services
    const isLocal = record.storageScope === 'local' || (await this.needsThisComputer(record))
    const owner = isLocal ? null : scheduler.getSessionUser()
    const userId = userIdIfHasToken(account)
    if (!owner || !userId) {
      if (owner) owed.storeAssumedAccountIds(owner.id)
      return scheduler.createWithoutTellingAccount({ ...record, storageScope: owner ? 'account' : 'local' })
    }
    const id = record.id ?? randomUUID()
    return this.queue.run(async () => {
      assertStillSignedIn(account, userId)
      const sent = account.createAutomation({ ...record, id } as Automation)
      const automation = await sent.catch((error: unknown) => {
        this.undoCreation(userId, id)
        throw error
      })
      assertStillSignedIn(account, userId)
      try {
        const stored = await scheduler.upsertCopyOfAccountAutomation(automation)
        owed.noteSent(userId, automation.id, [])
        return stored
      } catch (error) {
        // Deletes the automation on the account, because it couldn't be stored on this computer. Without this, the
        // account would have it twice after the user's next attempt.
        await this.services.account.deleteAutomation(automation.id).catch(() => {})
        throw error
      }
    })
  }

  /**
   * Changes an automation on the account and on this computer. If the user is signed in and the account can't store the
   * change, this throws and nothing is changed. Without an access token, the next sync sends the change. An automation
   * that now needs this computer's files or scenes is deleted from the account.
   */
  async updateAndTellAccount(id: string, edit: Partial<Automation>): Promise<Automation> {
    const { account, scheduler, owed } = this.services
    const current = await this.findOrThrow(id)
    const { storageScope, ownerUserId } = current
    if (storageScope === 'account') {
      const isLocal =
        edit.storageScope === 'local' ||
        (await this.needsThisComputer(withEditableFieldsMerged(current, edit)))
      if (isLocal) return (await this.moveToThisComputer(current, edit)).automation
    }
    const changes = scheduler.completeUserChanges(id, edit)
    const userId = userIdIfHasToken(account)
    if (userId && this.isOnAccount(userId, id, storageScope)) {
      return this.queue.run(async () => {
        await this.unsent
          .sendPart(userId, id, 'outcome')
          .catch((error: unknown) => warnOfUnsentChange(id, error))
        const { edit: owedEdit } = await this.unsent.read(userId, id)
        assertStillSignedIn(account, userId)
        const { action } = changes
        const automation = await account.updateAutomation(id, {
          ...owedEdit,
          ...changes,
          ...(action && { action: withNullTargetAndSpreadRemoved(action) }),
          storageScope,
        })
        assertStillSignedIn(account, userId)
        owed.noteSent(userId, id, [...fieldNamesOf(owedEdit), ...fieldNamesOf(changes)])
        // The account's answer lacks the outcome of the last run if this wasn't sent yet, so the outcome is added here.
        // It is read after the request, because a run may have begun or ended meanwhile.
        const { outcome } = await this.unsent.read(userId, id)
        return scheduler.upsertCopyOfAccountAutomation({ ...automation, ...outcome })
      })
    }
    const stored = await scheduler.updateWithoutTellingAccount(id, changes)
    if (storageScope === 'account' && ownerUserId) {
      owed.noteChanged(ownerUserId, id, fieldNamesOf(changes))
    }
    return stored
  }

  /**
   * Deletes an automation on the account and on this computer. If the user is signed in and the account can't delete
   * it, this throws and the automation stays. Without an access token, the next sync deletes it on the account.
   */
  async deleteAndTellAccount(id: string): Promise<{ ok: true }> {
    const { account, scheduler, owed } = this.services
    const { storageScope, ownerUserId } = await this.findOrThrow(id)
    const userId = userIdIfHasToken(account)
    if (userId && this.isOnAccount(userId, id, storageScope)) {
      await this.queue.run(async () => {
        assertStillSignedIn(account, userId)
        await this.services.account.deleteAutomation(id)
        assertStillSignedIn(account, userId)
      })
      return scheduler.deleteWithoutTellingAccount(id)
    }
    const owner = storageScope === 'account' && ownerUserId
    if (owner) owed.storeAssumedAccountIds(owner)
    await scheduler.deleteWithoutTellingAccount(id)
    if (owner) owed.noteDeleted(owner, id)
    return { ok: true }
  }

  /**
   * Sends changed fields of an automation to the account, for example the result of a run. The values come from this
   * computer's record. Returns the account's new record. If this fails, returns null, and the fields are sent later.
   */
  async sendNowOrLater(
    { id, storageScope, ownerUserId }: Automation,
    fields: readonly AutomationField[],
  ): Promise<Automation | null> {
    if (storageScope !== 'account' || !ownerUserId) return null
    const { account, owed } = this.services
    owed.noteChanged(ownerUserId, id, fields)
    if (userIdIfHasToken(account) !== ownerUserId || !this.isOnAccount(ownerUserId, id, storageScope))
      return null
    try {
      return await this.queue.run(() => this.unsent.send(ownerUserId, id))
    } catch (error) {
      warnOfUnsentChange(id, error)
      return null
    }
  }

  /** Gives all automations of a TV its new key, also on the account. */
  async changeTvKey(oldKey: TvKey, newKey: TvKey): Promise<void> {
    const moved = await this.services.scheduler.changeTvKeyWithoutTellingAccount(oldKey, newKey)
    await Promise.all(moved.map((automation) => this.sendNowOrLater(automation, ['targetDeviceKey'])))
  }

  /** Replaces the id of a collection, scene or wall in all automations that use it, also on the account. */
  async changeReferencedId(kind: ReferencedKind, oldId: string, newId: string): Promise<void> {
    const moved = await this.services.scheduler.changeReferencedIdWithoutTellingAccount(kind, oldId, newId)
    await Promise.all(moved.map((automation) => this.sendNowOrLater(automation, ['action'])))
  }

  /**
   * Moves an automation from the account to this computer, so that other computers no longer have it. `wasGone` is true
   * if the account didn't have the automation any more.
   */
  private async moveToThisComputer(
    { id, ownerUserId }: Automation,
    edit: Partial<Automation>,
  ): Promise<{ automation: Automation; wasGone?: boolean }> {
    const { account, scheduler, owed } = this.services
    const automation = await scheduler.makeLocalWithoutTellingAccount(id, edit)
    if (ownerUserId) owed.noteDeleted(ownerUserId, id)
    if (!ownerUserId || userIdIfHasToken(account) !== ownerUserId) return { automation }
    try {
      const { wasGone } = await account.deleteAutomation(id)
      return { automation, wasGone }
    } catch (error) {
      // The next sync deletes the automation on the account.
      warnOfUnsentChange(id, error)
      return { automation }
    }
  }

  /**
   * Whether an automation needs files or scenes that only this computer has. If the library can't be read, for example
   * because its drive isn't connected, the automation counts as one that any computer can run.
   */
  private async needsThisComputer({ action }: Partial<Automation>): Promise<boolean> {
    if (!action) return false
    return this.services.needsThisComputer(action).catch((error: unknown) => {
      console.warn(`[Scheduler] Couldn't read the files of an automation: ${loggableMessageOf(error)}`)
      return false
    })
  }

  private async syncNow(userId: string): Promise<Automation[]> {
    const { account, scheduler, owed } = this.services
    const list = await this.readAccountList(userId)
    const { latest, refused, waiting } = await this.sendUnsentChanges(userId, list)
    owed.storeAccountIdsAndForgetOthers(
      userId,
      latest.map(({ id }) => id),
    )
    const joined = await this.unsent.applyTo(userId, await this.tellAccountAboutOwnPhotos(userId, latest))
    assertStillSignedIn(account, userId)
    // Automations that wait for the next sync stay in the list. Their records are read after the requests above,
    // because the user may have changed or deleted them in the meantime.
    const kept = (await scheduler.getAccountAutomations()).filter(({ id }) => waiting.has(id))
    await scheduler.replaceCurrentUserAccountAutomations([...joined, ...kept], refused)
    return this.moveToThisComputerIfNecessary(userId, joined)
  }

  private async readAccountList(userId: string): Promise<Automation[]> {
    const { account, scheduler, owed } = this.services
    const read = () => {
      assertStillSignedIn(account, userId)
      return account.getAutomations({ requireList: true })
    }
    const list = await read()
    if (list.length > 0) return list
    const own = await scheduler.getAccountAutomations()
    // After an update from an earlier version of Orvella, the account may have no automations yet. All of the user's
    // automations are then sent to the account.
    if (owed.storedOrAssumedSyncState(userId).isAssumed) owed.storeAccountIdsAndForgetOthers(userId, [])
    const { known } = owed.storedOrAssumedSyncState(userId)
    // An empty list would delete the automations on this computer. The account had some of them before, so the list is
    // read a second time, in case the first answer was wrong.
    return own.some(({ id }) => known.includes(id)) ? read() : list
  }

  /**
   * Sends everything that the account doesn't have yet. `list` is the account's list before that, and `latest` the one
   * after it. `refused` are new automations that the account will never accept. `waiting` has the ids of new
   * automations that couldn't be sent this time, for example because the connection broke. The next sync sends them
   * again.
   */
  private async sendUnsentChanges(
    userId: string,
    list: readonly Automation[],
  ): Promise<{ latest: Automation[]; refused: Automation[]; waiting: ReadonlySet<string> }> {
    const { account, scheduler, owed } = this.services
    const own = await scheduler.getAccountAutomations()
    const { known, deleted, changed } = owed.storedOrAssumedSyncState(userId)
    const isThere = (id: string) => list.some((other) => other.id === id)
    const toDelete = deleted.filter(isThere)
    const toSend = Object.keys(changed).filter(isThere)
    const toCreate = own.filter(({ id }) => !isThere(id) && !known.includes(id))
    const attempt = async <T>(work: () => Promise<T>): Promise<T | null> => {
      assertStillSignedIn(account, userId)
      return work().catch((error: unknown) => {
        console.warn(`Failed to migrate automation to cloud: ${loggableMessageOf(error)}`)
        return null
      })
    }
    const gone = await Promise.all(
      toDelete.map((id) => attempt(() => account.deleteAutomation(id).then(() => id))),
    )
    const sent = await Promise.all(toSend.map((id) => attempt(() => this.unsent.send(userId, id))))
    const waiting = new Set<string>()
    const create = (one: Automation) =>
      account.createAutomation(one).catch((error: unknown) => {
        if (!(error instanceof AccountRefusal && error.isFinal)) waiting.add(one.id)
        throw error
      })
    const created = await Promise.all(toCreate.map((one) => attempt(() => create(one))))
    assertStillSignedIn(account, userId)

    const kept = list.filter(({ id }) => !gone.includes(id))
    return {
      latest: [
        ...kept.map((one) => sent.find((other) => other?.id === one.id) ?? one),
        ...created.filter((one) => one !== null),
      ],
      refused: toCreate.filter(({ id }, index) => created[index] === null && !waiting.has(id)),
      waiting,
    }
  }

  /**
   * Moves automations from the account to this computer if they now need its files, because the user has added own
   * photos to their collections. Returns the automations that stay on the account. `automations` is the account's
   * current list, so that an automation which another computer has changed or deleted isn't restored.
   */
  private async moveToThisComputerIfNecessary(
    userId: string,
    automations: Automation[],
  ): Promise<Automation[]> {
    const { account, scheduler } = this.services
    const staying: Automation[] = []
    for (const automation of automations) {
      if (await this.needsThisComputer(automation)) {
        assertStillSignedIn(account, userId)
        const { wasGone } = await this.moveToThisComputer({ ...automation, ownerUserId: userId }, {})
        // Another computer that shares the library has just moved the automation to itself. So it isn't kept here too.
        if (wasGone) await scheduler.deleteWithoutTellingAccount(automation.id)
      } else staying.push(automation)
    }
    return staying
  }

  /** Tells the account which photos of synced collections this computer has. Returns the updated automations. */
  private async tellAccountAboutOwnPhotos(userId: string, automations: Automation[]): Promise<Automation[]> {
    const { account, owed, withOwnPhotosRecorded } = this.services
    if (!withOwnPhotosRecorded) return automations
    return Promise.all(
      automations.map(async (automation) => {
        const { id, action } = automation
        // If the account doesn't have the user's last edit yet, a later sync records the photos.
        if (owed.storedOrAssumedSyncState(userId).changed[id]?.includes('action')) return automation
        try {
          const noted = await withOwnPhotosRecorded(action)
          if (noted === action) return automation
          assertStillSignedIn(account, userId)
          return await account.updateAutomation(id, { action: noted })
        } catch (error) {
          warnOfUnsentChange(id, error)
          return automation
        }
      }),
    )
  }

  /**
   * Call this when the account hasn't confirmed that it has stored a new automation. Deletes the automation on the
   * account, because the user's next attempt would create it a second time.
   */
  private undoCreation(userId: string, id: string): void {
    const { account, owed } = this.services
    owed.noteSent(userId, id, [])
    // If the deletion below fails, the next sync repeats it.
    owed.noteDeleted(userId, id)
    const deletion = this.queue.run(async () => {
      assertStillSignedIn(account, userId)
      await this.services.account.deleteAutomation(id)
    })
    deletion.catch((error: unknown) => warnOfUnsentChange(id, error))
  }

  private async findOrThrow(id: string): Promise<Automation> {
    const automation = await this.services.scheduler.findAutomationVisibleToUser(id)
    if (!automation) throw new Error('Automation not found')
    return automation
  }

  /**
   * Whether the account has the automation. False for an automation that was made without an access token, until the
   * next sync has sent it.
   */
  private isOnAccount(userId: string, id: string, scope: Automation['storageScope']): boolean {
    return scope === 'account' && this.services.owed.storedOrAssumedSyncState(userId).known.includes(id)
  }
}
