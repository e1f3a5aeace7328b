import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import type { MatSettings } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import { imageDownloadKey } from '../../window/imageDownloadKey'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../window/store/appStore'
import { saveImageToDownloads, trackImageDownload } from '../framing/pictureSteps'
import { announceSendResults } from './sendResults'
import { getSendTargetStatus } from '../../tv/sendTarget'
import type { useSingleSend } from './useSingleSend'
import type { Rendered } from '../framing/crop/renderAdjusted'

export interface Delivery {
  /** The picture as it came, without the recipe of its render. */
  source: Artwork
  /** The TV that it was made for; null when it is only saved. */
  tv: WindowTv | null
  /** Nothing is kept on this computer. */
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
  onOutOfReach(tv: WindowTv): void
}

/** The TV can't be reached, and so nothing has happened. */
export class TvOutOfReach extends Error {
  constructor(readonly tv: WindowTv | null) {
    super('The TV is out of reach')
  }
}

/** Saves and sends a finished picture. */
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
    onOutOfReach,
  }: Delivery,
): Promise<void> {
  const send = async (target: WindowTv) => {
    const { uploads } = await sendOnCard({ imagePath: filePath, artwork, tvs: [target] })
    if (isLast) announceSendResults(uploads)
  }
  if (isSendOnly) {
    if (!tv || !(await isWithinReach(tv))) throw new TvOutOfReach(tv)
    return send(tv)
  }

  if (!isSaved) {
    const { savedPath } = await saveImageToDownloads(filePath, artwork)
    onSaved(savedPath)
    noteDownload(source, artwork, mat !== null)
    if (mat) rememberMat(mat)
  }
  if (tv && (await isWithinReach(tv))) {
    if (isInSequence) await hostBridge.image.upload(filePath, tv, artwork)
    else await send(tv)
    return
  }
  if (tv) onOutOfReach(tv)
  if (isLast && !isInSequence && !isForCollection) toast.success('Image saved successfully')
}

/** The connection may have gone to another TV while the picture was made. */
const isWithinReach = async (tv: WindowTv) =>
  (await getSendTargetStatus([tv], { chosenIp: tv.ip })).isAuthorized

/** Marks the picture as saved here, and tells the account, which may take its time. */
function noteDownload(source: Artwork, artwork: Artwork, hasMat: boolean): void {
  const key = imageDownloadKey(artwork)
  if (!key) return
  // A crop still shows the picture itself; in a mat it is another one.
  appStore.getActions().downloadImages.addImages(hasMat ? [key] : [key, imageDownloadKey(source)])
  void trackImageDownload(source)
}

/** The next picture's mat begins with it. */
const rememberMat = (lastUsedSettings: MatSettings) =>
  void hostBridge.settings
    .updateMatPreferences({ lastUsedSettings })
    .catch((error: unknown) => console.warn('Failed to remember the mat:', error))
