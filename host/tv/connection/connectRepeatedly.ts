import { setTimeout as pause } from 'node:timers/promises'
import { notConnectedError, TvUnreachableError } from '../tvErrors'
import { NotAllowedError } from '../tvRefusals'
import type { TvConnection } from './tvConnection'

const LONGEST_PAUSE_MS = 1000

interface RepeatOptions {
  /** Makes one attempt, or joins the running one. */
  connect(): Promise<void>
  /** Whether there is another attempt after this failure. `triedForMs` is the time since the first attempt began. */
  mayTryAgain(failure: Error, triedForMs: number): boolean
  firstPauseMs: number
}

/**
 * Connects a TV. Repeats failed attempts as long as `mayTryAgain` allows it, unless the TV refuses Orvella. Doesn't
 * wake the TV.
 */
export async function connectRepeatedly(
  connection: Pick<TvConnection, 'state'>,
  { connect, mayTryAgain, firstPauseMs }: RepeatOptions,
): Promise<void> {
  const begun = Date.now()
  // If the TV has been showing its Allow question for a while, its viewer may not answer in time. So Orvella makes
  // another attempt after this question, and the TV then asks once more.
  let mayAskAgain = connection.state === 'asking'
  let pauseMs = firstPauseMs
  for (;;) {
    const failure = await connect().then(
      () => null,
      (error: Error) => error,
    )
    if (!failure) return
    const isAnswered = failure instanceof NotAllowedError && !mayAskAgain
    if (isAnswered || !mayTryAgain(failure, Date.now() - begun)) {
      throw failure instanceof TvUnreachableError ? failure : notConnectedError()
    }
    mayAskAgain = false
    await pause(pauseMs)
    // Without longer pauses, a TV that drops each new connection at once would get hundreds of them.
    if (!(failure instanceof TvUnreachableError)) pauseMs = Math.min(2 * pauseMs, LONGEST_PAUSE_MS)
  }
}
