import { useContext, useMemo } from 'react'
import { Tv } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import type { MenuItem } from '../../parts/Menu'
import { SendToContext, type SendToOptions } from './sendToContext'

const key = 'send-to'
const label = 'Send to…'

/** Returns a function that opens the "Send to…" dialog, and functions for menus with the item "Send to…". */
export function useSendTo() {
  const openSendTo = useContext(SendToContext)
  return useMemo(
    () => ({
      openSendTo,
      getSendMenuItem: (images: readonly Artwork[], options: SendToOptions): MenuItem => ({
        key,
        label,
        icon: <Tv />,
        onClick: () => openSendTo(images, options),
      }),
      getSendContextMenuItem: () => ({ id: key, label }),
      /** Opens the dialog if `chosen` is the menu item "Send to…". Returns false for any other menu item. */
      handleSendContextSelection(
        chosen: string | null,
        images: readonly Artwork[],
        options: SendToOptions,
      ): boolean {
        if (chosen !== key) return false
        openSendTo(images, options)
        return true
      },
    }),
    [openSendTo],
  )
}
