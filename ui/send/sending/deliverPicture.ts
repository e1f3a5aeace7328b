import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import type { MatSettings } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import { imageDownloadKey } from '../../window/imageDownloadKey'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../window/store/appStore'
import { trackImageDownload } from '../framing/pictureSteps'
import { announceUnsaved, keepsCopies, saveCopy } from './localCopies'
import { announceSendResults } from './sendResults'
import { uploadOfSeries } from './uploadOfSeries'
import type { useSingleSend } from './useSingleSend'
import type { Rendered } from '../framing/crop/renderAdjusted'

interface Delivery {
  /** The picture as it came, without the recipe of its render. */
  source: Artwork
  /** The TV that it was made for; null when it is only saved. */
  tv: WindowTv | null
  /** A sent picture isn't kept on this computer. */
  isSendOnly: boolean
  /** It is on this computer already. */
  isSaved: boolean
  isInSequence: boolean
  /** Results are told at the end of a sequence only. */
  isLast: boolean
  /** The caller tells of the save. */
  isForCollection: boolean
  sendOnCard: ReturnType<typeof useSingleSend>['sendPreparedImageToTV']
  /** The picture is safe on this computer, whatever comes next. */
  onSaved(savedPath: string | null): void
  /** The picture has been saved, but couldn't be sent. Throws the failure to end the run. */
  onSendFailed(failure: unknown): void
}

/** Saves and sends a finished picture. Answers whether it is on the TV. One that can't be saved is sent all the same. */
export async function deliverPicture(
  { filePath, artwork, mat }: Rendered,
  {
    source,
    tv,
    isSendOnly,
    isSaved,
    isInSequence,
    isLast,
    isForCollection,
    sendOnCard,
    onSaved,
    onSendFailed,
  }: Delivery,
): Promise<boolean> {
  const send = async (target: WindowTv) => {
    if (isInSequence && !isSendOnly) await uploadOfSeries(target, filePath, artwork)
    else {
      const { uploads } = await sendOnCard({ imagePath: filePath, artwork, tv: target })
      if (isLast) announceSendResults(uploads)
    }
    return true
  }
  if (tv && isSendOnly) return send(tv)

  let saveFailure: unknown = null
  if (!isSaved) {
    try {
      onSaved(await saveCopy(filePath, artwork))
      void noteDownload(source, artwork, { hasMat: mat !== null, isKept: !tv || keepsCopies() })
    } catch (error) {
      if (!tv) throw error
      console.error('A picture is only sent:', error)
      saveFailure = error
    }
    if (mat) rememberMat(mat)
  }
  if (tv) {
    try {
      return await send(tv)
    } catch (error) {
      onSendFailed(error)
    } finally {
      if (saveFailure) announceUnsaved(saveFailure, isForCollection)
    }
  }
  if (isLast && !isInSequence && !isForCollection && !saveFailure) toast.success('Image saved successfully')
  return false
}

/**
 * Marks the picture as saved here, if its copy stays, and tells the account, which may take its time. Never fails.
 */
export async function noteDownload(
  source: Artwork,
  artwork: Artwork,
  { hasMat = false, isKept }: { hasMat?: boolean; isKept: boolean },
): Promise<void> {
  const key = imageDownloadKey(artwork)
  if (!key) return
  // A crop still shows the picture itself; in a mat it is another one.
  const keys = hasMat ? [key] : [key, imageDownloadKey(source)]
  if (isKept) appStore.getActions().downloadImages.addImages(keys)
  await trackImageDownload(source)
}

/** The next picture's mat begins with it. */
const rememberMat = (lastUsedSettings: MatSettings) =>
  void hostBridge.settings
    .updateMatPreferences({ lastUsedSettings })
    .catch((error: unknown) => console.warn('Failed to remember the mat:', error))
