import type { Artwork } from '../../../shared/artwork'
import type { MatSettings } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import { imageDownloadKey } from '../../window/imageDownloadKey'
import { appStore } from '../../appStore'
import type { PanelFile } from '../framing/framedPanelFiles'
import { reportImageDownload } from './reportImageDownload'
import { makeSavedImageRecord } from './savedImageRecord'
import { keepsLocalCopies, saveLocalCopy } from './localCopies'

/**
 * Saves a finished picture in the library, and returns the record of the saved file. `unframed` is the artwork before
 * it was framed. `willBeSent` says whether a TV gets the picture, too: the saved file is then deleted afterwards,
 * unless the user keeps local copies. Also stores the mat as the last one that was used, and reports the download to
 * the account.
 */
export async function savePanelFileToLibrary(
  { filePath, artwork, mat }: PanelFile,
  unframed: Artwork,
  willBeSent: boolean,
): Promise<Artwork> {
  const isKept = !willBeSent || keepsLocalCopies()
  if (mat) rememberMat(mat)
  const { savedPath, fileHash, photoHash } = await saveLocalCopy(filePath, artwork)
  const key = imageDownloadKey(artwork)
  if (key) {
    // Grids show a mark on saved artworks. If the saved picture has a mat, only the artwork with this mat gets the
    // mark. Otherwise, the unframed artwork gets the mark, too.
    const keys = mat ? [key] : [key, imageDownloadKey(unframed)]
    if (isKept) appStore.getActions().downloadedImages.addImages(keys)
    void reportImageDownload(unframed)
  }
  return { ...makeSavedImageRecord(savedPath, artwork), fileHash, photoHash }
}

/**
 * Stores the mat as the last one that the user has used. If the user has no default mat, the crop dialog starts with
 * these settings for later pictures, but with the mat switched off.
 */
const rememberMat = (lastUsedSettings: MatSettings) =>
  void hostBridge.settings
    .updateMatPreferences({ lastUsedSettings })
    .catch((error: unknown) => console.warn('Failed to remember the mat:', error))
