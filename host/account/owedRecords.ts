import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'

/**
 * For each user, the changes that the account may not have yet. Changes that the account hasn't answered are stored on
 * disk. Changes that it has answered are only kept in memory, in case another device undoes them by accident: after a
 * restart, sending them again could undo later changes of other devices.
 */
export class OwedRecords<Owed extends object> {
  /** What is owed to the user of the last change, including answered changes. */
  private latest: { userId: string; owed: DeepReadonly<Owed> } | null = null

  constructor(
    private readonly storage: AtomicStorageService,
    private readonly key: string,
    private readonly nothing: DeepReadonly<Owed>,
  ) {}

  read(userId: string): DeepReadonly<Owed> {
    return this.latest?.userId === userId ? this.latest.owed : this.readStored(userId)
  }

  /** Adds or removes changes. `edit` is called twice, because the record on disk lacks answered changes. */
  change(userId: string, edit: (owed: DeepReadonly<Owed>) => DeepReadonly<Owed>): void {
    const owed = edit(this.read(userId))
    this.store(userId, edit(this.readStored(userId)))
    this.latest = { userId, owed }
  }

  /**
   * Call when the account has answered. `unanswered` are the changes that it doesn't have yet. `unconfirmed` also has
   * those that another device may still undo by accident.
   */
  noteAnswer(
    userId: string,
    { unanswered, unconfirmed }: Record<'unanswered' | 'unconfirmed', DeepReadonly<Partial<Owed>>>,
  ): void {
    const owed = { ...this.read(userId), ...unconfirmed }
    this.store(userId, { ...this.readStored(userId), ...unanswered })
    this.latest = { userId, owed }
  }

  private readStored(userId: string): DeepReadonly<Owed> {
    return this.all()[userId] ?? this.nothing
  }

  private store(userId: string, owed: DeepReadonly<Owed>): void {
    const { [userId]: _, ...others } = this.all()
    const isOwed = Object.values(owed).some((part) => (Array.isArray(part) ? part.length > 0 : part))
    void this.storage.atomicWrite(this.key, isOwed ? { ...others, [userId]: owed } : others, 'object')
  }

  private all(): Record<string, DeepReadonly<Owed>> {
    return (this.storage.view<object>(this.key, 'object') ?? {}) as Record<string, DeepReadonly<Owed>>
  }
}
