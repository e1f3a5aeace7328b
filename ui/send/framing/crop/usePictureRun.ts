import { useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../../shared/artwork'
import { isOutOfReach } from '../../../../shared/errorCodes'
import { reloadCollections } from '../../../collections/reloadCollections'
import type { WindowTv } from '../../../window/savedTvs'
import { withConnectionInUse } from '../../../tv/connectionInUse'
import { connectSendTarget } from '../../sending/connectSendTarget'
import { sendFailureMessage } from '../../sending/sendFailureMessage'
import { deleteTemporaryPicture } from '../../sending/temporaryPictures'
import type { OpenedPicture } from './CropAdjustModal'
import { deliverPicture } from '../../sending/deliverPicture'
import { markCopySent } from '../../sending/localCopies'
import type { Rendered } from './renderAdjusted'

export interface Run {
  /** The TV that the picture is sent to; null if it is only saved. */
  tv: WindowTv | null
  render(tv: WindowTv | null): Promise<Rendered>
  /**
   * True if the user has started this picture by a click. False in an automatic import, which has already connected the
   * TV.
   */
  isByHand: boolean
  /** The user's choices as a text, to find out at another attempt whether they have changed. */
  look?: string
}

interface State {
  /** Identifies the picture to which the other fields belong. */
  key: string
  phase: 'connecting' | 'processing' | null
  /** The message about the last failure. */
  error: string | null
}

interface Save {
  key: string
  look?: string
  path: string | null
  artwork: Artwork
}

const idle = { phase: null, error: null }

/**
 * Makes the opened picture, saves it and sends it. Deletes its temp files and shows error messages. After a success,
 * `phase` stays "processing" until the caller opens the next picture or closes the dialog. If the user closes the dialog
 * earlier, the work continues.
 */
export function usePictureRun({
  image,
  tv = null,
  sendOnCard,
  saveToCollection = false,
  tempOnlyTvSend = false,
  currentIndex = 0,
  totalCount = 1,
  onComplete,
  onSkip,
  onNotSent,
}: OpenedPicture) {
  const key = `${currentIndex} ${image.id}`
  const [state, setState] = useState<State>({ key, ...idle })
  const running = useRef<string | null>(null)
  /** The last saved picture. Another attempt to send it with the same choices doesn't save a second copy. */
  const lastSave = useRef<Save | null>(null)
  /** True once the TV couldn't be reached. The other pictures of an automatic import are then only saved. */
  const [isTvAway, setTvAway] = useState(false)
  const noteSave = useReloadAfterSaves()

  const start = async ({ tv: chosen, render, isByHand, look }: Run) => {
    if (running.current === key) return
    running.current = key
    const earlier = lastSave.current?.key === key ? lastSave.current : null
    let savedPath = earlier?.path ?? null

    const makeAndDeliver = async () => {
      let target = isByHand || !isTvAway ? chosen : null
      if (target && isByHand) {
        target = await connectSendTarget(target, {
          onConnecting: () => setState({ ...idle, key, phase: 'connecting' }),
        })
      }
      setState({ ...idle, key, phase: 'processing' })
      const rendered = await render(target)
      try {
        const isOnTv = await deliverPicture(rendered, {
          tv: target,
          source: image,
          isSaved: earlier !== null && earlier.look === look,
          isSendOnly: tempOnlyTvSend,
          isForCollection: saveToCollection,
          isInSequence: totalCount > 1,
          isLast: currentIndex >= totalCount - 1,
          sendOnCard,
          onSaved(path) {
            savedPath = path
            lastSave.current = { key, look, path, artwork: rendered.artwork }
            noteSave()
          },
          onSendFailed(failure) {
            if (isOutOfReach(failure)) {
              toast.error(sendFailureMessage(failure, target, 'frame picture'))
              setTvAway(true)
            } else if (isByHand || totalCount === 1) throw failure
            // The failure isn't thrown, so that an automatic import continues with the next picture.
            console.error('Failed to send a picture:', failure)
          },
        })
        if (isOnTv) markCopySent(savedPath)
        else if (chosen) onNotSent?.()
        return tempOnlyTvSend ? null : rendered.artwork
      } finally {
        void deleteTemporaryPicture(rendered.filePath)
      }
    }

    try {
      const artwork = await (chosen ? withConnectionInUse(makeAndDeliver) : makeAndDeliver())
      onComplete?.(savedPath, artwork)
    } catch (failure) {
      console.error('Failed to process image:', failure)
      running.current = null
      const error = sendFailureMessage(failure, chosen, 'frame picture')
      toast.error(error)
      setState({ key, phase: null, error })
    }
  }

  const { phase, error } = state.key === key ? state : idle

  const skip = () => {
    const saved = lastSave.current?.key === key ? lastSave.current : null
    if (tv && error !== null) onNotSent?.()
    onSkip?.(saved?.path ?? null, saved?.artwork ?? null)
  }

  return { key, phase, error, isTvAway, start, skip }
}

/** Reloads the user's collections once when the dialog closes, and not after each saved picture. */
function useReloadAfterSaves() {
  const dialog = useRef({ isOpen: false, hasSaved: false })
  useEffect(() => {
    const { current } = dialog
    current.isOpen = true
    return () => {
      current.isOpen = false
      if (current.hasSaved) void reloadCollections()
    }
  }, [])
  return () => {
    if (dialog.current.isOpen) dialog.current.hasSaved = true
    else void reloadCollections()
  }
}
