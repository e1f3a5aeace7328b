import type { Artwork } from '../../../shared/artwork'
import type { MatSettings } from '../../../shared/bridge/pictures'
import type { UploadResult } from '../../../shared/bridge/sending'
import { hostBridge } from '../../bridge'
import { imageDownloadKey } from '../../window/imageDownloadKey'
import { appStore } from '../../appStore'
import type { Rendered } from '../framing/renderPicture'
import { reportImageDownload } from './reportImageDownload'
import { makeSavedImageRecord } from '../savedImageRecord'
import { keepsLocalCopies, markLocalCopySent, saveLocalCopy } from './localCopies'
import type { Outcome } from './sendResults'

type Upload = (rendered: Rendered) => Promise<UploadResult>

/** Saves a finished picture in the library. `unframed` is the artwork before it was framed. */
export async function savePicture(rendered: Rendered, unframed: Artwork): Promise<Outcome> {
  try {
    return { saved: await save(rendered, unframed, true) }
  } catch (failure) {
    return { failure }
  }
}

/** Sends a finished picture without saving it. */
export async function sendPicture(rendered: Rendered, upload: Upload): Promise<Outcome> {
  try {
    return { upload: await upload(rendered) }
  } catch (failure) {
    return { failure }
  }
}

/**
 * Saves a finished picture before sending it, so that the picture isn't lost if the send fails. If the picture can't be
 * saved, it is sent anyway.
 */
export async function saveAndSendPicture(
  rendered: Rendered,
  unframed: Artwork,
  upload: Upload,
): Promise<Outcome> {
  const outcome: Outcome = {}
  try {
    outcome.saved = await save(rendered, unframed, keepsLocalCopies())
  } catch (saveFailure) {
    console.error('A picture is only sent:', saveFailure)
    outcome.saveFailure = saveFailure
  }
  const sent = await sendPicture(rendered, upload)
  if (sent.upload && outcome.saved) markLocalCopySent(outcome.saved)
  return { ...outcome, ...sent }
}

async function save(
  { filePath, artwork, mat }: Rendered,
  unframed: Artwork,
  isKept: boolean,
): Promise<Artwork> {
  if (mat) rememberMat(mat)
  const { savedPath, fileHash } = await saveLocalCopy(filePath, artwork)
  const key = imageDownloadKey(artwork)
  if (key) {
    // Grids show a mark on saved artworks. If the saved picture has a mat, only the artwork with this mat gets the
    // mark. Otherwise, the unframed artwork gets the mark, too.
    const keys = mat ? [key] : [key, imageDownloadKey(unframed)]
    if (isKept) appStore.getActions().downloadedImages.addImages(keys)
    void reportImageDownload(unframed)
  }
  return { ...makeSavedImageRecord(savedPath, artwork), fileHash }
}

/**
 * Stores the mat as the last one that the user has used. If the user has no default mat, the crop dialog starts with
 * these settings for later pictures, but with the mat switched off.
 */
const rememberMat = (lastUsedSettings: MatSettings) =>
  void hostBridge.settings
    .updateMatPreferences({ lastUsedSettings })
    .catch((error: unknown) => console.warn('Failed to remember the mat:', error))
