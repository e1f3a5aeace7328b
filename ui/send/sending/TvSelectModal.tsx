import { useState } from 'react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import type { Orientation } from '../../../shared/bridge/pictures'
import { Button } from '../../parts/Button'
import { ChoiceRow } from '../../parts/ChoiceRow'
import { Dialog } from '../../parts/Dialog'
import { SingleTvIcon } from '../../parts/WallIcon'
import type { WindowTv } from '../../window/savedTvs'
import { useStoreActions, useStoreState } from '../../window/store/appStore'
import { withConnectionInUse } from '../../tv/connectionInUse'
import { ensureTvWithinReach } from '../../tv/ensureTvConnected'
import { useMainConnection } from '../../tv/mainConnection'
import { announceSendResults } from './sendResults'
import { couldNotConnectMessage, tvNameOf } from '../../tv/sendTarget'
import { useSingleSend } from './useSingleSend'
import styles from './TvSelectModal.module.css'

interface TvSelectModalProps {
  isOpen: boolean
  /** Without one, the chosen TV is only connected. */
  image?: Artwork | null
  onClose(): void
  onSendComplete?(): void
  title?: string
  message?: string
  orientation?: Orientation | null
}

/** The choice of a TV, which gets the picture at once. */
export function TvSelectModal({
  isOpen,
  image,
  onClose,
  onSendComplete,
  title = 'Select a TV',
  message = 'Choose a TV to send this image to',
  orientation,
}: TvSelectModalProps) {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const orientationMode = useStoreState((state) => state.orientationMode.value)
  const setSendTarget = useStoreActions((actions) => actions.sendTargetTvIp.set)
  const [work, setWork] = useState<'Connecting...' | 'Sending...' | null>(null)
  const { sendImageToTV } = useSingleSend()

  const sendTo = async (tv: WindowTv) => {
    setWork('Connecting...')
    try {
      setSendTarget(tv.ip)
      await withConnectionInUse(async () => {
        const { error } = await ensureTvWithinReach([tv])
        if (error) throw new Error(couldNotConnectMessage(tv))
        if (!image) return
        setWork('Sending...')
        const wanted = { image, orientationMode: orientation ?? orientationMode, tvs: [tv] }
        announceSendResults((await sendImageToTV(wanted)).uploads)
        onSendComplete?.()
      })
      onClose()
    } catch (error) {
      console.error('Error sending to TV:', error)
      toast.error('Failed to upload to TV')
    } finally {
      setWork(null)
    }
  }

  if (tvs.length === 0) {
    return (
      <Dialog
        isOpen={isOpen}
        title="No TVs Found"
        size="small"
        onClose={onClose}
        actions={
          <Button variant="primary" onClick={onClose}>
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
      onClose={onClose}
      actions={
        <>
          <span role="status" className={styles.work}>
            {work}
          </span>
          <Button disabled={work !== null} onClick={onClose}>
            Cancel
          </Button>
        </>
      }
    >
      <p className={styles.message}>{message}</p>
      <TvChoices tvs={tvs} disabled={work !== null} onChoose={(tv) => void sendTo(tv)} />
    </Dialog>
  )
}

interface TvChoicesProps {
  tvs: readonly WindowTv[]
  disabled: boolean
  onChoose(tv: WindowTv): void
}

function TvChoices({ tvs, disabled, onChoose }: TvChoicesProps) {
  const { state, ip: connectedIp } = useMainConnection()
  const isConnectedTo = (tv: WindowTv) => state === 'authorized' && connectedIp === tv.ip
  return (
    <ul className={styles.tvs}>
      {tvs.map((tv) => (
        <li key={tv.ip}>
          <ChoiceRow
            icon={<SingleTvIcon orientation={tv.orientation} />}
            isLit={isConnectedTo(tv)}
            name={tvNameOf(tv)}
            detail={isConnectedTo(tv) ? 'Connected' : 'Tap to connect'}
            disabled={disabled}
            onClick={() => onChoose(tv)}
          />
        </li>
      ))}
    </ul>
  )
}
