import toast from 'react-hot-toast'
import { toUserMessage } from '../window/toUserMessage'

/** The messages for the user if the host gives no reason for a failure. */
export const refusals = {
  download: 'Failed to start update download',
  install: 'The update is not ready to install yet.',
  move: 'Could not move Orvella to Applications.',
}

/** Asks the host to start a step of an update. Returns whether it has started, and otherwise tells the user why not. */
export async function beginStep(
  request: () => Promise<{ ok: boolean; message?: string }>,
  refusal: string,
): Promise<boolean> {
  let why: unknown
  try {
    const { ok, message } = await request()
    if (ok) return true
    why = message
  } catch (error) {
    console.error(refusal, error)
    why = error
  }
  toast.error(toUserMessage(why, refusal))
  return false
}
