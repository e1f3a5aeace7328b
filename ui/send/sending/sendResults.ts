import { createElement } from 'react'
import { Monitor } from 'lucide-react'
import toast from 'react-hot-toast'
import type { UploadResult } from '../../../shared/bridge/sending'
import { tvNameOf, type NamedTv } from '../../tv/sendTarget'

export interface SentUpload extends Partial<UploadResult> {
  tv: NamedTv
  /** The user has read the result on a card. */
  announcedOnCard?: boolean
}

export function announceSendResults(uploads: readonly SentUpload[]): void {
  for (const { tv, skippedDuplicate, announcedOnCard } of uploads) {
    if (announcedOnCard) continue
    if (skippedDuplicate) toast(`Already on ${tvNameOf(tv)}`, { icon: createElement(Monitor) })
    else toast.success(`Sent to ${tvNameOf(tv)}`)
  }
}
