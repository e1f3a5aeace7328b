import toast from 'react-hot-toast'
import type { Orientation } from '../../../shared/bridge/pictures'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { isTvOutOfReach } from '../../../shared/errorCodes'
import { localFileUrl } from '../../../shared/pictureUrls/localFileUrl'
import { SerialQueue } from '../../../shared/serialQueue'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { appStore } from '../../appStore'
import { hostBridge } from '../../bridge'
import { currentRecordOf } from '../../tv/currentRecordOf'
import { runTvArtChange } from '../../tv/tvArtChangeUnderWay'
import { tvOrientationOr } from '../../tv/tvOrientation'
import { thumbnailSrc } from '../../window/imageUrls'
import type { WindowTv } from '../../window/savedTvs'
import { sendFailureMessage } from '../../window/sendFailureMessage'
import { tellIfPageEnds, withPageKeptOpen } from '../../window/withPageKeptOpen'
import { connectForSendOrShowError } from './runSendOrShowError'
import { CollectionAdditions } from './collectionAdditions'
import { deleteTempPictureOnceHidden } from './deleteTempPictureOnceHidden'
import type { Delivery, PictureToDeliver } from './delivery'
import { markLocalCopySent } from './localCopies'
import { PanelFilesOfBatch } from './panelFilesOfBatch'
import {
  finishBatchAndShowResult,
  finishPictureAndShowResult,
  showSentAndAskToShowOnTv,
} from './showDeliveryResult'
import { savePanelFileToLibrary } from './savePanelFileToLibrary'
import { SendCard } from './cards/sendCard'
import { interruptedBatchText, type BatchResult, type Outcome } from './sendResults'

/**
 * One queue for each TV, and one (with the key null) for batches that are only saved. Batches for different TVs run at
 * the same time.
 */
const queues = new Map<TvKey | null, SerialQueue>()

/**
 * Frames pictures, saves them, and sends them to a TV, as the user has chosen. This function handles every picture that
 * a user sends or saves. A card shows the progress and messages show the result, so callers needn't wait. Never
 * rejects. Returns null if there are no pictures, or if the send can't begin (see `runSendOrShowError`).
 *
 * If `closesCardOnAbort` is aborted, the card of a single picture disappears, but the work continues.
 */
export async function deliver(
  delivery: Delivery,
  closesCardOnAbort?: AbortSignal,
): Promise<BatchResult | null> {
  const { pictures, tv, collection = null, isBatch = pictures.length > 1 } = delivery
  if (pictures.length === 0) return null
  const wantedAt = Date.now()
  const run = async () => {
    const card = new SendCard(isBatch ? 'batch' : 'single-send')
    if (!isBatch) closesCardOnAbort?.addEventListener('abort', () => card.close())
    const additions = new CollectionAdditions(collection, tv !== null)
    const sendAll = () => processAll(delivery, wantedAt, card, additions)
    const work = isBatch ? () => tellIfPageEnds(interruptedBatchText(tv), sendAll) : sendAll
    const outcomes = await (tv ? runTvArtChange(work) : work())
    if (outcomes?.length)
      return (isBatch ? finishBatchAndShowResult : finishPictureAndShowResult)(
        delivery,
        outcomes,
        card,
        additions,
      )
    card.close()
    return null
  }
  if (!isBatch) return withPageKeptOpen(run)
  const queue = queues.get(tvKeyOf(tv)) ?? new SerialQueue()
  queues.set(tvKeyOf(tv), queue)
  if (queue.size > 0) {
    const which = pictures.length === 1 ? 'This picture follows' : 'These pictures follow'
    toast(`${which} as soon as the others are done.`)
  }
  return withPageKeptOpen(() => queue.run(run))
}

/** Processes one picture after another. Returns null if the send can't begin. */
async function processAll(
  delivery: Delivery,
  wantedAt: number,
  card: SendCard,
  additions: CollectionAdditions,
): Promise<Outcome[] | null> {
  const { pictures, canCancel = false } = delivery
  let { tv } = delivery
  card.showStarting(pictures.length, tv)
  if (!card.isBatch) card.showPictureAndFirstStep(1, pictures[0]!.image)
  // Connects the TV for pictures with the default framing, `fitted`. All other pictures come from a dialog or an editor
  // that has connected the TV already.
  if (tv && pictures.some(({ framing = 'fitted' }) => framing === 'fitted')) {
    tv = await connectOnCard(tv, wantedAt, card)
    if (!tv) return null
  }
  let isCancelled = false
  const onCancel = () => {
    isCancelled = true
    card.update({ onCancel: null })
  }
  if (canCancel && card.isBatch) card.update({ onCancel })

  const outcomes: Outcome[] = []
  const files = new PanelFilesOfBatch()
  for (const [index, picture] of pictures.entries()) {
    if (isCancelled) break
    const next = pictures[index + 1]
    const makeNextFile = () => {
      if (next && !isCancelled) files.makeNextAhead(next, orientationFor(next, tv, delivery))
    }
    const orientation = orientationFor(picture, tv, delivery)
    card.showPictureAndFirstStep(index + 1, picture.image, orientation)
    const target = { ...delivery, tv, wantedAt, orientation, additions, files, makeNextFile }
    const outcome = await processPicture(picture, target, card)
    if (outcome.failure) console.error(`Failed to process picture ${index + 1}:`, outcome.failure)
    outcomes.push(outcome)
    // If the TV can't be reached, the remaining pictures are only saved, so that the host doesn't show its "TV Not
    // Reachable" dialog for each of them.
    if (tv && isTvOutOfReach(outcome.failure)) {
      const reason = sendFailureMessage(outcome.failure, tv, 'send pictures')
      const isRestSaved = next && !delivery.isSendOnly
      card.update({ tv: null, heading: isRestSaved ? `${reason}. Saving the rest.` : reason })
      tv = null
    }
  }
  files.deleteUnused()
  return outcomes
}

