import toast from 'react-hot-toast'
import { hostBridge } from '../bridge'

/**
 * Tells the user the result of something that they have just asked for. While the window is closed, for example after a
 * click in the tray's menu, the result appears in a dialog of its own.
 */
export async function tellUpdateResult(type: 'info' | 'error', message: string): Promise<void> {
  if (document.hidden) {
    const dialog = { type, title: 'Orvella Updates', message, buttons: ['OK'], attachToWindow: false }
    await hostBridge.dialog.message(dialog)
  } else if (type === 'error') toast.error(message)
  else toast(message)
}
