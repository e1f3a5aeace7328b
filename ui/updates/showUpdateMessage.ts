import toast from 'react-hot-toast'
import { hostBridge } from '../bridge'

/**
 * Shows a message about an update. While the window is closed, this is a message box: the user may have chosen "Check
 * for Updates" in the tray menu, and wouldn't see a toast.
 */
export async function showUpdateMessage(type: 'info' | 'error', message: string): Promise<void> {
  if (document.hidden) await hostBridge.dialog.message({ type, message, attachToWindow: false })
  else if (type === 'error') toast.error(message)
  else toast(message)
}
