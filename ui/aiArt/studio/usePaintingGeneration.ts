import { useEffect, useRef, useState } from 'react'
import type { PaintingMode } from '../../../shared/bridge/aiArt'
import { toUserMessage } from '../../window/toUserMessage'
import type { AiExample, AiUsage } from '../aiArtApi'
import { cropPhotoForUpload } from '../framing/cropPhotoForUpload'
import type { FramedPhoto } from '../framing/PhotoFraming'
import type { LocalPhoto } from '../framing/pickLocalImage'
import { paintingUnderWay, usePaintingUnderWay } from './paintingUnderWay'
import { sendAnswersToStudio, requestPainting, type AiPainting, type AiRecap } from './requestPainting'
import { pendingPlaceholderUrl, recapSampleUrl } from './styleExamples'

const spinnerDelayMs = 600

interface PaintingChoices extends Pick<AiRecap, 'mode' | 'words' | 'style' | 'orientation'> {
  photo: FramedPhoto | null
  inspiration: LocalPhoto | null
}

interface PaintingOrderOptions {
  examples: readonly AiExample[]
  usage: AiUsage | null
  onUsage(usage: AiUsage): void
  /** Null removes the last message. */
  onError(message: string | null): void
}

/** An order from the click on "Generate" to the finished painting: its confirmation, its progress and its result. */
export function usePaintingGeneration({ examples, usage, onUsage, onError }: PaintingOrderOptions) {
  const [isPreparing, setPreparing] = useState(false)
  const [recap, setRecap] = useState<AiRecap | null>(null)
  const [results, setResults] = useState<Record<PaintingMode, AiPainting | null>>({
    photo: null,
    describe: null,
  })
  const underWay = usePaintingUnderWay()
  const isUsedUp = usage !== null && usage.remaining <= 0

  useEffect(
    () =>
      sendAnswersToStudio({
        onUsage,
        onError,
        showPainting: (painting) => setResults((before) => ({ ...before, [painting.mode]: painting })),
      }),
    [onUsage, onError],
  )

  /**
   * True while an order is prepared or waits for the user's confirmation. This is a ref, because a state would change
   * only with the next rendering, and a double click on "Generate" would start two orders.
   */
  const isOrdering = useRef(false)

  const prepareOrder = async ({ photo, inspiration, ...choices }: PaintingChoices) => {
    if (isOrdering.current) return
    isOrdering.current = true
    const { mode, style, orientation } = choices
    // Shows the spinner after a delay; most crops finish earlier, and it would only flicker.
    const slow = setTimeout(() => setPreparing(true), spinnerDelayMs)
    try {
      const picture =
        mode === 'photo'
          ? photo && (await cropPhotoForUpload(photo, orientation, photo.framing))
          : inspiration && (await cropPhotoForUpload(inspiration, null))
      setRecap({ ...choices, picture, styleThumb: recapSampleUrl(examples, style.id, mode), usage })
    } catch (failure) {
      isOrdering.current = false
      onError(`Couldn't crop that photo: ${toUserMessage(failure)}`)
    } finally {
      clearTimeout(slow)
      setPreparing(false)
    }
  }

  const closeRecap = () => {
    isOrdering.current = false
    setRecap(null)
  }

  const paint = async () => {
    closeRecap()
    if (!recap || paintingUnderWay() || isUsedUp) return
    const { mode, picture, style, orientation } = recap
    onError(null)
    const previewUrl =
      mode === 'photo' && picture ? picture.preview : pendingPlaceholderUrl(examples, style.id, orientation)
    await requestPainting(recap, previewUrl)
  }

  return {
    isPreparing,
    recap,
    pending: underWay,
    isPainting: underWay !== null,
    isUsedUp,
    results,
    prepareOrder,
    closeRecap,
    paint,
    clearResult: (mode: PaintingMode) => setResults((before) => ({ ...before, [mode]: null })),
    removeResult(id: string) {
      setResults(({ photo, describe }) => ({
        photo: photo?.id === id ? null : photo,
        describe: describe?.id === id ? null : describe,
      }))
    },
  }
}
