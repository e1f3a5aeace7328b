import { setTimeout as pause } from 'node:timers/promises'
import type { ErrorCode } from '../../../shared/errorCodes'

/** Thrown if a download has failed because of the connection. Another attempt may succeed. */
export class ConnectionFailure extends Error {
  readonly code: ErrorCode = 'DOWNLOAD_FAILED'
}

/**
 * Thrown if a website has answered, but not sent the picture, for example because it was deleted there. The same
 * download would fail again.
 */
export class PictureUnavailable extends Error {
  readonly code: ErrorCode = 'DOWNLOAD_FAILED'

  constructor(status: number) {
    const isDeleted = status === 404 || status === 410
    super(
      isDeleted
        ? 'A picture is no longer on its website.'
        : "A picture's website didn't send it. Try again later, or choose another picture.",
      { cause: `HTTP status ${status}` },
    )
  }
}

const ATTEMPTS = 5

/**
 * Repeats downloads that fail because of the connection. The internet may be away for some seconds, for example after
 * the computer has woken up. Without further attempts, all remaining pictures of a sync would fail in this time.
 */
export class DownloadRetries {
  /**
   * True if the last download has failed in spite of all attempts. The next ones then get only one attempt, because
   * hundreds of pictures may follow.
   */
  private isOffline = false

  /** The pause doubles with each further attempt. */
  constructor(private readonly firstPauseMs: number) {}

  /** Repeats `download` only if it throws a `ConnectionFailure`. */
  async retryOnConnectionFailure<T>(download: () => Promise<T>): Promise<T> {
    for (let attempt = 1; ; attempt++) {
      try {
        const result = await download()
        this.isOffline = false
        return result
      } catch (error) {
        const hasNoConnection = error instanceof ConnectionFailure
        if (!hasNoConnection || this.isOffline || attempt === ATTEMPTS) {
          this.isOffline = hasNoConnection
          throw error
        }
      }
      await pause(this.firstPauseMs * 2 ** (attempt - 1))
    }
  }
}
