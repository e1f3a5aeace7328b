import type { Artwork } from '../../../shared/artwork'
import { isOutOfReach } from '../../../shared/errorCodes'
import { tvOrientationOr } from '../../tv/sendTarget'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../window/store/appStore'
import { artPreviewUrl } from '../framing/artPreviewUrl'
import { asPlainPicture } from '../framing/pictureRecipes'
import { makeSavedImageRecord } from '../savedImageRecord'
import { noteDownload } from './deliverPicture'
import { keepsCopies, noteOnTv, saveCopy } from './localCopies'
import { normalizeArtItem } from './normalizeArtItem'
import { prepareImageForSend } from './prepareImageForSend'
import { deleteTemporaryPicture } from './temporaryPictures'
import { uploadOfSeries } from './uploadOfSeries'

export interface BatchResult {
  /** Saved in the library. */
  successCount: number
  /** New on the TV, and there before. */
  uploadCount: number
  duplicateCount: number
  savedImages: Artwork[]
  totalImages: number
  /** What stopped the last picture that didn't get through. */
  failure: unknown
  /** Why a picture that was sent couldn't be saved here. */
  saveFailure: unknown
}

/** Prepares and saves pictures one after another, and sends them to the TV if there is one. A failed one is skipped. */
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
  /** Null once nothing more is sent. */
  let target = tv

  /** A picture that can't be saved is sent all the same. */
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
      const { skippedDuplicate } = await uploadOfSeries(target, file, item)
      if (skippedDuplicate) result.duplicateCount += 1
      else result.uploadCount += 1
    } catch (error) {
      // Each further attempt would tell the user again that the TV is off. The remaining pictures are only saved.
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
      const item = normalizeArtItem(asPlainPicture(image))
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
      if (target) noteOnTv(savedPath)
    } catch (error) {
      console.error(`Failed to process image ${index + 1}:`, error)
      result.failure = error
    }
    if (file) void deleteTemporaryPicture(file)
  }
  await Promise.allSettled(reports)
  return result
}
