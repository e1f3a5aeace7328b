/*
 * Asks the host to check for updates and reports the outcome: a message box when there is nothing
 * new, a toast for an error or an unsupported build. Other statuses, such as a download under way,
 * end without a message.
 */
import toast from 'react-hot-toast'
import { hostBridge } from '../bridge'
import { appVersion } from './appVersion'
import { toUserMessage } from './toUserMessage'

const failed = 'Failed to check for updates'

/** Asked for by the application menu: also says when there is nothing new. */
export async function checkForUpdates(): Promise<void> {
  try {
    const { status, error } = await hostBridge.updater.check()
    if (status === 'idle') {
      await hostBridge.dialog.message({
        title: "You're up to date!",
        message: "You're up to date!",
        detail: `Orvella ${appVersion} is currently the newest version available.`,
        buttons: ['OK'],
        attachToWindow: false,
      })
    } else if (status === 'error' && error) {
      toast.error(toUserMessage(error, failed))
    } else if (status === 'unsupported') {
      toast.error('Auto-updater is not available for this build')
    }
  } catch (error) {
    // Reached when a call to the host rejects, unlike the "error" status, which arrives as a
    // normal answer.
    console.error('Update check failed from menu:', error)
    toast.error(toUserMessage(error, failed))
  }
}
