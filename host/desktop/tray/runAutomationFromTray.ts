import type { MessageBoxOptions } from '../../../platform/desktop'
import type { Automation } from '../../../shared/bridge/automations'
import { deletesAllPhotosOnTv, questionBeforeClearingTv } from '../../../shared/automations/clearingTvs'
import type { Host } from '../../host'
import { getDialogIcon } from '../dialogIcon'
import { showTrayCommandFailure } from './showTrayCommandFailure'
import { describeAction } from './trayTexts'
import { shortTimingText } from './shortTimingText'

/**
 * Asks the user whether to run an automation, and then runs it. `automation` is the record that the menu showed. The
 * run uses the stored record, which may have changed since then.
 */
export async function runAutomationFromTray(
  host: Pick<Host, 'desktop' | 'scheduler' | 'tray'>,
  automation: Automation,
): Promise<void> {
  const { desktop, scheduler, tray } = host
  try {
    const question = { ...confirmRunDialogOptions(automation), icon: getDialogIcon(desktop) }
    const { response } = await desktop.showMessageBox(question)
    if (response !== 1) return
    try {
      const result = await scheduler.runNow(automation.id, 'tray')
      if ('skipped' in result && result.reason === 'already-running') {
        throw new Error('This automation is already running.')
      }
    } catch (error) {
      await showTrayCommandFailure(desktop, {
        title: 'Automation Failed',
        commandName: automation.name,
        error,
        reasonIfUnknown: 'Unknown automation error',
      })
    }
    await tray.updateTrayContextMenu()
  } catch (error) {
    console.error('Failed to run schedule from tray:', error)
  }
}

export function confirmRunDialogOptions(automation: Automation, locale?: string): MessageBoxOptions {
  const { name, action, ...when } = automation
  const what = describeAction(action)
  if (deletesAllPhotosOnTv(automation))
    return { ...questionBeforeClearingTv(name, what.toLowerCase()), noLink: true }
  const timing = shortTimingText(when, locale)
  return {
    type: 'question',
    title: 'Run Automation Now',
    message: `Run "${name}" now?`,
    detail: timing === 'Manual' ? what : `${what}\n\nAutomation timing: ${timing}`,
    buttons: ['Cancel', 'Run Now'],
    defaultId: 1,
    cancelId: 0,
    noLink: true,
  }
}
