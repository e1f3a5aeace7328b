import type { Desktop } from '../../../platform/desktop'
import { getDialogIcon } from '../dialogIcon'

export async function showTrayCommandFailure(
  desktop: Desktop,
  title: string,
  commandName: string,
  error: unknown,
  unknownReason: string,
): Promise<void> {
  await desktop.showMessageBox({
    type: 'error',
    title,
    message: `Could not run "${commandName}"`,
    detail: (error instanceof Error && error.message) || unknownReason,
    buttons: ['OK'],
    defaultId: 0,
    cancelId: 0,
    noLink: true,
    icon: getDialogIcon(desktop),
  })
}
