import type { Desktop } from '../../../platform/desktop'
import { getDialogIcon } from '../dialogIcon'

interface TrayCommandFailure {
  title: string
  commandName: string
  error: unknown
  /** Shown instead of the error's message if it has none. */
  reasonIfUnknown: string
}

export async function showTrayCommandFailure(
  desktop: Desktop,
  { title, commandName, error, reasonIfUnknown }: TrayCommandFailure,
): Promise<void> {
  await desktop.showMessageBox({
    type: 'error',
    title,
    message: `Could not run "${commandName}"`,
    detail: (error instanceof Error && error.message) || reasonIfUnknown,
    buttons: ['OK'],
    defaultId: 0,
    cancelId: 0,
    noLink: true,
    icon: getDialogIcon(desktop),
  })
}
