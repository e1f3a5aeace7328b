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
import { uploadWithRetry } from './uploadWithRetry'
import type { useSingleSend } from './useSingleSend'
import type { Rendered } from '../framing/crop/renderAdjusted'

interface Delivery {
  /** The artwork before it was framed, so without the recipe of the finished file. */
  source: Artwork
  /** The TV that the file was made for; null if the picture is only saved. */
  tv: WindowTv | null
  /** The picture is sent without being saved on this computer. */
  isSendOnly: boolean
  /** An earlier attempt has saved the picture already. */
  isSaved: boolean
  isInSequence: boolean
  /** True for the last picture of an import and for a single picture. Other pictures get no success message. */
  isLast: boolean
  /** The caller adds the picture to a collection and shows the message about it. */
  isForCollection: boolean
  sendOnCard: ReturnType<typeof useSingleSend>['sendPreparedImageToTV']
  /** Called once the picture is saved, before it is sent. */
  onSaved(savedPath: string | null): void
  /** Called if the send fails, but not with `isSendOnly`. If this function throws, `deliverPicture` fails too. */
  onSendFailed(failure: unknown): void
}

/** Saves and sends a finished picture, and returns whether it is on the TV. It is also sent if it can't be saved. */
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
    if (isInSequence && !isSendOnly) await uploadWithRetry(target, filePath, artwork)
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
 * Marks the picture as saved on this computer if the file is kept, and reports the download to the account. Never
 * throws.
 */
export async function noteDownload(
  source: Artwork,
  artwork: Artwork,
  { hasMat = false, isKept }: { hasMat?: boolean; isKept: boolean },
): Promise<void> {
  const key = imageDownloadKey(artwork)
  if (!key) return
  // A cropped picture also counts as a copy of the original. A picture in a mat doesn't.
  const keys = hasMat ? [key] : [key, imageDownloadKey(source)]
  if (isKept) appStore.getActions().downloadImages.addImages(keys)
  await trackImageDownload(source)
}

/** Stores the mat. If the user has no default mat, the crop dialog starts with these settings for later pictures. */
const rememberMat = (lastUsedSettings: MatSettings) =>
  void hostBridge.settings
    .updateMatPreferences({ lastUsedSettings })
    .catch((error: unknown) => console.warn('Failed to remember the mat:', error))
