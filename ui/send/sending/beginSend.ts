import toast from 'react-hot-toast'
import { appStore } from '../../appStore'
import { reachTv } from '../../tv/reachTv'
import { savedRecordOf } from '../../tv/savedRecordOf'
import { type WindowTv } from '../../window/savedTvs'
import { sendFailureMessage } from '../../window/sendFailureMessage'
import { withPageKeptOpen } from '../../window/withPageKeptOpen'

/**
 * Every send that a user starts in the window begins with this function, before any picture is made: sends to one TV
 * with `connectForSend`, sends to a wall and syncs of collections directly. So rules for all sends belong here, such as
 * questions to the user. `tvs` are the TVs that get pictures. `start` connects them. For a wall or a collection, it also
 * sends the pictures.
 *
 * Returns null if nothing is sent. The user knows the reason then, so callers show no message.
 */
export async function beginSend<T>(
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
 * Connects a TV for a send, and returns its saved record. Returns null if nothing is sent (see `beginSend`).
 *
 * The host also asks the TV how it hangs now, because the size of the pictures depends on it.
 */
export const connectForSend = (tv: WindowTv, options?: Parameters<typeof reachTv>[1]) =>
  beginSend([tv], 'connect', () =>
    withPageKeptOpen(async () => {
      try {
        await reachTv(tv, options)
      } catch (error) {
        if (options?.signal?.aborted) return null
        throw error
      }
      await appStore.getActions().tvManagement.loadSelectedTVs()
      return savedRecordOf(tv)
    }),
  )
