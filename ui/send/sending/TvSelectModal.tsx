import { useRef, useState } from 'react'
import toast from 'react-hot-toast'
import { Button } from '../../parts/Button'
import { ChoiceRow } from '../../parts/ChoiceRow'
import { Dialog } from '../../parts/Dialog'
import { SingleTvIcon } from '../../parts/WallIcon'
import { useTvLiveStates } from '../../tv/useTvLiveStates'
import { type WindowTv } from '../../window/savedTvs'
import { useStoreState } from '../../appStore'
import { sendFailureMessage } from '../../window/sendFailureMessage'
import styles from './TvSelectModal.module.css'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'

interface TvSelectModalProps<Connected> {
  isOpen: boolean
  title?: string
  message: string
  /** Connects the chosen TV. If this fails, an error message appears and the user can choose another TV. */
  connect(tv: WindowTv): Promise<Connected>
  /** Called with the result of `connect`, unless the user has closed the dialog. */
  onConnected(connected: Connected): void
  onClose(): void
}

/** Lets the user choose a TV and connects it, for example before a collection is synced. */
export function TvSelectModal<Connected>({
  isOpen,
  title = 'Select a TV',
  message,
  connect,
  onConnected,
  onClose,
}: TvSelectModalProps<Connected>) {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const [isConnecting, setConnecting] = useState(false)

  /**
   * Counts how often the user has closed the dialog. If the user closes it while a TV is connecting, `onConnected`
   * isn't called for this TV, even if the user has opened the dialog again.
   */
  const opening = useRef(0)
  const close = () => {
    opening.current++
    setConnecting(false)
    onClose()
  }

  const choose = async (tv: WindowTv) => {
    const own = opening.current
    setConnecting(true)
    try {
      const connected = await connect(tv)
      if (own === opening.current) onConnected(connected)
    } catch (error) {
      console.error(`Could not connect to ${tv.ip}:`, error)
      toast.error(sendFailureMessage(error, tv, 'connect'))
    } finally {
      if (own === opening.current) setConnecting(false)
    }
  }

  if (tvs.length === 0) {
    return (
      <Dialog
        isOpen={isOpen}
        title="No TVs Found"
        size="small"
        onClose={close}
        actions={
          <Button variant="primary" onClick={close}>
            OK
          </Button>
        }
      >
        Add a Samsung Frame TV in Settings to send images directly to your TV.
      </Dialog>
    )
  }
  return (
    <Dialog
      isOpen={isOpen}
      title={title}
      size="small"
      onClose={close}
      actions={
        <>
          <span role="status" className={styles.work}>
            {isConnecting && 'Connecting...'}
          </span>
          <Button disabled={isConnecting} onClick={close}>
            Cancel
          </Button>
        </>
      }
    >
      <p className={styles.message}>{message}</p>
      <TvChoices tvs={tvs} disabled={isConnecting} onChoose={(tv) => void choose(tv)} />
    </Dialog>
  )
}

interface TvChoicesProps {
  tvs: readonly WindowTv[]
  disabled: boolean
  onChoose(tv: WindowTv): void
}

function TvChoices({ tvs, disabled, onChoose }: TvChoicesProps) {
  const live = useTvLiveStates({ withArt: false })
  const isConnected = (tv: WindowTv) => live[tvKeyOf(tv) ?? '']?.state === 'authorized'
  return (
    <ul className={styles.tvs}>
      {tvs.map((tv) => (
        <li key={tv.ip}>
          <ChoiceRow
            icon={<SingleTvIcon orientation={tv.orientation} />}
            isLit={isConnected(tv)}
            name={tvNameOf(tv)}
            detail={isConnected(tv) ? 'Connected' : 'Tap to connect'}
            disabled={disabled}
            onClick={() => onChoose(tv)}
          />
        </li>
      ))}
    </ul>
  )
}
