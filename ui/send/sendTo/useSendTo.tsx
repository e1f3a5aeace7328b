import { useContext, useMemo } from 'react'
import { Tv } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import type { MenuItem } from '../../parts/Menu'
import { SendToContext, type SendToOptions } from './sendTo'

const key = 'send-to'
const label = 'Send to…'

/** "Send to…" for any screen: as a function, and as an item of its menus. */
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
      /** Whether the chosen item was this one. */
      handleSendContextSelection(
        chosen: string | null,
        images: readonly Artwork[],
        options: SendToOptions,
      ): boolean {
        if (chosen !== key) return false
        openSendTo(images, options)
        return true
      },
      chooseAndSend(images: readonly Artwork[], options: SendToOptions): Promise<true> {
        openSendTo(images, options)
        return Promise.resolve(true)
      },
    }),
    [openSendTo],
  )
}
