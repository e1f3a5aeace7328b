import { useState } from 'react'
import toast from 'react-hot-toast'
import type { PaintingMode } from '../../../shared/bridge/aiArt'
import type { Orientation } from '../../../shared/bridge/pictures'
import { measurePicture } from '../../parts/measurePicture'
import { constrainFraming, DEFAULT_FRAMING, type Framing } from '../../send/framing/cropShapes'
import { useStoreState } from '../../appStore'
import { toUserMessage } from '../../window/toUserMessage'
import type { AiOptions, AiUsage } from '../aiArtApi'
import { unreadablePhotoText, cropPhotoForUpload, type PreparedPhoto } from '../framing/cropPhotoForUpload'
import { photoPreviewAddress, type FramedPhoto } from '../framing/PhotoFraming'
import { tvAspectRatio } from '../framing/framingGeometry'
import { pickLocalImage } from '../framing/pickLocalImage'
import { usePaintingOrder } from './usePaintingOrder'

/** The id of the style that is preselected for "Paint an idea". */
const defaultIdeaStyle = 'impressionist'
const highlightMs = 900

type ByMode<T> = Record<PaintingMode, T>

/** The state of the "Create with AI" screen: the user's choices for the next painting, and the order made of them. */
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
  const [error, setError] = useState<string | null>(null)
  const { results, prepareOrder, paint, clearResult, ...order } = usePaintingOrder({
    examples,
    usage,
    onUsage,
    onError: setError,
  })

  const style = styles.find(({ id }) => id === styleIds[mode]) ?? null
  const hasSubject = mode === 'photo' ? photo !== null : words.describe.trim() !== ''
  const isFree = !order.isPainting && !order.isUsedUp
  /** Also true without a style: the click then asks for one. */
  const canGenerate = isFree && hasSubject

  const missingText = () => {
    if (!isFree) return undefined
    if (!style) return 'Choose a style first'
    if (hasSubject) return undefined
    return mode === 'photo' ? 'Choose a photo first' : 'Describe a scene first'
  }

  const askForStyle = () => {
    toast('Choose a style first', { id: 'ai-choose-style' })
    setPickerOpen(true)
    setStyleHighlighted(true)
    setTimeout(() => setStyleHighlighted(false), highlightMs)
  }

  const openRecap = async () => {
    if (!canGenerate) return
    if (!style) return askForStyle()
    setPickerOpen(false)
    await prepareOrder({ mode, words: words[mode].trim(), style, orientation, photo, inspiration })
  }

  const choosePhoto = async () => {
    const picked = await pickLocalImage()
    if (!picked) return
    // Loads the reduced copy of the photo first. Otherwise, its place on the screen would be empty for a moment.
    if (!(await measurePicture(photoPreviewAddress(picked)))) return setError(unreadablePhotoText)
    setError(null)
    setPhoto({ ...picked, framing: DEFAULT_FRAMING })
    clearResult('photo')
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
    ...order,
    mode,
    words: words[mode],
    photo,
    inspiration,
    style,
    orientation,
    isPickerOpen,
    isStyleHighlighted,
    error,
    result: results[mode],
    canGenerate,
    missingText: missingText(),

    setPickerOpen,
    openRecap,
    paint() {
      // Closes the style picker, which the user may have opened while the photo was cropped.
      setPickerOpen(false)
      return paint()
    },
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
    clearResult: () => clearResult(mode),
  }
}

export type Studio = ReturnType<typeof useStudio>
