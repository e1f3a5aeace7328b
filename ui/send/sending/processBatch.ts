import type { Artwork } from '../../../shared/artwork'
import type { Orientation } from '../../../shared/bridge/pictures'
import { isTvOutOfReach } from '../../../shared/errorCodes'
import { hostBridge } from '../../bridge'
import { tvOrientationOr } from '../../tv/tvOrientation'
import { thumbnailUrlOf } from '../../window/imageUrls'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../appStore'
import type { Rendered } from '../framing/renderPicture'
import { savePicture, saveAndSendPicture } from './saveAndSendPicture'
import type { SendCard } from './sendCard'
import type { Outcome } from './sendResults'
import { deleteTempPictureOnceHidden } from './deleteTempPictureOnceHidden'

export interface BatchPicture {
  image: Artwork
  make(orientation: Orientation, tell: (step: string) => void): Promise<Rendered>
}

/**
 * Renders and saves pictures one after another, and sends them if a TV is given. Pictures that fail are skipped. Once
 * `isCancelled` returns true, the remaining pictures are left out.
 */
export async function processBatch(
  pictures: readonly BatchPicture[],
  tv: WindowTv | null,
  card: SendCard,
  isCancelled = () => false,
): Promise<Outcome[]> {
  const orientation = tvOrientationOr(tv, appStore.getState().orientationMode.value)
  card.show({ orientation })
  const tell = (currentStep: string) => card.show({ currentStep })
  /** The TV for the next picture. Null if the pictures are only saved, or once the TV couldn't be reached. */
  let target = tv

  const process = async ({ image, make }: BatchPicture): Promise<Outcome> => {
    const rendered = await make(orientation, tell)
    try {
      tell('Saving...')
      const to = target
      if (!to) return await savePicture(rendered, image)
      const outcome = await saveAndSendPicture(rendered, image, ({ filePath, artwork }) => {
        tell('Sending to TV...')
        // Each picture gets two attempts. With only one attempt, more pictures would fail, and the user would have to
        // find out which ones are missing on the TV.
        return hostBridge.image.upload(filePath, to, artwork, { attempts: 2 })
      })
      // If the TV can't be reached, the remaining pictures are only saved. Otherwise, the host would show its "TV Not
      // Reachable" dialog for each of them.
      if (isTvOutOfReach(outcome.failure)) {
        target = null
        card.show({ tvName: null })
      }
      return outcome
    } finally {
      void deleteTempPictureOnceHidden(rendered.filePath)
    }
  }

  const outcomes: Outcome[] = []
  for (const [index, picture] of pictures.entries()) {
    if (isCancelled()) break
    card.show({
      currentImage: index + 1,
      currentStep: picture.image.isLocal ? 'Preparing...' : 'Downloading...',
      previewUrl: thumbnailUrlOf(picture.image),
    })
    const outcome = await process(picture).catch((failure: unknown): Outcome => ({ failure }))
    if (outcome.failure) console.error(`Failed to process image ${index + 1}:`, outcome.failure)
    outcomes.push(outcome)
  }
  return outcomes
}
