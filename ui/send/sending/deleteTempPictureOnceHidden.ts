import { localFileUrl } from '../../../shared/pictureUrls/localFileUrl'
import { hostBridge } from '../../bridge'
import { untilStoreSays } from '../../store/untilStoreSays'
import { isPreviewOfWaitingQuestion } from './cards/queueShowOnTvQuestion'

/**
 * Deletes a temp file once the window no longer shows it. The file may be visible on the progress card, or on the card
 * that asks whether to show the picture on the TV, or needed for a question that comes later.
 */
export async function deleteTempPictureOnceHidden(path: string): Promise<void> {
  const address = localFileUrl(path)
  await untilStoreSays(
    ({ imageProgress, showOnTvPrompt }) =>
      imageProgress.previewUrl !== address &&
      showOnTvPrompt.previewUrl !== address &&
      !isPreviewOfWaitingQuestion(address),
  )
  await hostBridge.file.deleteTemp(path).catch((error: unknown) => {
    console.warn('A picture stays in the temporary folder:', error)
  })
}
