import { useRef } from 'react'
import { Plug } from 'lucide-react'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { Spinner } from '../../parts/Spinner'
import { useTakeFocusOfReplacedElement } from '../../parts/hooks/useTakeFocusOfReplacedElement'
import type { TvConnection } from './useAutoConnectTv'
import styles from './TvScreen.module.css'

/**
 * Offers to connect the TV. If that fails, the user learns why from the host's dialog
 * (`reachTvOrShowDialogAndThrow.ts`), from the prompt to allow Orvella on the TV, or from the message of
 * `useConnectTv`.
 */
export function NotConnected({ connection: { availability, connect } }: { connection: TvConnection }) {
  return (
    <div className={styles.connection}>
      {availability === 'none' ? (
        <EmptyState icon={<Plug />} title="Not Connected" action={<ConnectToTv onClick={connect} />}>
          Connect to your TV to view and manage your art library.
        </EmptyState>
      ) : (
        <Connecting isAsking={availability === 'awaiting'} />
      )}
    </div>
  )
}

function ConnectToTv({ onClick }: { onClick(): void }) {
  const button = useRef<HTMLButtonElement>(null)
  useTakeFocusOfReplacedElement(button)
  return (
    <Button ref={button} variant="primary" onClick={onClick}>
      Connect to TV
    </Button>
  )
}

function Connecting({ isAsking }: { isAsking: boolean }) {
  const place = useRef<HTMLDivElement>(null)
  useTakeFocusOfReplacedElement(place)
  return (
    <div ref={place} tabIndex={-1}>
      <EmptyState
        icon={<Spinner size={32} />}
        title={isAsking ? 'Waiting for approval on your TV...' : 'Connecting to TV...'}
      >
        {isAsking && 'Choose Allow on the TV. Its art then appears here.'}
      </EmptyState>
    </div>
  )
}
