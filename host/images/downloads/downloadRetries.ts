import { setTimeout as pause } from 'node:timers/promises'
import type { ErrorCode } from '../../../shared/errorCodes'

/** Thrown if a download has failed because of the connection. Another attempt may succeed. */
export class ConnectionFailure extends Error {
  readonly code: ErrorCode = 'DOWNLOAD_FAILED'
}

/** Thrown if a website has answered, but not sent the picture, for example because it was deleted there. */
export class PictureUnavailable extends Error {
  readonly code: ErrorCode = 'DOWNLOAD_FAILED'
  /** True if another attempt may succeed, for example because the website is overloaded. */
  readonly isTemporary: boolean

  constructor(status: number) {
    const isDeleted = status === 404 || status === 410
    super(
      isDeleted
        ? 'A picture is no longer on its website.'
        : "A picture's website didn't send it. Try again later, or choose another picture.",
      { cause: `HTTP status ${status}` },
    )
    this.isTemporary = status === 429 || status >= 500
  }
}

const ATTEMPTS = 5

/**
 * Repeats downloads that fail because of the connection or because a website is overloaded. Both often last only some
 * seconds: the connection comes back after the computer has woken up, and museums refuse requests that follow each other
 * too fast. Without further attempts, all remaining pictures of a sync would fail in this time.
 */
export class DownloadRetries {
  /**
   * Contains each website that was still overloaded at the last attempt, and "connection" if the connection was still
   * lost. The next downloads then get only one attempt, because hundreds of pictures may follow.
   */
  private readonly outages = new Set<string>()

  /** The pause doubles with each further attempt. */
  constructor(private readonly firstPauseMs: number) {}

  /** Repeats `download` only if another attempt may succeed. */
  async retryTemporaryFailures<T>(website: string, download: () => Promise<T>): Promise<T> {
    for (let attempt = 1; ; attempt++) {
      try {
        const result = await download()
        this.outages.delete('connection')
        this.outages.delete(website)
        return result
      } catch (error) {
        const isWebsiteDown = error instanceof PictureUnavailable && error.isTemporary
        if (!isWebsiteDown && !(error instanceof ConnectionFailure)) throw error
        const outage = isWebsiteDown ? website : 'connection'
        if (this.outages.has(outage) || attempt === ATTEMPTS) {
          this.outages.add(outage)
          throw error
        }
      }
      await pause(this.firstPauseMs * 2 ** (attempt - 1))
    }
  }
}
