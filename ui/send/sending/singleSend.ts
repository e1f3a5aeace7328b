import type { Artwork } from '../../../shared/artwork'
import type { Orientation } from '../../../shared/bridge/pictures'
import type { UploadResult } from '../../../shared/bridge/sending'
import { hostBridge } from '../../bridge'
import { localFileUrl } from '../../parts/pictureAddress'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../window/store/appStore'
import { withConnectionInUse } from '../../tv/connectionInUse'
import { artPreviewUrl } from '../framing/artPreviewUrl'
import { asPlainPicture } from '../framing/pictureRecipes'
import { prepareImageForSend } from './prepareImageForSend'
import { isBatchOnCard, type SendCard } from './sendCard'
import { resolveUploadTv, tvNameOf, tvOrientationOr } from '../../tv/sendTarget'
import { deleteTemporaryPicture } from './temporaryPictures'
import { uploadTo } from './uploadTo'

export interface PreparedImage {
  imagePath: string
  /** What the picture shows, for the record of sent art. */
  artwork?: Artwork | null
  /** The TVs to choose from; a single one is the target. */
  tvs: readonly WindowTv[]
  currentStep?: string
  /** Null for none; left out, the card shows the file itself. */
  previewUrl?: string | null
}

export interface ImageToSend {
  image: Artwork
  /** For a TV that doesn't tell how it hangs. */
  orientationMode: Orientation
  tvs: readonly WindowTv[]
}

export interface SingleSendResult {
  imagePath: string
  uploads: [UploadResult & { tv: WindowTv; announcedOnCard: boolean }]
  uploadedCount: number
  duplicateCount: number
}

const PREPARING_TRANSFER = 'Preparing transfer...'

/** How long the user reads what, in milliseconds. Tests read faster. */
export const readingTimes = { finishing: 250, beforeQuestion: 360, withoutQuestion: 1100 }

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

export function assertSendable({ imagePath, tvs }: Pick<PreparedImage, 'imagePath' | 'tvs'>): void {
  if (!hostBridge) throw new Error('Orvella has stopped. Start it again to go on.')
  if (!imagePath) throw new Error('No image path available for TV upload')
  assertTvs(tvs)
}

export function assertTvs(tvs: readonly WindowTv[]): void {
  if (!Array.isArray(tvs) || tvs.length === 0) throw new Error('No TVs selected')
}

/** Sends a file that has the TV's size. */
export async function sendPreparedImage(prepared: PreparedImage, card: SendCard): Promise<SingleSendResult> {
  const { currentStep = PREPARING_TRANSFER, tvs } = prepared
  const result = await withConnectionInUse(async () => {
    card.show({ isProcessing: true, currentStep, currentImage: 1 })
    return upload(prepared, await targetOf(tvs), card)
  })
  return showResult(result, card)
}

/** Shapes an artwork for the TV and sends it there. */
export async function sendImage(
  { image, orientationMode, tvs }: ImageToSend,
  card: SendCard,
): Promise<SingleSendResult> {
  let file: string | null = null
  try {
    const result = await withConnectionInUse(async () => {
      const currentStep = image.isLocal ? 'Preparing image...' : 'Downloading image...'
      card.show({ isProcessing: true, currentStep, currentImage: 1 })
      const tv = await targetOf(tvs)
      const orientation = tvOrientationOr(tv, orientationMode)
      const preview = artPreviewUrl(image)
      card.show({ tvName: tvNameOf(tv), orientation, previewUrl: preview, currentImage: 1 })

      const imagePath = await prepareImageForSend(image, orientation, ({ currentStep }) =>
        card.show({ currentStep, currentImage: 1 }),
      )
      file = imagePath
      card.show({ isProcessing: true, currentStep: PREPARING_TRANSFER, currentImage: 1 })
      const artwork = asPlainPicture(image)
      return upload({ imagePath, artwork, previewUrl: preview ?? undefined }, tv, card)
    })
    return await showResult(result, card)
  } finally {
    if (file) void deleteTemporaryPicture(file)
  }
}

async function targetOf(tvs: readonly WindowTv[]): Promise<WindowTv> {
  const tv = tvs.length === 1 ? tvs[0] : await resolveUploadTv(tvs)
  if (!tv) throw new Error('No TVs selected')
  return tv
}

async function upload(
  { imagePath, artwork = null, previewUrl = localFileUrl(imagePath) }: Omit<PreparedImage, 'tvs'>,
  tv: WindowTv,
  card: SendCard,
): Promise<SingleSendResult> {
  const tvName = tvNameOf(tv)
  const tell = (currentStep: string) =>
    card.show({
      isProcessing: true,
      tvName,
      ...(tv.orientation && { orientation: tv.orientation }),
      previewUrl,
      currentStep,
      currentImage: 1,
    })
  const result = await uploadTo(tv, imagePath, artwork, {
    onWaiting: tell,
    onConnecting: () => tell('Connecting...'),
    onTransfer: () => tell(`Transferring to ${tvName}...`),
  })
  return {
    imagePath,
    uploads: [{ tv, ...result, announcedOnCard: false }],
    uploadedCount: result.skippedDuplicate ? 0 : 1,
    duplicateCount: result.skippedDuplicate ? 1 : 0,
  }
}

/** Leaves the result to be read, then offers to show the piece. A batch on the card leaves no room for either. */
async function showResult(result: SingleSendResult, card: SendCard): Promise<SingleSendResult> {
  const [sent] = result.uploads
  const { tv, content_id: contentId, category_id: categoryId, version, skippedDuplicate: alreadyThere } = sent
  card.show({ currentStep: 'Finishing...', currentImage: 1 })
  await pause(readingTimes.finishing)
  card.show({ isProcessing: false, currentStep: 'Complete!', alreadyThere, currentImage: 1 })
  await pause(contentId ? readingTimes.beforeQuestion : readingTimes.withoutQuestion)
  const asks = Boolean(contentId) && !isBatchOnCard()
  if (contentId && asks) {
    appStore.getActions().imageSelectionPrompt.show({
      tv,
      tvName: tvNameOf(tv),
      contentId,
      categoryId,
      version,
      ...card.preview,
      alreadyThere,
    })
  }
  return { ...result, uploads: [{ ...sent, announcedOnCard: asks || card.isShown }] }
}
