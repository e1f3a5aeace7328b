import type { Schedule } from '../../shared/bridge/automations'
import type { SchedulerService } from '../automations/schedulerService'
import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'

const KEY = 'accountOwedAutomations'

export type ScheduleField = keyof Schedule

interface Owed {
  /** Those that the account has been seen to hold. Any other was made here and never got there. */
  known: string[]
  deleted: string[]
  /** What was changed here, by automation. The values are those of its record. */
  changed: Record<string, ScheduleField[]>
  /** `known` is no list of the account yet: earlier versions kept none, but told the account of each automation. */
  isAssumed?: boolean
}

/** What each user's account doesn't know yet of their automations. Outlives the process, as it does for TVs. */
export class OwedAutomations {
  constructor(
    private readonly storage: AtomicStorageService,
    private readonly scheduler: Pick<SchedulerService, 'accountScheduleIds'>,
  ) {}

  of(userId: string): DeepReadonly<Owed> {
    const assumed = () => this.scheduler.accountScheduleIds(userId)
    return this.all()[userId] ?? { known: assumed(), deleted: [], changed: {}, isAssumed: true }
  }

  /** To be called before the list here changes without the account. */
  begin(userId: string): void {
    this.write(userId, this.of(userId))
  }

  noteDeleted(userId: string, id: string): void {
    const owed = this.of(userId)
    const { [id]: _, ...changed } = owed.changed
    // What the account never had needn't be taken from it.
    const isThere = owed.known.includes(id) && !owed.deleted.includes(id)
    this.write(userId, { ...owed, changed, deleted: isThere ? [...owed.deleted, id] : owed.deleted })
  }

  noteChanged(userId: string, id: string, fields: readonly ScheduleField[]): void {
    const owed = this.of(userId)
    const changed = { ...owed.changed, [id]: [...new Set([...(owed.changed[id] ?? []), ...fields])] }
    this.write(userId, { ...owed, changed })
  }

  /** The account has this one as it is here; `fields` are those that were sent. */
  noteSent(userId: string, id: string, fields: readonly ScheduleField[]): void {
    const owed = this.of(userId)
    const { [id]: before = [], ...others } = owed.changed
    const open = before.filter((field) => !fields.includes(field))
    this.write(userId, {
      ...owed,
      known: owed.known.includes(id) ? owed.known : [...owed.known, id],
      changed: open.length > 0 ? { ...others, [id]: open } : others,
    })
  }

  /** The account's own list: what it lacks can't be owed to it any more. */
  noteList(userId: string, known: readonly string[]): void {
    const { deleted, changed } = this.of(userId)
    const isThere = (id: string) => known.includes(id)
    const open = Object.entries(changed).filter(([id]) => isThere(id))
    this.write(userId, { known, deleted: deleted.filter(isThere), changed: Object.fromEntries(open) })
  }

  private write(userId: string, owed: DeepReadonly<Owed>): void {
    void this.storage.atomicWrite(KEY, { ...this.all(), [userId]: owed }, 'object')
  }

  private all(): DeepReadonly<Record<string, Owed>> {
    return this.storage.view<Record<string, Owed>>(KEY, 'object') ?? {}
  }
}
