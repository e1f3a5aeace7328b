import { useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { PaintingMode } from '../../../shared/bridge/aiArt'
import type { Orientation } from '../../../shared/bridge/pictures'
import { sessionStore } from '../../window/account/sessionStore'
import { toUserMessage } from '../../window/toUserMessage'
import { aiArtApi, type AiExample, type AiStyle, type AiUsage, type PaintingAnswer } from '../aiArtApi'
import { cropPhotoForUpload, type PreparedPhoto } from '../framing/cropPhotoForUpload'
import type { FramedPhoto } from '../framing/PhotoFraming'
import type { PaintingRow } from '../paintingArtwork'
import { paintingFailureText, usageFromFailure } from './paintingFailure'
import {
  paintingUnderWay,
  runPaintingRequest,
  usePaintingUnderWay,
  type AiPendingPainting,
} from './paintingUnderWay'
import { pendingPlaceholderUrl, recapSampleUrl } from './styleExamples'

const spinnerDelayMs = 600

/** An order as it was when the user clicked "Generate". Later changes in the studio have no effect on it. */
export interface AiRecap {
  mode: PaintingMode
  /** The photo to paint or, for an idea, the inspiration photo, if there is one. */
  picture: PreparedPhoto | null
  words: string
  style: AiStyle
  orientation: Orientation
  styleThumb: string | null
  usage: AiUsage | null
}

export interface AiPainting extends PaintingRow {
  mode: PaintingMode
  orientation: Orientation
  style: string
  /** False if the server made the painting but didn't store it. */
  isSaved: boolean
  /** A picture that is shown blurred while the painting loads. Null if there is none. */
  previewUrl: string | null
}

interface PaintingChoices extends Pick<AiRecap, 'mode' | 'words' | 'style' | 'orientation'> {
  photo: FramedPhoto | null
  inspiration: PreparedPhoto | null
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
  /** The painting that was ordered since the screen was opened. It ends together with the arrival of its result. */
  const [ordered, setOrdered] = useState<AiPendingPainting | null>(null)
  const [results, setResults] = useState<Record<PaintingMode, AiPainting | null>>({
    photo: null,
    describe: null,
  })
  const underWay = usePaintingUnderWay()
  const isUsedUp = usage !== null && usage.remaining <= 0

  const isOpen = useRef(false)
  useEffect(() => {
    isOpen.current = true
    return () => void (isOpen.current = false)
  }, [])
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
          : inspiration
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
    const { mode, picture, words, style, orientation } = recap
    onError(null)
    const previewUrl =
      mode === 'photo' && picture ? picture.preview : pendingPlaceholderUrl(examples, style.id, orientation)
    const painting = {
      mode,
      startedAt: Date.now(),
      orientation,
      styleLabel: style.label,
      subject: words || (mode === 'photo' ? 'Your photo' : ''),
      previewUrl,
    }
    setOrdered(painting)
    const { sessionSignal } = sessionStore
    try {
      const photoBase64 = picture?.base64 ?? null
      const order = { mode, prompt: words, style: style.id, orientation, photoBase64 }
      const answer = await runPaintingRequest(painting, () => aiArtApi.generate(order))
      if (!isOpen.current) {
        if (answer.saved && !sessionSignal.aborted) toast.success('Your painting is in AI Art.')
        return
      }
      if (answer.usage) onUsage(answer.usage)
      setResults((before) => ({ ...before, [mode]: toPainting(answer, recap, previewUrl) }))
    } catch (failure) {
      console.error('A painting could not be made:', failure)
      if (!isOpen.current) {
        // The user has left the screen, and would wait for the painting in AI Art without this message.
        if (!sessionSignal.aborted) toast.error(paintingFailureText(failure))
        return
      }
      const left = usageFromFailure(failure)
      if (left) onUsage(left)
      onError(paintingFailureText(failure))
    } finally {
      setOrdered(null)
    }
  }

  return {
    isPreparing,
    recap,
    pending: ordered ?? underWay,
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

function toPainting(
  { url, thumbUrl, width, height, saved }: PaintingAnswer,
  { mode, words, style, orientation }: AiRecap,
  previewUrl: string | null,
): AiPainting {
  return {
    id: saved?.id ?? `session-${Date.now()}`,
    isSaved: Boolean(saved?.id),
    url,
    thumbUrl: thumbUrl || url,
    width,
    height,
    orientation,
    mode,
    style: style.id,
    styleLabel: style.label,
    prompt: words,
    createdAt: new Date().toISOString(),
    previewUrl,
  }
}
