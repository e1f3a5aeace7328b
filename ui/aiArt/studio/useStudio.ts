import { useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { PaintingMode } from '../../../shared/bridge/aiArt'
import type { Orientation } from '../../../shared/bridge/pictures'
import { measurePicture } from '../../parts/measurePicture'
import { constrainFraming, DEFAULT_FRAMING, type Framing } from '../../send/framing/cropShapes'
import { useStoreState } from '../../appStore'
import { sessionStore } from '../../window/account/sessionStore'
import { toUserMessage } from '../../window/toUserMessage'
import { aiArtApi, type AiOptions, type AiStyle, type AiUsage } from '../aiArtApi'
import { unreadablePhotoText, cropPhotoForUpload, type PreparedPhoto } from '../framing/cropPhotoForUpload'
import { photoPreviewAddress, type FramedPhoto } from '../framing/PhotoFraming'
import { tvAspectRatio } from '../framing/framingGeometry'
import { pickLocalImage } from '../framing/pickLocalImage'
import type { PaintingRow } from '../paintingArtwork'
import { recapSampleUrl, pendingPlaceholderUrl } from './styleExamples'
import { paintingFailureText, usageFromFailure } from './paintingFailure'
import { isPaintingUnderWay, usePaintingUnderWay, withPaintingUnderWay } from './paintingUnderWay'

/** The id of the style that is preselected for "Paint an idea". */
const defaultIdeaStyle = 'impressionist'
const highlightMs = 900
const spinnerDelayMs = 600

export interface AiPendingPainting {
  mode: PaintingMode
  startedAt: number
  orientation: Orientation
  styleLabel: string
  subject: string
  previewUrl: string | null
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

/** An order as it was when the user clicked "Generate". Later changes in the studio have no effect on it. */
export interface AiRecap {
  mode: PaintingMode
  prepared: PreparedPhoto | null
  inspiration: PreparedPhoto | null
  words: string
  style: AiStyle
  styleThumb: string | null
  orientation: Orientation
  usage: AiUsage | null
}

type ByMode<T> = Record<PaintingMode, T>

/** The state of the "Create with AI" screen: the user's choices, the painting in progress and the results. */
export function useStudio(
  { styles, examples }: AiOptions,
  usage: AiUsage | null,
  onUsage: (usage: AiUsage) => void,
) {
  const appOrientation = useStoreState((state) => state.orientationMode.value)
  const [mode, setMode] = useState<PaintingMode>('photo')
  const [words, setWords] = useState<ByMode<string>>({ photo: '', describe: '' })
  const [photo, setPhoto] = useState<FramedPhoto | null>(null)
  const [inspiration, setInspiration] = useState<PreparedPhoto | null>(null)
  const [styleIds, setStyleIds] = useState<ByMode<string | null>>({
    photo: null,
    describe: defaultIdeaStyle,
  })
  const [orientation, setOrientation] = useState<Orientation>(
    appOrientation === 'portrait' ? 'portrait' : 'landscape',
  )
  const [isPickerOpen, setPickerOpen] = useState(false)
  const [isStyleHighlighted, setStyleHighlighted] = useState(false)
  const [isPreparing, setPreparing] = useState(false)
  const [recap, setRecap] = useState<AiRecap | null>(null)
  const [pending, setPending] = useState<AiPendingPainting | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [results, setResults] = useState<ByMode<AiPainting | null>>({ photo: null, describe: null })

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
  const isPainting = usePaintingUnderWay()

  const style = styles.find(({ id }) => id === styleIds[mode]) ?? null
  const isUsedUp = usage !== null && usage.remaining <= 0
  const isFree = !isPainting && !isUsedUp
  const hasSubject = mode === 'photo' ? photo !== null : words.describe.trim() !== ''
  const isReady = isFree && style !== null && hasSubject
  const isOnlyStyleMissing = isFree && style === null && hasSubject
  const missingText = !isFree
    ? undefined
    : !style
      ? 'Choose a style first'
      : hasSubject
        ? undefined
        : mode === 'photo'
          ? 'Choose a photo first'
          : 'Describe a scene first'

  const highlightStyleButton = () => {
    setStyleHighlighted(true)
    setTimeout(() => setStyleHighlighted(false), highlightMs)
  }

  const openRecap = async () => {
    if (isOnlyStyleMissing) {
      toast('Choose a style first', { id: 'ai-choose-style' })
      setPickerOpen(true)
      return highlightStyleButton()
    }
    if (!isReady || isOrdering.current) return
    isOrdering.current = true
    setPickerOpen(false)
    const wanted = {
      mode,
      words: words[mode].trim(),
      style,
      styleThumb: recapSampleUrl(examples, style.id, mode),
      orientation,
      usage,
      inspiration: mode === 'describe' ? inspiration : null,
    }
    // Shows the spinner after a delay; most crops finish earlier, and it would only flicker.
    const slow = setTimeout(() => setPreparing(true), spinnerDelayMs)
    try {
      const prepared =
        mode === 'photo' && photo ? await cropPhotoForUpload(photo, orientation, photo.framing) : null
      setRecap({ ...wanted, prepared })
    } catch (failure) {
      isOrdering.current = false
      setError(`Couldn't crop that photo: ${toUserMessage(failure)}`)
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
    const confirmed = recap
    closeRecap()
    if (!confirmed || isPaintingUnderWay() || isUsedUp) return
    const { mode, prepared, words, style, orientation, inspiration } = confirmed
    if (mode === 'photo' && !prepared) return
    setError(null)
    setPickerOpen(false)
    const previewUrl = prepared?.preview ?? pendingPlaceholderUrl(examples, style.id, orientation)
    setPending({
      mode,
      startedAt: Date.now(),
      orientation,
      styleLabel: style.label,
      subject: words || (mode === 'photo' ? 'Your photo' : ''),
      previewUrl,
    })
    const { sessionSignal } = sessionStore
    try {
      const photoBase64 = (prepared ?? inspiration)?.base64 ?? null
      const order = { mode, prompt: words, style: style.id, orientation, photoBase64 }
      const answer = await withPaintingUnderWay(() => aiArtApi.generate(order))
      if (!isOpen.current) return
      if (answer.usage) onUsage(answer.usage)
      const { url, thumbUrl, width, height, saved } = answer
      const painting: AiPainting = {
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
      setResults((before) => ({ ...before, [mode]: painting }))
    } catch (failure) {
      console.error('A painting could not be made:', failure)
      if (!isOpen.current) {
        // Without this message, the user would wait for the painting and look for it in AI Art.
        if (!sessionSignal.aborted) toast.error(paintingFailureText(failure))
        return
      }
      const left = usageFromFailure(failure)
      if (left) onUsage(left)
      setError(paintingFailureText(failure))
    } finally {
      if (isOpen.current) setPending(null)
    }
  }

  const choosePhoto = async () => {
    const picked = await pickLocalImage()
    if (!picked || !isOpen.current) return
    // Loads the reduced copy of the photo first. Otherwise, its place on the screen would be empty for a moment.
    if (!(await measurePicture(photoPreviewAddress(picked)))) return setError(unreadablePhotoText)
    setError(null)
    setPhoto({ ...picked, framing: DEFAULT_FRAMING })
    setResults((before) => ({ ...before, photo: null }))
  }

  const chooseInspiration = async () => {
    const picked = await pickLocalImage()
    if (!picked) return
    try {
      setInspiration(await cropPhotoForUpload(picked, null))
      setError(null)
    } catch (failure) {
      setError(toUserMessage(failure))
    }
  }

  return {
    mode,
    words: words[mode],
    photo,
    inspiration,
    style,
    orientation,
    isPickerOpen,
    isStyleHighlighted,
    isPreparing,
    recap,
    pending,
    isPainting,
    error,
    result: results[mode],
    isUsedUp,
    canGenerate: isReady || isOnlyStyleMissing,
    missingText,

    setPickerOpen,
    openRecap,
    closeRecap,
    paint,
    choosePhoto,
    removePhoto: () => setPhoto(null),
    chooseInspiration,
    removeInspiration: () => setInspiration(null),
    setWords: (text: string) => setWords((before) => ({ ...before, [mode]: text })),
    switchTo(next: PaintingMode) {
      setMode(next)
      setPickerOpen(false)
      setError(null)
    },
    chooseStyle(id: string) {
      setStyleIds((before) => ({ ...before, [mode]: id }))
      setPickerOpen(false)
    },
    changeOrientation(next: Orientation) {
      setOrientation(next)
      setPhoto(
        (photo) =>
          photo && {
            ...photo,
            framing: constrainFraming(photo.width, photo.height, tvAspectRatio(next), photo.framing),
          },
      )
    },
    changeFraming: (change: (framing: Framing) => Framing) =>
      setPhoto((photo) => photo && { ...photo, framing: change(photo.framing) }),
    clearResult: () => setResults((before) => ({ ...before, [mode]: null })),
    removeResult(id: string) {
      setResults(({ photo, describe }) => ({
        photo: photo?.id === id ? null : photo,
        describe: describe?.id === id ? null : describe,
      }))
    },
  }
}

export type Studio = ReturnType<typeof useStudio>
