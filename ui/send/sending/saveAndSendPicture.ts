import type { Artwork } from '../../../shared/artwork'
import type { MatSettings } from '../../../shared/bridge/pictures'
import type { UploadResult } from '../../../shared/bridge/sending'
import { hostBridge } from '../../bridge'
import { imageDownloadKey } from '../../window/imageDownloadKey'
import { appStore } from '../../store/appStore'
import type { Rendered } from '../framing/crop/renderAdjusted'
import { trackImageDownload } from '../framing/pictureSteps'
import { makeSavedImageRecord } from '../savedImageRecord'
import { keepsLocalCopies, markLocalCopySent, saveLocalCopy } from './localCopies'
import type { Outcome } from './sendResults'

type Upload = (made: Rendered) => Promise<UploadResult>

/** Saves a finished picture in the library. `source` is the artwork before it was framed. */
export async function savePicture(made: Rendered, source: Artwork): Promise<Outcome> {
  try {
    return { saved: await save(made, source, true) }
  } catch (failure) {
    return { failure }
  }
}

/** Sends a finished picture without saving it. */
export async function sendPicture(made: Rendered, upload: Upload): Promise<Outcome> {
  try {
    return { upload: await upload(made) }
  } catch (failure) {
    return { failure }
  }
}

/** Saves a finished picture first, so that it isn't lost if the send fails. It is also sent if it can't be saved. */
export async function saveAndSendPicture(made: Rendered, source: Artwork, upload: Upload): Promise<Outcome> {
  const outcome: Outcome = {}
  try {
    outcome.saved = await save(made, source, keepsLocalCopies())
  } catch (saveFailure) {
    console.error('A picture is only sent:', saveFailure)
    outcome.saveFailure = saveFailure
  }
  const sent = await sendPicture(made, upload)
  if (sent.upload && outcome.saved) markLocalCopySent(outcome.saved)
  return { ...outcome, ...sent }
}

async function save(
  { filePath, artwork, mat }: Rendered,
  source: Artwork,
  isKept: boolean,
): Promise<Artwork> {
  if (mat) rememberMat(mat)
  const savedPath = await saveLocalCopy(filePath, artwork)
  const key = imageDownloadKey(artwork)
  if (key) {
    // A cropped picture also counts as a copy of the original. A picture in a mat doesn't.
    const keys = mat ? [key] : [key, imageDownloadKey(source)]
    if (isKept) appStore.getActions().downloadImages.addImages(keys)
    void trackImageDownload(source)
  }
  return makeSavedImageRecord(savedPath, artwork)
}

/** Stores the mat. If the user has no default mat, the crop dialog starts with these settings for later pictures. */
const rememberMat = (lastUsedSettings: MatSettings) =>
  void hostBridge.settings
    .updateMatPreferences({ lastUsedSettings })
    .catch((error: unknown) => console.warn('Failed to remember the mat:', error))
