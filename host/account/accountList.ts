import { setTimeout as pause } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { SignedOutMeanwhile } from './signedInUser'

/**
 * If reading the list takes longer than this, in milliseconds, it is read again before it is replaced, because another
 * device may have changed it.
 */
const FRESH_MS = 500
const MOST_READS = 3
/**
 * How many times an entry is sent again at most. Without this limit, Orvella would send an entry forever if the account
 * always returns it in a slightly different form.
 */
const MOST_REPEATS = 4
const MOST_RETRIES = 4
/**
 * How long other devices can undo a change by accident because they haven't read it yet, as a multiple of
 * `checkAfterMs`. The time is longer if the account is slow. If requests fail, each retry also waits this many times as
 * long as the previous one.
 */
const WAIT_FACTOR = 5

/** How to change a list on the account. */
interface Change<T> {
  read(): Promise<T>
  /**
   * Whether this computer would lose all its TVs, walls or scenes by taking over the account's list. If so, the list is
   * read a second time, in case the first answer was wrong.
   */
  deletesAll(onAccount: T): boolean
  /** Returns the whole new list, or null if the account already has all changes of this computer. */
  edit(onAccount: T): T | null
  write(next: T, onAccount: T): Promise<T>
}

interface SentEntry<E> {
  /**
   * All versions of the entry that this computer has replaced, sent or stored, the latest last. Undefined means that
   * the list didn't have the entry. Any other version on the account comes from another device.
   */
  versions: (E | undefined)[]
  /**
   * The number of the edit that first sent the latest version. If this edit has reached the account, an older version
   * there means that another device has undone it.
   */
  editNumber: number
  repeats: number
  /** From this time on, other devices most likely know the change, and no longer undo it by accident. */
  confirmedAt: number
}

/**
 * A list that the account can only replace as a whole. If two devices replace it at the same time, one of them undoes
 * the other's changes. So the list is read just before it is replaced, and the changed entries are checked a moment
 * later. The caller keeps its changes as owed until `isSafeFromAccidentalUndo` returns true for their entries.
 *
 * Example: this computer renames the TV "Salon" to "Den". Another computer, which has read the list before, adds a TV
 * and so sends "Salon" again. The check finds "Salon", the name that this computer has replaced, and sends "Den" once
 * more. If the check finds "Study" instead, the user has renamed the TV on another device since, and "Study" stays.
 */
