import { setTimeout } from 'node:timers/promises'
import type { SavedTv } from '../../../shared/bridge/settings'
import { messageOf } from '../../../shared/messageOf'
import { getTvDisplayName } from '../../tv/identity'
import { isOnItsWay } from '../assistantTv'
import { ToolError } from '../toolError'
import type { ToolContext } from './context'

const LOOK_MS = 250
/** How long its viewer may take to choose before the assistant is told that the TV asks. */
const QUESTION_MS = 20_000

/** Brings the main connection to a TV. While that asks its viewer, the connection stays there after the answer, too. */
export async function connectTv({ invoke, tv }: ToolContext, wanted: SavedTv): Promise<unknown> {
  const label = getTvDisplayName(wanted)
  const connected = { connected: true, tv_name: label }
  const undecided = {
    connected: false,
    waiting_for_permission: true,
    tv_name: label,
    note: `${label} is asking to allow Orvella. Ask the person to accept it on the TV with the remote, then check with get_tv_status.`,
  }
  const isThere = () => tv.stateOf(wanted) === 'authorized'
  /** Then it is on, and has asked its viewer if it doesn't let Orvella in. */
  let hasAnswered = false

  /** Waits for an attempt to end. False when the TV's viewer takes too long to choose. */
  const hasEnded = async (isOpening = () => false) => {
    for (let asked = 0; asked < QUESTION_MS;) {
      const state = tv.stateOf(wanted)
      if (!isOnItsWay(state) && !isOpening()) return true
      if (state === 'awaiting_authorization') {
        hasAnswered = true
        asked += LOOK_MS
      }
      await setTimeout(LOOK_MS)
    }
    return false
  }

  const reach = async () => {
    for (let isLast = false; ; isLast = true) {
      let failure: unknown = null
      let isOpening = true
      void invoke('tvConnection.connect', wanted)
        .then(
          ({ success }) => (hasAnswered ||= success),
          (error: unknown) => (failure = error),
        )
        .then(() => (isOpening = false))
      if (!(await hasEnded(() => isOpening))) return undecided
      if (isThere()) return connected
      if (!hasAnswered) throw new ToolError(failureText(label, failure))
      // The TV may have been asking for a while already. Its question has run out then, and a new one helps.
      if (isLast || tv.connection?.hasRefused(wanted)) {
        throw new ToolError(
          `${label} asked whether to allow Orvella, and nobody has accepted. Ask the person to take the remote, then call connect_tv again.`,
        )
      }
    }
  }

  if (isThere()) {
    // A TV that has lost its power says no goodbye.
    if (await invoke('tvArt.getCurrentArt').catch(() => null))
      return { ...connected, already_connected: true }
    if (isThere()) await invoke('tvConnection.disconnect')
  }
  // An earlier call may hold the connection for this very question.
  if (!(await hasEnded())) return undecided
  if (isThere()) return connected
  return new Promise((resolve, reject) => {
    const reachAndStay = async () => {
      resolve(await reach())
      await tv.stayWhileAsking(wanted)
    }
    tv.hold(reachAndStay).catch(reject)
  })
}

function failureText(label: string, failure: unknown): string {
  if (!failure) return `Couldn't connect to ${label}. Make sure the TV is on and try again.`
  const reason = messageOf(failure)
  const isUnreachable =
    (failure instanceof Error && failure.name === 'TvUnreachableError') || /not reachable/i.test(reason)
  return isUnreachable
    ? `Couldn't reach ${label}. Make sure the TV is on, on the same network as this computer and not asleep, then try again.`
    : `Couldn't connect to ${label}: ${reason}`
}
