import type { Artwork } from '../../../shared/artwork'
import type { Orientation } from '../../../shared/bridge/pictures'
import type { UploadResult } from '../../../shared/bridge/sending'
import { tvNameOf } from '../../../shared/tvName'
import { localFileUrl } from '../../../shared/localFileUrl'
import { hostBridge } from '../../bridge'
import { thumbnailUrlOf } from '../../window/imageUrls'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../appStore'
import { withTvArtChangeUnderWay } from '../../tv/tvArtChangeUnderWay'
import { withoutFraming } from '../framing/pictureRecipes'
import { prepareImageForSend } from './prepareImageForSend'
import { connectAndAwaitOrientation } from './connectAndAwaitOrientation'
import { isBatchCardShown, type SendCard } from './sendCard'
import { tvOrientationOr } from '../../tv/tvOrientation'
import { deleteTempPictureOnceHidden } from './deleteTempPictureOnceHidden'

export interface PreparedImage {
  imagePath: string
  /** The artwork that the file shows. Orvella records that the TV has this artwork. */
  artwork?: Artwork | null
  tv: WindowTv
  /**
   * The address of the picture on the progress card. Null shows no picture. By default, the card shows the file at
   * `imagePath`.
   */
  previewUrl?: string | null
}

export interface ImageToSend {
  image: Artwork
  tv: WindowTv
  /** The orientation to use if that of the TV isn't known. The default is the orientation in the settings. */
  orientationMode?: Orientation | null
}

export interface SingleSendResult {
  imagePath: string
  uploads: [UploadResult & { tv: WindowTv; announcedOnCard: boolean }]
  uploadedCount: number
  duplicateCount: number
}

/** How long the card shows each message, in milliseconds. Tests make it shorter. */
export const readingTimes = { finishing: 250, beforeQuestion: 360, withoutQuestion: 1100 }

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

export function assertSendable({ imagePath }: PreparedImage): void {
  if (!hostBridge) throw new Error('Orvella has stopped. Start it again to go on.')
  if (!imagePath) throw new Error('No image path available for TV upload')
}

/** Sends a file that already has the size of the TV's panel. */
export async function sendPreparedImage(prepared: PreparedImage, card: SendCard): Promise<SingleSendResult> {
  const result = await withTvArtChangeUnderWay(() => upload(prepared, card))
  return showResult(result, card)
}

/** Fits an artwork to the TV's panel and sends it. */
export async function sendImage(
  { image, tv: chosen, orientationMode }: ImageToSend,
  card: SendCard,
): Promise<SingleSendResult> {
  let file: string | null = null
  const tell = (currentStep: string) => card.show({ isProcessing: true, currentStep, currentImage: 1 })
  try {
    const result = await withTvArtChangeUnderWay(async () => {
      const preview = thumbnailUrlOf(image)
      card.show({ tvName: tvNameOf(chosen), previewUrl: preview })
      tell(image.isLocal ? 'Preparing image...' : 'Downloading image...')
      const tv = await connectAndAwaitOrientation(chosen, { onConnecting: () => tell('Connecting...') })
      const orientation = tvOrientationOr(tv, orientationMode ?? appStore.getState().orientationMode.value)
      card.show({ orientation, currentImage: 1 })

      const imagePath = await prepareImageForSend(image, orientation, ({ currentStep }) => tell(currentStep))
      file = imagePath
      const artwork = withoutFraming(image)
      return upload({ imagePath, artwork, tv, previewUrl: preview ?? undefined }, card)
    })
    return await showResult(result, card)
  } finally {
    if (file) void deleteTempPictureOnceHidden(file)
  }
}

async function upload(
  { imagePath, artwork = null, tv, previewUrl = localFileUrl(imagePath) }: PreparedImage,
  card: SendCard,
): Promise<SingleSendResult> {
  const tvName = tvNameOf(tv)
  card.show({
    isProcessing: true,
    tvName,
    ...(tv.orientation && { orientation: tv.orientation }),
    previewUrl,
    currentStep: `Transferring to ${tvName}...`,
    currentImage: 1,
  })
  const result = await hostBridge.image.upload(imagePath, tv, artwork)
  return {
    imagePath,
    uploads: [{ tv, ...result, announcedOnCard: false }],
    uploadedCount: result.skippedDuplicate ? 0 : 1,
    duplicateCount: result.skippedDuplicate ? 1 : 0,
  }
}

/**
 * Shows the result on the card, then asks whether the TV should show the picture now. Doesn't ask while the card of a
 * batch is visible, while a dialog is open, or if the TV hasn't returned an id for the picture.
 */
async function showResult(result: SingleSendResult, card: SendCard): Promise<SingleSendResult> {
  const [sent] = result.uploads
  const { tv, content_id: contentId, category_id: categoryId, version, skippedDuplicate: alreadyThere } = sent
  card.show({ currentStep: 'Finishing...', currentImage: 1 })
  await pause(readingTimes.finishing)
  card.show({ isProcessing: false, currentStep: 'Complete!', alreadyThere, currentImage: 1 })
  await pause(contentId ? readingTimes.beforeQuestion : readingTimes.withoutQuestion)
  const isCovered = document.querySelector('[aria-modal]') !== null
  const asks = Boolean(contentId) && !isBatchCardShown() && !isCovered
  if (contentId && asks) {
    appStore.getActions().showOnTvPrompt.show({
      tv,
      tvName: tvNameOf(tv),
      contentId,
      categoryId,
      version,
      ...card.preview,
      alreadyThere,
    })
  }
  return { ...result, uploads: [{ ...sent, announcedOnCard: asks || (card.isShown && !isCovered) }] }
}
