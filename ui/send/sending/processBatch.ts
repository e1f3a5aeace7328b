import type { Artwork } from '../../../shared/artwork'
import { isOutOfReach } from '../../../shared/errorCodes'
import { tvOrientationOr } from '../../tv/sendTarget'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../window/store/appStore'
import { artPreviewUrl } from '../framing/artPreviewUrl'
import { withoutFraming } from '../framing/pictureRecipes'
import { makeSavedImageRecord } from '../savedImageRecord'
import { noteDownload } from './deliverPicture'
import { keepsCopies, markCopySent, saveCopy } from './localCopies'
import { normalizeArtItem } from './normalizeArtItem'
import { prepareImageForSend } from './prepareImageForSend'
import { deleteTemporaryPicture } from './temporaryPictures'
import { uploadWithRetry } from './uploadWithRetry'

export interface BatchResult {
  /** How many pictures are saved in the library. */
  successCount: number
  /** How many pictures were uploaded, and how many the TV already had. */
  uploadCount: number
  duplicateCount: number
  savedImages: Artwork[]
  totalImages: number
  /** The error of the last picture that failed. */
  failure: unknown
  /** The error of the last picture that was sent but couldn't be saved. */
  saveFailure: unknown
}

/** Prepares and saves pictures one after another, and sends them if a TV is given. Pictures that fail are skipped. */
export async function processBatch(images: readonly Artwork[], tv: WindowTv | null): Promise<BatchResult> {
  const { setProgress } = appStore.getActions().imageProgress
  const orientation = tvOrientationOr(tv, appStore.getState().orientationMode.value)
  setProgress({ orientation })
  const tell = (currentStep: string) => setProgress({ currentStep })
  const result: BatchResult = {
    successCount: 0,
    uploadCount: 0,
    duplicateCount: 0,
    savedImages: [],
    totalImages: images.length,
    failure: null,
    saveFailure: null,
  }
  const reports: Promise<void>[] = []
  /** The TV for the next picture. Null if the pictures are only saved, or once the TV couldn't be reached. */
  let target = tv

  /** Returns null if the picture can't be saved but can still be sent. */
  const save = async (file: string, item: Artwork) => {
    try {
      const savedPath = await saveCopy(file, item)
      result.successCount += 1
      if (savedPath) result.savedImages.push(makeSavedImageRecord(savedPath, item))
      reports.push(noteDownload(item, item, { isKept: !tv || keepsCopies() }))
      return savedPath
    } catch (error) {
      if (!target) throw error
      console.error('A picture is only sent:', error)
      result.saveFailure = error
      return null
    }
  }

  const send = async (file: string, item: Artwork) => {
    if (!target) return
    tell('Sending to TV...')
    try {
      const { skippedDuplicate } = await uploadWithRetry(target, file, item)
      if (skippedDuplicate) result.duplicateCount += 1
      else result.uploadCount += 1
    } catch (error) {
      // Further attempts would show the host's "TV Not Reachable" dialog each time. The other pictures are only saved.
      if (isOutOfReach(error)) {
        target = null
        setProgress({ tvName: null })
      }
      throw error
    }
  }

  for (const [index, image] of images.entries()) {
    let file: string | null = null
    try {
      const item = normalizeArtItem(withoutFraming(image))
      setProgress({
        currentImage: index + 1,
        currentStep: 'Downloading...',
        previewUrl: artPreviewUrl(item),
      })
      file = await prepareImageForSend(item, orientation, ({ phase }) =>
        tell(phase === 'fetching' ? 'Downloading...' : 'Processing...'),
      )
      tell('Saving...')
      const savedPath = await save(file, item)
      await send(file, item)
      if (target) markCopySent(savedPath)
    } catch (error) {
      console.error(`Failed to process image ${index + 1}:`, error)
      result.failure = error
    }
    if (file) void deleteTemporaryPicture(file)
  }
  await Promise.allSettled(reports)
  return result
}