/** Connects the TV. Returns null if that fails, or if the user cancels it on the card. */
async function connectOnCard(tv: WindowTv, wantedAt: number, card: SendCard): Promise<WindowTv | null> {
  const waiting = new AbortController()
  const onConnecting = () => {
    card.showStep('connect')
    card.update({ onCancel: () => waiting.abort() })
  }
  const connected = await connectForSendOrShowError(tv, { onConnecting, wantedAt, signal: waiting.signal })
  card.update({ onCancel: null })
  return connected
}

/**
 * The orientation in which a picture is made: that of the TV, even if the picture was framed for the other one, because
 * the TV may have been turned since. A picture that is only saved keeps the orientation for which it was framed. Null for
 * a library file that is only saved, because only the file itself shows how it was framed.
 */
function orientationFor(
  { framing, image }: PictureToDeliver,
  tv: WindowTv | null,
  { orientation }: Delivery,
): Orientation | null {
  const recipe = typeof framing === 'object' ? framing : isCollageRecipe(image.recipe) ? image.recipe : null
  const framedFor = recipe?.orientationMode
  if (!tv && !recipe && image.assetId && image.localPath) return null
  const usual = framedFor ?? orientation ?? appStore.getState().orientationMode.value
  return tvOrientationOr(tv && currentRecordOf(tv), usual)
}

interface Target extends Pick<Delivery, 'tv' | 'isSendOnly' | 'isAgain'> {
  /** The time of the user's click. */
  wantedAt: number
  orientation: Orientation | null
  additions: CollectionAdditions
  files: PanelFilesOfBatch
  /** Called when the picture's own file is ready. */
  makeNextFile: () => void
}

/**
 * Makes the file for the TV's panel, saves it, and sends it. The file is saved first, so that the picture isn't lost if
 * the send fails. If it can't be saved, it is sent anyway.
 */
async function processPicture(
  picture: PictureToDeliver,
  { tv, wantedAt, orientation, isSendOnly, isAgain, additions, files, makeNextFile }: Target,
  card: SendCard,
): Promise<Outcome> {
  const { image, framing = 'fitted' } = picture
  const outcome: Outcome = {}
  let file: string | null = null
  try {
    const rendered = await files.make(picture, orientation, (step) => card.showStep(step))
    makeNextFile()
    file = rendered.filePath
    outcome.isFramed = true
    if (!isSendOnly) {
      card.showStep('save')
      try {
        outcome.saved = await savePanelFileToLibrary(rendered, image, tv !== null)
        additions.add(outcome.saved)
      } catch (error) {
        if (!tv) throw error
        console.error('A picture is only sent:', error)
        outcome.saveFailure = error
      }
    }
    if (tv) {
      card.showStep('send')
      // Shows the framed picture on the card, unless it looks like its thumbnail. Pictures with a mat and collages may
      // look different: on a TV of the other orientation, the mat is left out, or the collage's photos are arranged
      // anew.
      const mayDiffer = image.pictureArea || isCollageRecipe(image.recipe)
      const looksLikeThumbnail = framing === 'fitted' && !mayDiffer && thumbnailSrc(image) !== null
      const isPreviewRight = card.isBatch || looksLikeThumbnail
      if (!isPreviewRight) card.update({ previewUrl: localFileUrl(file) })
      // Each picture of a batch gets two attempts. With only one attempt, more pictures would fail, and the user would
      // have to find out which ones are missing on the TV.
      const attempts = card.isBatch ? 2 : 1
      const options = { attempts, isAgain, wantedAt }
      outcome.upload = await hostBridge.image.upload(file, tv, rendered.artwork, options)
      if (outcome.saved) markLocalCopySent(outcome.saved)
      if (!card.isBatch) outcome.isOnCard = (await showSentAndAskToShowOnTv(outcome.upload, tv, card)).isSeen
    }
  } catch (failure) {
    outcome.failure = failure
  }
  if (file) void deleteTempPictureOnceHidden(file)
  return outcome
}
