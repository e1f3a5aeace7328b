import toast from 'react-hot-toast'
import { appStore } from '../../appStore'
import { connectTvOrShowDialogAndThrow } from '../../tv/connection/connectTvOrShowDialogAndThrow'
import { currentRecordOf } from '../../tv/currentRecordOf'
import { type WindowTv } from '../../window/savedTvs'
import { sendFailureMessage } from '../../window/sendFailureMessage'
import { withPageKeptOpen } from '../../window/withPageKeptOpen'

/**
 * Every send that a user starts in the window begins with this function, before any picture is made. So rules for all
 * sends belong here, such as questions to the user. `start` connects the TVs. For a wall or a collection, it also sends
 * the pictures. For a single TV, call `connectForSendOrShowError` instead.
 *
 * Returns null if nothing is sent. The user then knows the reason already, so callers show no message.
 */
export async function runSendOrShowError<T>(
  tvs: readonly WindowTv[],
  attempt: 'connect' | 'send to wall' | 'sync collection' | 'resume sync',
  start: () => Promise<T>,
): Promise<T | null> {
  try {
    return await start()
  } catch (error) {
    console.error(`Failed to ${attempt}:`, error)
    toast.error(sendFailureMessage(error, tvs.length === 1 ? tvs[0]! : null, attempt))
    return null
  }
}

/**
 * Connects a TV for a send, and returns its saved record. Returns null if nothing is sent (see `runSendOrShowError`).
 *
 * The host also asks the TV for its current orientation, because the size of the pictures depends on it.
 */
export const connectForSendOrShowError = (
  tv: WindowTv,
  options?: Parameters<typeof connectTvOrShowDialogAndThrow>[1],
): Promise<WindowTv | null> =>
  runSendOrShowError([tv], 'connect', () =>
    withPageKeptOpen(async () => {
      try {
        await connectTvOrShowDialogAndThrow(tv, options)
      } catch (error) {
        if (options?.signal?.aborted) return null
        throw error
      }
      await appStore.getActions().tvManagement.loadSelectedTVs()
      return currentRecordOf(tv)
    }),
  )
