import { useState } from 'react'
import type { PaintingMode } from '../../../shared/bridge/aiArt'
import type { Orientation } from '../../../shared/bridge/pictures'
import { measurePicture } from '../../parts/measurePicture'
import { constrainFraming, DEFAULT_FRAMING, type Framing } from '../../send/framing/cropShapes'
import { useStoreState } from '../../appStore'
import { useStateKeptInHistory } from '../../window/history/useStateKeptInHistory'
import type { AiOptions, AiUsage } from '../aiArtApi'
import { unreadablePhotoText } from '../framing/cropPhotoForUpload'
import { photoPreviewAddress, type FramedPhoto } from '../framing/PhotoFraming'
import { tvAspectRatio } from '../framing/framingGeometry'
import { pickLocalImage, type LocalPhoto } from '../framing/pickLocalImage'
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
  const [mode, setMode] = useStateKeptInHistory<PaintingMode>(
    'mode',
    () => paintingUnderWay()?.mode ?? 'photo',
  )
  const [words, setWords] = useStateKeptInHistory('words', () => ({ photo: '', describe: '' }))
  const [photo, setPhoto] = useStateKeptInHistory<FramedPhoto | null>('photo', () => null)
  const [inspiration, setInspiration] = useStateKeptInHistory<LocalPhoto | null>('inspiration', () => null)
  const [orientation, setOrientation] = useStateKeptInHistory<Orientation>('orientation', () =>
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
  /** Also true while no style is chosen: a click on "Generate" then asks for one. */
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

  /** Lets the user choose a photo, and then calls `onPicked` with it. If `path` is given, takes that photo. */
  const pickPhoto = async (path: string | undefined, onPicked: (photo: LocalPhoto) => void) => {
    const picked = await pickLocalImage(path)
    if (!picked) return
    // Loads the reduced copy of the photo first. Otherwise, its place on the screen would be empty for a moment.
    if (!(await measurePicture(photoPreviewAddress(picked)))) return setError(unreadablePhotoText)
    setError(null)
    onPicked(picked)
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
    choosePhoto: (path?: string) =>
      pickPhoto(path, (picked) => {
        setPhoto({ ...picked, framing: DEFAULT_FRAMING })
        clearResult('photo')
      }),
    removePhoto: () => setPhoto(null),
    chooseInspiration: (path?: string) => pickPhoto(path, setInspiration),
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
