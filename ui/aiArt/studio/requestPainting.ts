import toast from 'react-hot-toast'
import type { PaintingMode } from '../../../shared/bridge/aiArt'
import type { Orientation } from '../../../shared/bridge/pictures'
import { sessionStore } from '../../window/account/sessionStore'
import { aiArtApi, type AiStyle, type AiUsage, type PaintingAnswer } from '../aiArtApi'
import { savePaintingInLibrary } from '../savePaintingInLibrary'
import type { PreparedPhoto } from '../framing/cropPhotoForUpload'
import { paintingRowToArtwork, type PaintingRow } from '../paintingArtwork'
import { paintingFailureText, usageFromFailure } from './paintingFailure'
import { withPaintingUnderWay } from './paintingUnderWay'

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

/** What an open "Create with AI" screen does with the answers to a painting request. */
interface OpenStudio {
  onUsage(usage: AiUsage): void
  onError(message: string): void
  showPainting(painting: AiPainting): void
}

/**
 * The open "Create with AI" screen, or null while another screen is open. If the user leaves the screen and comes back
 * during a painting, this isn't the screen on which the painting was ordered.
 */
let openStudio: OpenStudio | null = null

/** The given screen gets the server's answers until the returned function is called. */
export function sendAnswersToStudio(studio: OpenStudio): () => void {
  openStudio = studio
  return () => void (openStudio = null)
}

/**
 * Orders a painting and waits for it. The open "Create with AI" screen shows the result or the error. If none is open,
 * the user gets a message, and a painting that the server hasn't stored is saved in the library. `previewUrl` is the
 * picture to show in the meantime.
 */
export async function requestPainting(order: AiRecap, previewUrl: string | null): Promise<void> {
  const { mode, picture, words, style, orientation } = order
  const pending = {
    mode,
    startedAt: Date.now(),
    orientation,
    styleLabel: style.label,
    subject: words || (mode === 'photo' ? 'Your photo' : ''),
    previewUrl,
  }
  const { sessionSignal } = sessionStore
  await withPaintingUnderWay(pending, async () => {
    try {
      const photoBase64 = picture?.base64 ?? null
      const answer = await aiArtApi.generate({
        mode,
        prompt: words,
        style: style.id,
        orientation,
        photoBase64,
      })
      if (sessionSignal.aborted) return
      if (answer.usage) openStudio?.onUsage(answer.usage)
      const painting = toPainting(answer, order, previewUrl)
      if (openStudio) openStudio.showPainting(painting)
      else if (painting.isSaved) toast.success('Your painting is in AI Art.')
      else await savePaintingInLibrary(paintingRowToArtwork(painting))
    } catch (failure) {
      console.error('A painting could not be made:', failure)
      if (sessionSignal.aborted) return
      const left = usageFromFailure(failure)
      if (left) openStudio?.onUsage(left)
      // Without the message, a user who has left the screen would wait for the painting in AI Art.
      const tell = openStudio?.onError ?? toast.error
      tell(paintingFailureText(failure))
    }
  })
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
