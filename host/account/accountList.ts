import { setTimeout as pause } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { SignedOutMeanwhile } from './signedInUser'

/** How long a list that was read counts as current, in milliseconds. */
const FRESH_MS = 500
const MOST_READS = 3
/** How often an entry is sent again, in case the account never returns it as it was sent. */
const MOST_REPEATS = 4
const MOST_RETRIES = 4
/** How many times longer than the first check the last one waits, because other devices may have a slower connection. */
const SURE_AFTER = 5

/** How to change a list on the account. */
interface Change<T> {
  read(): Promise<T>
  /** Whether the list would delete everything on this computer. The account is then asked a second time. */
  deletesAll(held: T): boolean
  /** Returns the whole new list, or null if the account has all changes. */
  edit(held: T): T | null
  write(next: T, held: T): Promise<T>
}

interface SentEntry<E> {
  /** What this computer has replaced and sent, the latest last. The account has anything else from another device. */
  versions: (E | undefined)[]
  /** The run in which the entry was sent. */
  run: number
  repeats: number
  /** When hardly any device still sends a list that it has read before this change. */
  sureAt: number
}

/**
 * A list that the account can only replace as a whole. Two devices that do so at the same time undo each other's changes.
 * So the list is read just before it is replaced, and the changed entries are checked a moment later. The caller keeps
 * its changes as owed until `isSure` returns true for their entries.
 */
export class AccountList<T, E> {
  private userId: string | null = null
  private readonly sent = new Map<string, SentEntry<E>>()
  /** The runs whose changes were still in the account's list when it was last read. */
  private seenRuns = new Set<number>()
  private runs = 0
  private failures = 0
  private lastCheck: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly entriesOf: (list: T) => Map<string, E>,
    /** Has to call `change` again. */
    private readonly check: () => Promise<unknown>,
    private readonly checkAfterMs = 1000,
  ) {}

  /** Call when the user has changed the list. The change is sent as often as if no earlier one had failed. */
  noteEdit(): void {
    this.failures = 0
  }

  /** Call when an edit of these entries must win over everything that other devices have done before. */
  insistOn(keys: readonly string[]): void {
    for (const key of keys) this.sent.delete(key)
  }

  /** Call when this computer takes over the account's list. Its later changes are newer than what the list contains. */
  noteTaken(list: T): void {
    const entries = this.entriesOf(list)
    for (const [key, { versions }] of this.sent) {
      if (!isDeepStrictEqual(versions.at(-1), entries.get(key))) versions.push(entries.get(key))
    }
  }

  /** Returns the account's list after the change. If this fails, it is tried again soon. */
  async change(userId: string, { read, deletesAll, edit, write }: Change<T>): Promise<T> {
    const run = ++this.runs
    if (this.userId !== userId) {
      this.sent.clear()
      this.failures = 0
    }
    this.userId = userId
    const checkAfter = (ms: number) => {
      this.lastCheck = pause(ms, null, { ref: false }).then(() => (run === this.runs ? this.check() : null))
    }
    try {
      for (let reads = 1; ; reads += 1) {
        const askedAt = performance.now()
        const first = await read()
        const held = deletesAll(first) ? await read() : first
        this.noteSeen(held)
        const next = edit(held)
        // Another device may have changed the list while the answer was on its way.
        if (next !== null && reads < MOST_READS && performance.now() - askedAt > FRESH_MS) continue
        let list = held
        if (next !== null) {
          let isAnswered = false
          try {
            list = await write(next, held)
            isAnswered = true
          } finally {
            // Without an answer, the account may still have the changes, and other devices may undo them.
            const now = performance.now()
            const sureAt = now + Math.max(SURE_AFTER * this.checkAfterMs, 2 * (now - askedAt))
            this.noteSent(run, held, next, sureAt, isAnswered)
          }
        }
        this.failures = 0
        const now = performance.now()
        if (next !== null) {
          checkAfter(Math.max(this.checkAfterMs, now - askedAt))
        } else if ([...this.sent.keys()].some((key) => !this.isSure(key))) {
          checkAfter(Math.max(...[...this.sent.values()].map(({ sureAt }) => sureAt - now)))
        }
        return list
      }
    } catch (error) {
      this.failures += 1
      if (!(error instanceof SignedOutMeanwhile) && this.failures <= MOST_RETRIES)
        checkAfter(this.checkAfterMs * SURE_AFTER ** (this.failures - 1))
      throw error
    }
  }

  /** Whether the account has the entry as this computer wants it, and no device will undo that by accident. */
  isSure(key: string): boolean {
    const { sureAt, repeats } = this.sent.get(key) ?? { sureAt: 0, repeats: 0 }
    return performance.now() >= sureAt || repeats >= MOST_REPEATS
  }

  /**
   * Whether another device has changed or deleted the entry after this computer has sent it. `entry` is what the account
   * has, and `part` selects what is compared.
   */
  isNewer(key: string, entry: E | undefined, part: (entry: E) => unknown = (whole) => whole): boolean {
    const sent = this.sent.get(key)
    if (!sent) return false
    const isSame = (version: E | undefined) =>
      version && entry ? isDeepStrictEqual(part(version), part(entry)) : version === entry
    return this.seenRuns.has(sent.run)
      ? !isSame(sent.versions.at(-1))
      : entry !== undefined && !sent.versions.some(isSame)
  }

  /** Resolves when all changes have been checked. */
  async settled(): Promise<void> {
    for (let last; last !== this.lastCheck;) await (last = this.lastCheck)
  }

  private noteSeen(held: T): void {
    const entries = this.entriesOf(held)
    const isThere = (key: string, { versions }: SentEntry<E>) =>
      entries.has(key) && isDeepStrictEqual(entries.get(key), versions.at(-1))
    const there = [...this.sent].filter(([key, entry]) => isThere(key, entry))
    this.seenRuns = new Set(there.map(([, { run }]) => run))
  }

  private noteSent(run: number, held: T, next: T, sureAt: number, isAnswered: boolean): void {
    const [there, wanted] = [this.entriesOf(held), this.entriesOf(next)]
    for (const key of new Set([...there.keys(), ...wanted.keys()])) {
      const [old, sent] = [there.get(key), wanted.get(key)]
      if (isDeepStrictEqual(old, sent)) continue
      const before = this.sent.get(key) ?? { versions: [], repeats: -1 }
      const repeats = before.repeats + (isAnswered ? 1 : 0)
      this.sent.set(key, { versions: [...before.versions, old, sent], run, repeats, sureAt })
    }
  }
}
