import type { Artwork } from '../../../shared/artwork'
import type { Orientation } from '../../../shared/bridge/pictures'
import { TvOutOfReach } from '../../tv/ensureTvConnected'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../window/store/appStore'
import { artPreviewUrl } from '../framing/artPreviewUrl'
import { asPlainPicture } from '../framing/pictureRecipes'
import { saveImageToDownloads } from '../framing/pictureSteps'
import { makeSavedImageRecord } from '../savedImageRecord'
import { noteDownload } from './deliverPicture'
import { normalizeArtItem } from './normalizeArtItem'
import { prepareImageForSend } from './prepareImageForSend'
import { deleteTemporaryPicture } from './temporaryPictures'
import { uploadTo } from './uploadTo'

export interface Batch {
  images: readonly Artwork[]
  orientation: Orientation
  /** Gets each picture. A batch that only saves takes a connected TV along, but never connects one. */
  tv: WindowTv | null
  sendToTv: boolean
}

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
}

/** Prepares, saves and sends pictures one after another. One that fails holds up no other. */
export async function processBatch({ images, orientation, tv, sendToTv }: Batch): Promise<BatchResult> {
  const { setProgress } = appStore.getActions().imageProgress
  const tell = (currentStep: string) => setProgress({ currentStep })
  const result: BatchResult = {
    successCount: 0,
    uploadCount: 0,
    duplicateCount: 0,
    savedImages: [],
    totalImages: images.length,
    failure: null,
  }
  const reports: Promise<void>[] = []
  let target = tv

  const send = async (file: string, item: Artwork) => {
    if (!target) return
    tell('Sending to TV...')
    try {
      const { skippedDuplicate } = await uploadTo(target, file, item, {
        mayConnect: sendToTv,
        onWaiting: tell,
      })
      if (skippedDuplicate) result.duplicateCount += 1
      else result.uploadCount += 1
    } catch (error) {
      // Each further attempt would open a box of its own and wait for its answer. The rest is only saved.
      if (error instanceof TvOutOfReach) {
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
      const { savedPath } = await saveImageToDownloads(file, item)
      result.successCount += 1
      if (savedPath) result.savedImages.push(makeSavedImageRecord(savedPath, item))
      reports.push(noteDownload(item, item, false))
      await send(file, item)
    } catch (error) {
      console.error(`Failed to process image ${index + 1}:`, error)
      result.failure = error
    }
    if (file) void deleteTemporaryPicture(file)
  }
  await Promise.allSettled(reports)
  return result
}
