import toast from 'react-hot-toast'
import type { UpdaterState } from '../../../shared/bridge/application'
import { hostBridge } from '../../bridge'
import { appVersion } from '../../window/appVersion'
import { toUserMessage } from '../../window/toUserMessage'
import { promptUpdateDownload } from './promptUpdateDownload'

const failed = 'Failed to check for updates'

/** Checks for updates because the user has asked for it. So the user is also told if there is no update. */
export async function checkForUpdates(): Promise<void> {
  try {
    await showUpdateOutcome(await hostBridge.updater.check())
  } catch (error) {
    console.error('Update check failed from menu:', error)
    toast.error(toUserMessage(error, failed))
  }
}

/** Tells the user the result of a check. Does nothing for states that aren't results, such as a running download. */
export async function showUpdateOutcome({ status, info, error }: UpdaterState): Promise<void> {
  if (status === 'idle') await showUpToDateMessage()
  else if (status === 'available') await promptUpdateDownload(info)
  else if (status === 'error' && error) toast.error(toUserMessage(error, failed))
  else if (status === 'unsupported') toast.error('Auto-updater is not available for this build')
}

export async function showUpToDateMessage({
  detail = `Orvella ${appVersion} is currently the newest version available.`,
} = {}): Promise<void> {
  const title = "You're up to date!"
  await hostBridge.dialog.message({ title, message: title, detail, buttons: ['OK'], attachToWindow: false })
}
