import type { UpdaterState } from '../../shared/bridge/updates'
import { hostBridge } from '../bridge'
import { appVersion } from '../window/appVersion'
import { toUserMessage } from '../window/toUserMessage'
import { runUpdateRequestOrShowError, failureMessages } from './runUpdateRequestOrShowError'
import { downloadUpdateIfConfirmed } from './downloadUpdateIfConfirmed'
import { showUpdateMessage } from './showUpdateMessage'

const failed = 'Failed to check for updates'

/**
 * Checks for updates at the user's request, and tells the user the result, even if there is no update. If there is one,
 * asks whether to download or install it.
 */
export async function checkForUpdates(): Promise<void> {
  try {
    const answer = await hostBridge.updater.check()
    if (answer.status === 'checking') await waitForRunningCheck()
    else await showUpdateOutcome(answer)
  } catch (error) {
    console.error('Update check failed:', error)
    await showUpdateMessage('error', toUserMessage(error, failed))
  }
}

/**
 * Waits for the result of a check that began earlier. Shows a message only if there is no update, because the sidebar
 * shows updates anyway.
 */
async function waitForRunningCheck(): Promise<void> {
  const status = await new Promise((resolve) => {
    const stop = hostBridge.updater.onStatusChange(({ status }) => {
      if (status === 'checking') return
      stop()
      resolve(status)
    })
  })
  if (status === 'idle') await showUpToDateMessage()
}

async function showUpdateOutcome({ status, info, error, progress }: UpdaterState): Promise<void> {
  if (status === 'idle') await showUpToDateMessage()
  else if (status === 'available') await downloadUpdateIfConfirmed(info)
  else if (status === 'ready') await askToInstall(info)
  else if (status === 'downloading')
    await showUpdateMessage('info', `The update is being downloaded (${progress}%).`)
  else if (status === 'error' && error) await showUpdateMessage('error', toUserMessage(error, failed))
  else if (status === 'unsupported')
    await showUpdateMessage('error', 'Auto-updater is not available for this build')
}

async function askToInstall(info: UpdaterState['info']): Promise<void> {
  const { response } = await hostBridge.dialog.message({
    type: 'info',
    title: 'Update Ready',
    message: info?.version ? `Orvella ${info.version} is ready to install` : 'An update is ready to install',
    detail: 'Orvella restarts to install it. Otherwise, it is installed when you quit.',
    buttons: ['Later', 'Restart & Update'],
    defaultId: 1,
    cancelId: 0,
    attachToWindow: false,
  })
  if (response === 1) await runUpdateRequestOrShowError(hostBridge.updater.install, failureMessages.install)
}

async function showUpToDateMessage(): Promise<void> {
  const title = "You're up to date!"
  const detail = `Orvella ${appVersion} is currently the newest version available.`
  await hostBridge.dialog.message({ title, message: title, detail, buttons: ['OK'], attachToWindow: false })
}
