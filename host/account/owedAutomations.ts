import type { Schedule } from '../../shared/bridge/automations'
import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'

const KEY = 'accountOwedAutomations'

export type ScheduleField = keyof Schedule

interface Owed {
  /** Those that the account has been seen to hold. Any other was made here and never got there. */
  known: string[]
  deleted: string[]
  /** What was changed here, by automation. The values are those of its record. */
  changed: Record<string, ScheduleField[]>
}

const nothing: DeepReadonly<Owed> = { known: [], deleted: [], changed: {} }

/** What each user's account doesn't know yet of their automations. Outlives the process, as it does for TVs. */
export class OwedAutomations {
  constructor(private readonly storage: AtomicStorageService) {}

  of(userId: string): DeepReadonly<Owed> {
    return this.all()[userId] ?? nothing
  }

  noteDeleted(userId: string, id: string): void {
    const { known, deleted, changed } = this.of(userId)
    const { [id]: _, ...others } = changed
    // What the account never had needn't be taken from it.
    const isThere = known.includes(id) && !deleted.includes(id)
    this.write(userId, { known, changed: others, deleted: isThere ? [...deleted, id] : deleted })
  }

  noteChanged(userId: string, id: string, fields: readonly ScheduleField[]): void {
    const owed = this.of(userId)
    const changed = { ...owed.changed, [id]: [...new Set([...(owed.changed[id] ?? []), ...fields])] }
    this.write(userId, { ...owed, changed })
  }

  /** The account has this one as it is here; `fields` are those that were sent. */
  noteSent(userId: string, id: string, fields: readonly ScheduleField[]): void {
    const { known, deleted, changed } = this.of(userId)
    const { [id]: before = [], ...others } = changed
    const open = before.filter((field) => !fields.includes(field))
    this.write(userId, {
      known: known.includes(id) ? known : [...known, id],
      deleted,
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
