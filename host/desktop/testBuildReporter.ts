/** A send as a diagnostic report tells of it. */
export interface RecentSend {
  at: string
  via: string
  tvName: string
  ok: boolean
  duplicate: boolean
  error: string | null
  seconds: number | null
}

export interface EndedSend {
  via: 'Send to' | 'Wall'
  tvName: string | null | undefined
  ok: boolean
  duplicate?: boolean
  error?: string | null
  /** In milliseconds since the epoch. */
  startedAt?: number
}

const MAX_SENDS = 15
const LONGEST_ERROR = 140

/** Remembers for diagnostic reports what has lately been sent to which TV. */
export class TestBuildReporter {
  /** Newest first. */
  readonly recentSends: RecentSend[] = []

  constructor(private readonly now: () => number = Date.now) {}

  recordSend({ via, tvName, ok, duplicate = false, error, startedAt }: EndedSend): void {
    const now = this.now()
    this.recentSends.unshift({
      at: new Date(now).toISOString(),
      via,
      tvName: tvName || 'TV',
      ok,
      duplicate,
      error: error ? error.slice(0, LONGEST_ERROR) : null,
      seconds: startedAt ? Math.round((now - startedAt) / 100) / 10 : null,
    })
    this.recentSends.length = Math.min(this.recentSends.length, MAX_SENDS)
  }
}
