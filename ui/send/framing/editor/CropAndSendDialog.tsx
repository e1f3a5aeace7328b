import { useState } from 'react'
import { Button } from '../../../parts/Button'
import { useGetUnmountSignal } from '../../../parts/hooks/useGetUnmountSignal'
import type { WindowTv } from '../../../window/savedTvs'
import { withPageKeptOpen } from '../../../window/withPageKeptOpen'
import { connectForSendOrShowError } from '../../sending/runSendOrShowError'
import type { CropAndSendProps } from './CropAdjustModal'
import { PictureEditorDialog } from './PictureEditorDialog'
import { usePictureEditing } from './usePictureEditing'
import { useTvAndOrientation } from './useTvAndOrientation'

/** The crop dialog with buttons that save the picture or send it to a TV. */
export function CropAndSendDialog(opened: CropAndSendProps) {
  const { saveToCollection, tempOnlyTvSend, onSendOrSave } = opened
  const { tv, orientationMode } = useTvAndOrientation(opened)
  const picture = usePictureEditing({ ...opened, orientationMode })
  const [phase, setPhase] = useState<'ordered' | 'connecting' | null>(null)
  const leaving = useGetUnmountSignal()

  const send = async (chosen: WindowTv) => {
    const adjustment = picture.toAdjustment()
    picture.actions.endDrawing()
    setPhase('ordered')
    // `withPageKeptOpen` prevents the page from being closed until `onSendOrSave` has begun its work.
    await withPageKeptOpen(async () => {
      const signal = leaving()
      const reached = await connectForSendOrShowError(chosen, {
        onConnecting: () => setPhase('connecting'),
        signal,
      })
      if (reached && !signal?.aborted) onSendOrSave(adjustment, reached)
    })
    setPhase(null)
  }
  const save = () => onSendOrSave(picture.toAdjustment(), null)

  const wish = tv ? 'Send to TV' : saveToCollection ? 'Save to Collection' : 'Save'
  return (
    <PictureEditorDialog
      onClose={opened.onClose}
      picture={picture}
      orientationMode={orientationMode}
      isBusy={phase !== null}
      buttons={
        <>
          {tv && !tempOnlyTvSend && (
            <Button disabled={phase !== null} onClick={save}>
              Save to Collection
            </Button>
          )}
          <Button variant="primary" busy={phase !== null} onClick={() => (tv ? void send(tv) : save())}>
            {phase === 'connecting' ? 'Connecting...' : wish}
          </Button>
        </>
      }
    />
  )
}
