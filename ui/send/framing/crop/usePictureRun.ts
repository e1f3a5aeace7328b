import { useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../../shared/artwork'
import { isOutOfReach } from '../../../../shared/errorCodes'
import { reloadCollections } from '../../../collections/reloadCollections'
import type { WindowTv } from '../../../window/savedTvs'
import { withConnectionInUse } from '../../../tv/connectionInUse'
import { reachedTv } from '../../sending/reachedTv'
import { sendFailureMessage } from '../../sending/sendFailureMessage'
import { deleteTemporaryPicture } from '../../sending/temporaryPictures'
import type { OpenedPicture } from './CropAdjustModal'
import { deliverPicture } from '../../sending/deliverPicture'
import { noteOnTv } from '../../sending/localCopies'
import type { Rendered } from './renderAdjusted'

export interface Run {
  /** Gets the picture; null when it is only saved. */
  tv: WindowTv | null
  render(tv: WindowTv | null): Promise<Rendered>
  /** The user has clicked for this very picture. Otherwise it is one of an import, which has connected the TV already. */
  isByHand: boolean
  /** The user's choices for it, so that the same ones are known again. */
  look?: string
}

interface State {
  /** The picture that the rest is about. */
  key: string
  phase: 'connecting' | 'processing' | null
  /** What the user has read about the last failure. */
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
 * Makes the opened picture and delivers it. Every way out leaves no file behind, and what went wrong has been told.
 * After a success the picture counts as being processed until the caller shows the next one or closes the dialog. A
 * run outlives its dialog.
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
  /** Whoever tries a failed send again, with the same look, gets no second copy. */
  const lastSave = useRef<Save | null>(null)
  /** The user has been told. The remaining pictures of an import are only saved. */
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
        target = await reachedTv(target, {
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
            // An automatic import goes on with the next picture.
            console.error('Failed to send a picture:', failure)
          },
        })
        if (isOnTv) noteOnTv(savedPath)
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

/** Reads the user's collections again once for all pictures of a dialog, when it closes. */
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
