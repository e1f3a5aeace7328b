import { useState } from 'react'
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
import { paintingUnderWay } from './paintingUnderWay'
import { usePaintingGeneration } from './usePaintingGeneration'
import { useStyleChoice } from './useStyleChoice'

/** The state of the "Create with AI" screen: the user's choices for the next painting, and the order made of them. */
export function useStudio(
  { styles, examples }: AiOptions,
  usage: AiUsage | null,
  onUsage: (usage: AiUsage) => void,
) {
  const appOrientation = useStoreState((state) => state.orientationMode.value)
  const [mode, setMode] = useState<PaintingMode>(() => paintingUnderWay()?.mode ?? 'photo')
  const [words, setWords] = useState<Record<PaintingMode, string>>({ photo: '', describe: '' })
  const [photo, setPhoto] = useState<FramedPhoto | null>(null)
  const [inspiration, setInspiration] = useState<PreparedPhoto | null>(null)
  const [orientation, setOrientation] = useState<Orientation>(
    appOrientation === 'portrait' ? 'portrait' : 'landscape',
  )
  const [error, setError] = useState<string | null>(null)
  const { askForStyle, ...styleChoice } = useStyleChoice(styles, mode)
  const { style, setPickerOpen } = styleChoice
  const { results, prepareOrder, paint, clearResult, ...order } = usePaintingGeneration({
    examples,
    usage,
    onUsage,
    onError: setError,
  })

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

  const openRecap = async () => {
    if (!canGenerate) return
    if (!style) return askForStyle()
    setPickerOpen(false)
    await prepareOrder({ mode, words: words[mode].trim(), style, orientation, photo, inspiration })
  }

  /** Lets the user choose the photo to paint. If `path` is given, takes that photo. */
  const choosePhoto = async (path?: string) => {
    const picked = await pickLocalImage(path)
    if (!picked) return
    // Loads the reduced copy of the photo first. Otherwise, its place on the screen would be empty for a moment.
    if (!(await measurePicture(photoPreviewAddress(picked)))) return setError(unreadablePhotoText)
    setError(null)
    setPhoto({ ...picked, framing: DEFAULT_FRAMING })
    clearResult('photo')
  }

  const chooseInspiration = async (path?: string) => {
    const picked = await pickLocalImage(path)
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
    ...styleChoice,
    mode,
    words: words[mode],
    photo,
    inspiration,
    orientation,
    error,
    result: results[mode],
    canGenerate,
    missingText: missingText(),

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
