import { useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import { Button } from '../../parts/Button'
import { ChoiceButton } from '../../parts/ChoiceButton'
import { Dialog } from '../../parts/Dialog'
import { SingleTvIcon } from '../../parts/WallIcon'
import { SHOW_CONNECTING_AFTER_MS } from '../../tv/connection/connectTvOrShowDialogAndThrow'
import { useTvLiveStates } from '../../tv/connection/useTvLiveStates'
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
  /**
   * Connects the chosen TV. If this fails, an error message appears. The signal is aborted if the user closes the
   * dialog or chooses another TV meanwhile.
   */
  connect(tv: WindowTv, signal: AbortSignal): Promise<Connected>
  /** Called with the result of `connect`, unless the signal was aborted. */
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
  /** The chosen TV, if connecting takes longer than `SHOW_CONNECTING_AFTER_MS`. Otherwise null. */
  const [connecting, setConnecting] = useState<WindowTv | null>(null)
  /** Aborted when the user chooses another TV or closes the dialog. */
  const choice = useRef<AbortController>(null)
  useEffect(() => () => choice.current?.abort(), [])
  const close = () => {
    choice.current?.abort()
    setConnecting(null)
    onClose()
  }

  const choose = async (tv: WindowTv) => {
    choice.current?.abort()
    const { signal } = (choice.current = new AbortController())
    const isWanted = () => !signal.aborted
    setConnecting(null)
    const timer = window.setTimeout(() => isWanted() && setConnecting(tv), SHOW_CONNECTING_AFTER_MS)
    try {
      const connected = await connect(tv, signal)
      if (isWanted()) onConnected(connected)
    } catch (error) {
      if (!isWanted()) return
      console.error(`Could not connect to ${tv.ip}:`, error)
      toast.error(sendFailureMessage(error, tv, 'connect'))
    }
    window.clearTimeout(timer)
    if (isWanted()) setConnecting(null)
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
            {connecting && `Connecting to ${tvNameOf(connecting)}...`}
          </span>
          <Button onClick={close}>Cancel</Button>
        </>
      }
    >
      <p className={styles.message}>{message}</p>
      <TvChoices tvs={tvs} onChoose={(tv) => void choose(tv)} />
    </Dialog>
  )
}

interface TvChoicesProps {
  tvs: readonly WindowTv[]
  onChoose(tv: WindowTv): void
}

function TvChoices({ tvs, onChoose }: TvChoicesProps) {
  const live = useTvLiveStates({ withArt: false })
  const isConnected = (tv: WindowTv) => live[tvKeyOf(tv) ?? '']?.state === 'authorized'
  return (
    <ul className={styles.tvs}>
      {tvs.map((tv) => (
        <li key={tvKeyOf(tv)}>
          <ChoiceButton
            icon={<SingleTvIcon orientation={tv.orientation} />}
            isConnected={isConnected(tv)}
            name={tvNameOf(tv)}
            detail={isConnected(tv) ? 'Connected' : 'Tap to connect'}
            onClick={() => onChoose(tv)}
          />
        </li>
      ))}
    </ul>
  )
}
