import toast from 'react-hot-toast'
import { toUserMessage } from '../../window/toUserMessage'

/** What users read when the host gives no reason of its own. */
export const refusals = {
  download: 'Failed to start update download',
  install: 'The update is not ready to install yet.',
  move: 'Could not move Orvella to Applications.',
}

/** Asks the host for a step of an update. Answers whether it has begun; if not, the user is told why. */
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
