import type { JsonObject } from '../../../shared/jsonObject'
import type { TvRecord } from '../../../shared/bridge/tv'
import { tvNameOf } from '../../../shared/tvName'
import { TvUnreachableError } from '../../tv/tvErrors'
import { ToolError } from '../toolError'
import type { ToolContext } from './toolContext'
import { newWakeReason } from '../../tv/wakeReason'

/**
 * The longest time to wait until the user has answered the TV's question whether to allow Orvella. After that, the
 * assistant is told that the TV is asking.
 */
const QUESTION_MS = 20_000

/**
 * Connects a TV, and returns what the assistant is told about it. If the user has refused Orvella before, the TV asks
 * for permission again. If the user hasn't answered in time, the TV isn't connected yet, and the question stays on its
 * screen.
 */
export async function connectTvAndReport(
  { tv, tvConnections }: ToolContext,
  wanted: TvRecord,
): Promise<JsonObject> {
  const label = tvNameOf(wanted)
  const connected = { connected: true, tv_name: label }
  if (await tv.isConnectedAndAnswering(wanted)) return { ...connected, already_connected: true }
  const undecided = {
    connected: false,
    waiting_for_permission: true,
    tv_name: label,
    note: `${label} is asking to allow Orvella. Ask the person to accept it on the TV with the remote, then check with get_tv_status.`,
  }
  let question: NodeJS.Timeout | undefined
  try {
    return await new Promise<JsonObject>((resolve, reject) => {
      const onQuestion = () => (question ??= setTimeout(() => resolve(undecided), QUESTION_MS))
      const reached = tvConnections.reach(wanted, newWakeReason('a person asks an AI app to connect it'), {
        asksAgain: true,
        onQuestion,
      })
      reached.then(() => resolve(connected), reject)
    })
  } catch (error) {
    const hasAsked = question !== undefined || tvConnections.hasRefused(wanted)
    throw new ToolError(failureText(label, error, hasAsked), { cause: error })
  } finally {
    clearTimeout(question)
  }
}

function failureText(label: string, failure: unknown, hasAsked: boolean): string {
  if (hasAsked) {
    return `${label} asked whether to allow Orvella, and nobody has accepted. Ask the person to take the remote, then call connect_tv again.`
  }
  return failure instanceof TvUnreachableError
    ? `Couldn't reach ${label}. Make sure the TV is on, on the same network as this computer and not asleep, then try again.`
    : `Couldn't connect to ${label}. Make sure the TV is on and try again.`
}
