import { setTimeout as pause } from 'node:timers/promises'
import type { PoolTimeLimits } from '../timeLimits'
import { NotAllowedError, notConnectedError, TvUnreachableError } from '../tvErrors'
import type { ConnectionState } from './connectionState'
import type { TvConnection } from './tvConnection'

export interface ReachOptions {
  /** False if the TV was removed or has refused Orvella. */
  mayConnect(): boolean
  /** Makes one attempt, or joins the running one. `watch` gets the connection's states until the attempt ends. */
  connect(watch: (state: ConnectionState) => void): Promise<void>
  /** Called when the TV shows the question whether to allow Orvella. */
  onQuestion?: () => void
  /** Searches for the TV at other addresses. Does nothing while such a search is running. */
  lookElsewhere(): void
  limits: PoolTimeLimits
}

/**
 * Wakes a TV and tries to connect it, again and again. How long depends on the TV: one without power gets less time
 * than one that is waking up, and the viewer of one that asks for permission gets the full time to answer.
 */
export async function reachTv(
  connection: TvConnection,
  { mayConnect, connect, onQuestion, lookElsewhere, limits }: ReachOptions,
): Promise<void> {
  const begun = Date.now()
  let end = 0
  let isOver = false
  let timer: NodeJS.Timeout | undefined
  const tryUntil = (time: number) => {
    end = Math.max(end, time)
    clearTimeout(timer)
    timer = setTimeout(() => {
      isOver = true
      // Ends the running attempt. Otherwise, the window would still show the TV as connecting.
      if (connection.state !== 'ready') connection.dropConnection()
    }, end - Date.now())
  }

  /** Whether the TV is at its address. A refused connection doesn't prove it, because another device may be there. */
  let isThere = false
  let questions = 0
  /** True if the TV's question was there before this call. Its viewer may have too little time left to answer it. */
  let isOldQuestion = connection.state === 'asking'
  const watch = (state: ConnectionState) => {
    if (state === 'off' || state === 'checking') return
    isThere = true
    tryUntil(begun + limits.reach)
    if (state !== 'asking') return
    questions += 1
    tryUntil(Date.now() + limits.question)
    onQuestion?.()
  }

  tryUntil(begun + limits.silence)
  // Searches again and again, because the TV may have been asleep during the last search.
  const search = setInterval(() => isThere || lookElsewhere(), limits.lookElsewhere)
  try {
    while (!isOver && mayConnect()) {
      // The connection to a TV that was just switched off looks open for some seconds, but the TV no longer answers.
      if (connection.isSwitchedOff && connection.state === 'ready') connection.dropConnection()
      connection.wakeIfSwitchedOff()
      const failure: unknown = await connect(watch).then(
        () => null,
        (error: unknown) => error,
      )
      if (!failure) return
      if (failure instanceof TvUnreachableError) {
        isThere = false
        if (failure.hasRefused) tryUntil(begun + limits.reach)
      }
      // The TV may ask a second time if the first question was an old one, or if the connection was lost during it.
      if (questions > 1 || (failure instanceof NotAllowedError && !isOldQuestion)) break
      isOldQuestion = false
      await pause(limits.look)
    }
    if (connection.state === 'ready' && mayConnect()) return
    throw isOver && !isThere ? new TvUnreachableError(connection.currentTv!.ip) : notConnectedError()
  } finally {
    clearTimeout(timer)
    clearInterval(search)
  }
}
