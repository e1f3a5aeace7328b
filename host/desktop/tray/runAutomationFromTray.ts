import type { MessageBoxOptions } from '../../../platform/desktop'
import type { Automation } from '../../../shared/bridge/automations'
import type { Host } from '../../host'
import { getDialogIcon } from '../dialogIcon'
import { showTrayCommandFailure } from './showTrayCommandFailure'
import { describeAction } from './trayTexts'
import { timingForTray } from './timingForTray'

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
    const question = { ...trayRunQuestion(automation), icon: getDialogIcon(desktop) }
    const { response } = await desktop.showMessageBox(question)
    if (response !== 1) return
    try {
      const result = await scheduler.runAutomationById(automation.id, { source: 'tray' })
      if ('skipped' in result && result.reason === 'already-running') {
        throw new Error('This automation is already running.')
      }
    } catch (error) {
      await showTrayCommandFailure(
        desktop,
        'Automation Failed',
        automation.name,
        error,
        'Unknown automation error',
      )
    }
    await tray.updateTrayContextMenu()
  } catch (error) {
    console.error('Failed to run schedule from tray:', error)
  }
}

export function trayRunQuestion({ name, action, ...when }: Automation, locale?: string): MessageBoxOptions {
  const what = describeAction(action)
  const common = { defaultId: 1, cancelId: 0, noLink: true }
  if (action.type === 'sync-collection' && action.params.clearExisting) {
    return {
      ...common,
      type: 'warning',
      title: 'Replace Current TV Art',
      message: 'Delete all current art on your TV?',
      detail: `"${name}" will ${what.toLowerCase()} and remove everything currently stored in My Photos on your TV before syncing. This cannot be undone.`,
      buttons: ['Cancel', 'Delete & Run'],
    }
  }
  const timing = timingForTray(when, locale)
  return {
    ...common,
    type: 'question',
    title: 'Run Automation Now',
    message: `Run "${name}" now?`,
    detail: timing === 'Manual' ? what : `${what}\n\nAutomation timing: ${timing}`,
    buttons: ['Cancel', 'Run Now'],
  }
}
