import type { Automation } from '../../../shared/bridge/automations'
import type { SchedulerService } from '../schedulerService'
import type { AtomicStorageService, DeepReadonly } from '../../storage/atomicStorageService'

const KEY = 'accountOwedAutomations'

export type AutomationField = keyof Automation

/** What this computer knows of a user's automations on the account, and which changes it still has to send there. */
interface AccountSyncState {
  /**
   * Ids of the automations that the account has. The user's other automations were made on this computer and still have
   * to be sent.
   */
  known: string[]
  deleted: string[]
  /** The changed fields of each automation, by its id. Their values are in the automation's own record. */
  changed: Record<string, AutomationField[]>
  /**
   * True while `known` is a guess. Earlier versions didn't store this list, but sent each automation to the account. So
   * `known` then has all of the user's automations on this computer.
   */
  isAssumed?: boolean
}

/**
 * For each user, the changes to automations that the account doesn't have yet. They are stored on disk until they are
 * sent.
 */
export class OwedAutomations {
  constructor(
    private readonly storage: AtomicStorageService,
    private readonly scheduler: Pick<SchedulerService, 'accountAutomationIds'>,
  ) {}

  /** If no state is stored for the user, assumes that the account has all of their automations. See `isAssumed`. */
  storedOrAssumedSyncState(userId: string): DeepReadonly<AccountSyncState> {
    const assumed = () => this.scheduler.accountAutomationIds(userId)
    return this.syncStatesByUser()[userId] ?? { known: assumed(), deleted: [], changed: {}, isAssumed: true }
  }

  /**
   * Earlier versions stored no list of the account's automations, so `storedOrAssumedSyncState` takes this computer's
   * list instead. This function stores that list. Call it before an account automation is created or deleted only here,
   * because the two lists differ afterwards.
   */
  storeAssumedAccountIds(userId: string): void {
    this.write(userId, this.storedOrAssumedSyncState(userId))
  }

  noteDeleted(userId: string, id: string): void {
    const owed = this.storedOrAssumedSyncState(userId)
    const { [id]: _, ...changed } = owed.changed
    // The deletion only has to be sent if the account has the automation.
    const isThere = owed.known.includes(id) && !owed.deleted.includes(id)
    this.write(userId, { ...owed, changed, deleted: isThere ? [...owed.deleted, id] : owed.deleted })
  }

  noteChanged(userId: string, id: string, fields: readonly AutomationField[]): void {
    const owed = this.storedOrAssumedSyncState(userId)
    const changed = { ...owed.changed, [id]: [...new Set([...(owed.changed[id] ?? []), ...fields])] }
    this.write(userId, { ...owed, changed })
  }

  /** Records that the account has the automation. The given fields no longer have to be sent. */
  noteSent(userId: string, id: string, fields: readonly AutomationField[]): void {
    const owed = this.storedOrAssumedSyncState(userId)
    const { [id]: before = [], ...others } = owed.changed
    const open = before.filter((field) => !fields.includes(field))
    this.write(userId, {
      ...owed,
      known: owed.known.includes(id) ? owed.known : [...owed.known, id],
      changed: open.length > 0 ? { ...others, [id]: open } : others,
    })
  }

  /** Stores which automations the account has. Drops unsent changes to those that it doesn't have. */
  storeAccountIdsAndForgetOthers(userId: string, known: readonly string[]): void {
    const { deleted, changed } = this.storedOrAssumedSyncState(userId)
    const isThere = (id: string) => known.includes(id)
    const open = Object.entries(changed).filter(([id]) => isThere(id))
    this.write(userId, { known, deleted: deleted.filter(isThere), changed: Object.fromEntries(open) })
  }

  private write(userId: string, owed: DeepReadonly<AccountSyncState>): void {
    void this.storage.atomicWrite(KEY, { ...this.syncStatesByUser(), [userId]: owed }, 'object')
  }

  private syncStatesByUser(): DeepReadonly<Record<string, AccountSyncState>> {
    return this.storage.view<Record<string, AccountSyncState>>(KEY, 'object') ?? {}
  }
}
