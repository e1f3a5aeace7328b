/*
 * Shows a dialog with the number of TVs it is given and a line for each. It keeps no state, so the
 * caller holds `isOpen` and the list.
 */
import { Tv } from 'lucide-react'
import type { TvPresence } from '../../../../../shared/bridge/sending'
import { Dialog } from '../../../../parts/Dialog'
import styles from './TvTrackingModal.module.css'

interface TvTrackingModalProps {
  isOpen: boolean
  tvTargets: readonly TvPresence[]
  title?: string
  onClose(): void
}

/** A dialog that lists the TVs that have a certain artwork. */
export function TvTrackingModal({ isOpen, tvTargets, title = 'On Your TVs', onClose }: TvTrackingModalProps) {
  // Only 1 takes the singular, so an empty list reads "0 TVs have".
  const { length } = tvTargets
  return (
    <Dialog
      isOpen={isOpen}
      size="small"
      title={title}
      icon={<Tv aria-hidden />}
      closeLabel="Close TV list"
      onClose={onClose}
    >
      <p className={styles.count}>
        {length === 1 ? '1 TV has' : `${length} TVs have`} this artwork right now.
      </p>
      <ul className={styles.tvs}>
        {tvTargets.map(({ tvKey, name, lastSentAt }) => {
          const sent = sentText(lastSentAt)
          return (
            <li key={tvKey}>
              <strong>{name || 'TV'}</strong>
              <span>On TV now</span>
              {sent && <span className={styles.sent}>{sent}</span>}
            </li>
          )
        })}
      </ul>
    </Dialog>
  )
}

function sentText(time: string | null | undefined): string | null {
  // `NaN` makes a missing time an invalid date. `new Date(null)` would be a valid date in 1970 and
  // be shown as one. A text that can't be parsed also ends in null, and the TV is then listed
  // without a time.
  const date = new Date(time ?? NaN)
  if (Number.isNaN(date.getTime())) return null
  // The year is left out of the text.
  const shown = { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' } as const
  return `Last sent ${date.toLocaleString(undefined, shown)}`
}
