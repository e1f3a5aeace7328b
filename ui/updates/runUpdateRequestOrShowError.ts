import { toUserMessage } from '../window/toUserMessage'
import { showUpdateMessage } from './showUpdateMessage'

/** The messages for the user if the host gives no reason for a failure. */
export const failureMessages = {
  download: 'Failed to start update download',
  install: 'The update is not ready to install yet.',
  move: 'Could not move Orvella to Applications.',
}

/** Asks the host to start a step of an update. Returns whether it has started. If not, tells the user why. */
export async function runUpdateRequestOrShowError(
  request: () => Promise<{ ok: boolean; message?: string }>,
  failureMessage: string,
): Promise<boolean> {
  let why: unknown
  try {
    const { ok, message } = await request()
    if (ok) return true
    why = message
  } catch (error) {
    console.error(failureMessage, error)
    why = error
  }
  await showUpdateMessage('error', toUserMessage(why, failureMessage))
  return false
}
