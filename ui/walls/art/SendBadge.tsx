import { Check, CircleAlert, Clock } from 'lucide-react'
import { Spinner } from '../../parts/Spinner'
import type { SendStatus } from './wallSendProgress'

const icons = {
  waiting: <Clock aria-hidden />,
  sending: <Spinner />,
  done: <Check aria-hidden />,
  failed: <CircleAlert aria-hidden />,
}

/** The progress of a send to one TV. */
export const SendBadge = ({ status, progress }: SendStatus) => (
  <>
    {icons[status]}
    <span>{sendStatusText({ status, progress })}</span>
  </>
)

function sendStatusText({ status, progress }: SendStatus): string {
  switch (status) {
    case 'waiting':
      return 'Up next'
    case 'sending':
      return progress ? `Sending ${progress.index + 1} of ${progress.total}` : 'Sending'
    case 'done':
      return 'Sent'
    case 'failed':
      return "Couldn't send"
  }
}
