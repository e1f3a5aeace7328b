import type { AtomicStorageService, DeepReadonly } from '../storage/atomicStorageService'

/**
 * For each user, the changes that the account may not have yet. Changes that the account hasn't answered are stored on
 * disk. Changes that it has answered are only kept in memory, in case another device undoes them by accident: after a
 * restart, sending them again could undo later changes of other devices.
 */
export class OwedRecords<Owed extends object> {
  /**
   * All changes that are owed to the user whose record was changed last, including those that the account has answered.
   */
  private latest: { userId: string; owed: DeepReadonly<Owed> } | null = null

  constructor(
    private readonly storage: AtomicStorageService,
    private readonly key: string,
    private readonly nothing: DeepReadonly<Owed>,
  ) {}

  read(userId: string): DeepReadonly<Owed> {
    return this.latest?.userId === userId ? this.latest.owed : this.readStored(userId)
  }

  /**
   * Adds or removes changes. `edit` is called twice: for all changes in memory, and for those on disk, which lack the
   * changes that the account has answered.
   */
  change(userId: string, edit: (owed: DeepReadonly<Owed>) => DeepReadonly<Owed>): void {
    const owed = edit(this.read(userId))
    this.store(userId, edit(this.readStored(userId)))
    this.latest = { userId, owed }
  }

  /**
   * Call when the account has answered. Replaces the given fields of what is owed. `missing` are the changes that the
   * account doesn't have yet. `missingOrAtRisk` are the same changes and those that another device may still undo by
   * accident.
   */
  replaceFieldsAfterAnswer(
    userId: string,
    { missing, missingOrAtRisk }: Record<'missing' | 'missingOrAtRisk', DeepReadonly<Partial<Owed>>>,
  ): void {
    const owed = { ...this.read(userId), ...missingOrAtRisk }
    this.store(userId, { ...this.readStored(userId), ...missing })
    this.latest = { userId, owed }
  }

  private readStored(userId: string): DeepReadonly<Owed> {
    return this.readAllUsers()[userId] ?? this.nothing
  }

  private store(userId: string, owed: DeepReadonly<Owed>): void {
    const { [userId]: _, ...others } = this.readAllUsers()
    const isOwed = Object.values(owed).some((part) => (Array.isArray(part) ? part.length > 0 : part))
    void this.storage.atomicWrite(this.key, isOwed ? { ...others, [userId]: owed } : others, 'object')
  }

  private readAllUsers(): Record<string, DeepReadonly<Owed>> {
    return (this.storage.view<object>(this.key, 'object') ?? {}) as Record<string, DeepReadonly<Owed>>
  }
}
