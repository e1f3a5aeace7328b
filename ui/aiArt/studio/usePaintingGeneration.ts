import { useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { PaintingMode } from '../../../shared/bridge/aiArt'
import type { Orientation } from '../../../shared/bridge/pictures'
import { sessionStore } from '../../window/account/sessionStore'
import { toUserMessage } from '../../window/toUserMessage'
import { aiArtApi, type AiExample, type AiStyle, type AiUsage, type PaintingAnswer } from '../aiArtApi'
import { downloadPainting } from '../downloadPainting'
import { cropPhotoForUpload, type PreparedPhoto } from '../framing/cropPhotoForUpload'
import type { FramedPhoto } from '../framing/PhotoFraming'
import type { LocalPhoto } from '../framing/pickLocalImage'
import { paintingRowToArtwork, type PaintingRow } from '../paintingArtwork'
import { paintingFailureText, usageFromFailure } from './paintingFailure'
import { paintingUnderWay, runPaintingRequest, usePaintingUnderWay } from './paintingUnderWay'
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
  inspiration: LocalPhoto | null
}

interface PaintingOrderOptions {
  examples: readonly AiExample[]
  usage: AiUsage | null
  onUsage(usage: AiUsage): void
  /** Null removes the last message. */
  onError(message: string | null): void
}

/**
 * The open "Create with AI" screen, which shows each painting that arrives. The user can leave the screen and come back
 * during a painting, so the painting may have been ordered on an earlier one. Null while another screen is open.
 */
let openScreen: {
  onUsage(usage: AiUsage): void
  onError(message: string): void
  showPainting(painting: AiPainting): void
} | null = null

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

  useEffect(() => {
    openScreen = {
      onUsage,
      onError,
      showPainting: (painting) => setResults((before) => ({ ...before, [painting.mode]: painting })),
    }
    return () => void (openScreen = null)
  }, [onUsage, onError])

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
    const { mode, picture, words, style, orientation } = recap
    onError(null)
    const previewUrl =
      mode === 'photo' && picture ? picture.preview : pendingPlaceholderUrl(examples, style.id, orientation)
    const pending = {
      mode,
      startedAt: Date.now(),
      orientation,
      styleLabel: style.label,
      subject: words || (mode === 'photo' ? 'Your photo' : ''),
      previewUrl,
    }
    const { sessionSignal } = sessionStore
    await runPaintingRequest(pending, async () => {
      try {
        const photoBase64 = picture?.base64 ?? null
        const order = { mode, prompt: words, style: style.id, orientation, photoBase64 }
        const answer = await aiArtApi.generate(order)
        if (sessionSignal.aborted) return
        if (answer.usage) openScreen?.onUsage(answer.usage)
        const painting = toPainting(answer, recap, previewUrl)
        if (openScreen) openScreen.showPainting(painting)
        else if (painting.isSaved) toast.success('Your painting is in AI Art.')
        else await downloadPainting(paintingRowToArtwork(painting))
      } catch (failure) {
        console.error('A painting could not be made:', failure)
        if (sessionSignal.aborted) return
        const left = usageFromFailure(failure)
        if (left) openScreen?.onUsage(left)
        // Without the message, a user who has left the screen would wait for the painting in AI Art.
        const tell = openScreen?.onError ?? toast.error
        tell(paintingFailureText(failure))
      }
    })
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