export class AccountList<T, E> {
  private userId: string | null = null
  private readonly sent = new Map<string, SentEntry<E>>()
  /**
   * The numbers of the edits that have certainly reached the account: when the list was last read, it had at least one
   * entry just as the edit had sent it.
   */
  private seenEdits = new Set<number>()
  private editCount = 0
  private failures = 0
  private lastCheck: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly entriesOf: (list: T) => Map<string, E>,
    /**
     * Called some time after this computer has replaced the account's list, or has failed to. It must call
     * `editOnAccount` again, which finds changes that another device has undone.
     */
    private readonly check: () => Promise<unknown>,
    private readonly checkAfterMs = 1000,
  ) {}

  /**
   * Call when the user has changed the list, so that earlier failures and repeats don't reduce the retries for this
   * change.
   */
  resetRetries(): void {
    this.failures = 0
    for (const entry of this.sent.values()) entry.repeats = -1
  }

  /** Call if the next edit of these entries must win over all earlier edits on other devices. */
  overruleOtherDevices(keys: readonly string[]): void {
    for (const key of keys) this.sent.delete(key)
  }

  /**
   * Call this when this computer takes over the account's list. It then knows the changes that other devices have made
   * there, so `isChangedByOthers` no longer reports them.
   */
  noteTakenOverFromAccount(list: T): void {
    const entries = this.entriesOf(list)
    for (const [key, { versions }] of this.sent) {
      if (!isDeepStrictEqual(versions.at(-1), entries.get(key))) versions.push(entries.get(key))
    }
  }

  /**
   * Reads the account's list, and replaces it if `edit` returns a new one. Returns the account's list after the edit.
   * Throws if a request fails. In this case, `check` is called after a pause, up to `MOST_RETRIES` times in a row.
   */
  async editOnAccount(userId: string, change: Change<T>): Promise<T> {
    const editNumber = ++this.editCount
    if (this.userId !== userId) {
      this.sent.clear()
      this.failures = 0
    }
    this.userId = userId
    try {
      const { list, askedAt, isReplaced } = await this.readAndReplace(change, editNumber)
      this.failures = 0
      const now = performance.now()
      if (isReplaced) {
        this.checkAfter(Math.max(this.checkAfterMs, now - askedAt), editNumber)
      } else if ([...this.sent.keys()].some((key) => !this.isSafeFromAccidentalUndo(key))) {
        const lastConfirmedAt = Math.max(...[...this.sent.values()].map(({ confirmedAt }) => confirmedAt))
        this.checkAfter(lastConfirmedAt - now, editNumber)
      }
      return list
    } catch (error) {
      this.failures += 1
      if (!(error instanceof SignedOutMeanwhile) && this.failures <= MOST_RETRIES)
        this.checkAfter(this.checkAfterMs * WAIT_FACTOR ** (this.failures - 1), editNumber)
      throw error
    }
  }

  /** Calls `check` after a pause, but not if `editOnAccount` was called again during the pause. */
  private checkAfter(ms: number, editNumber: number): void {
    this.lastCheck = pause(ms, null, { ref: false }).then(() =>
      editNumber === this.editCount ? this.check() : null,
    )
  }

  private async readAndReplace(
    { read, deletesAll, edit, write }: Change<T>,
    editNumber: number,
  ): Promise<{ list: T; askedAt: number; isReplaced: boolean }> {
    for (let reads = 1; ; reads += 1) {
      const askedAt = performance.now()
      const first = await read()
      const onAccount = deletesAll(first) ? await read() : first
      this.updateSeenEdits(onAccount)
      const next = edit(onAccount)
      if (next === null) return { list: onAccount, askedAt, isReplaced: false }
      // Reads the list again after a slow answer, because another device may have changed it meanwhile.
      if (reads < MOST_READS && performance.now() - askedAt > FRESH_MS) continue
      let isAnswered = false
      try {
        const list = await write(next, onAccount)
        isAnswered = true
        return { list, askedAt, isReplaced: true }
      } finally {
        // Records the changes even if the account hasn't answered, because it may have stored them anyway.
        const now = performance.now()
        const confirmedAt = now + Math.max(WAIT_FACTOR * this.checkAfterMs, 2 * (now - askedAt))
        this.noteSent(editNumber, onAccount, next, confirmedAt, isAnswered)
      }
    }
  }

  /**
   * Whether other devices most likely know the version of the entry that this computer has sent last, so that they
   * won't undo it by accident. Also true if this computer has never sent the entry, or has sent it so often that it
   * gives up.
   */
  isSafeFromAccidentalUndo(key: string): boolean {
    const { confirmedAt, repeats } = this.sent.get(key) ?? { confirmedAt: 0, repeats: 0 }
    return performance.now() >= confirmedAt || repeats >= MOST_REPEATS
  }

  /**
   * Whether another device has changed or deleted the entry since this computer sent it. False if this computer hasn't
   * sent it. Pass `part` to compare only one field.
   */
  isChangedByOthers(
    key: string,
    entryOnAccount: E | undefined,
    part: (entry: E) => unknown = (whole) => whole,
  ): boolean {
    const sent = this.sent.get(key)
    if (!sent) return false
    const isSame = (version: E | undefined) => isSamePart(version, entryOnAccount, part)
    return this.seenEdits.has(sent.editNumber)
      ? !isSame(sent.versions.at(-1))
      : entryOnAccount !== undefined && !sent.versions.some(isSame)
  }

  /**
   * Whether `entry` is the version that this computer has last sent or stored. Pass `part` to compare only one field.
   */
  isLastSentOrStored(key: string, entry: E | undefined, part: (entry: E) => unknown): boolean {
    const sent = this.sent.get(key)
    return sent !== undefined && isSamePart(sent.versions.at(-1), entry, part)
  }

  /** Resolves when the last check of the account's list after a change has ended. */
  async waitForLastCheck(): Promise<void> {
    for (let last; last !== this.lastCheck;) await (last = this.lastCheck)
  }

  private updateSeenEdits(onAccount: T): void {
    const entries = this.entriesOf(onAccount)
    const isThere = (key: string, { versions }: SentEntry<E>) =>
      entries.has(key) && isDeepStrictEqual(entries.get(key), versions.at(-1))
    const there = [...this.sent].filter(([key, entry]) => isThere(key, entry))
    this.seenEdits = new Set(there.map(([, { editNumber }]) => editNumber))
  }

  private noteSent(
    editNumber: number,
    onAccount: T,
    next: T,
    confirmedAt: number,
    isAnswered: boolean,
  ): void {
    const [there, wanted] = [this.entriesOf(onAccount), this.entriesOf(next)]
    for (const key of new Set([...there.keys(), ...wanted.keys()])) {
      const [old, sent] = [there.get(key), wanted.get(key)]
      if (isDeepStrictEqual(old, sent)) continue
      const before = this.sent.get(key)
      // An entry that is sent again unchanged keeps the number of the edit that sent it first. That edit's request may
      // have reached the account even if it got no answer. So finding the entry there doesn't prove that the account
      // has the other changes of the current edit.
      const isRepeated = before && isDeepStrictEqual(before.versions.at(-1), sent)
      this.sent.set(key, {
        versions: [...(before?.versions ?? []), old, sent],
        editNumber: isRepeated ? before.editNumber : editNumber,
        repeats: (before?.repeats ?? -1) + (isAnswered ? 1 : 0),
        confirmedAt,
      })
    }
  }
}

const isSamePart = <E>(one: E | undefined, other: E | undefined, part: (entry: E) => unknown): boolean =>
  one && other ? isDeepStrictEqual(part(one), part(other)) : one === other
