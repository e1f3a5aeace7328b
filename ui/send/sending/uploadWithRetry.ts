import type { Artwork } from '../../../shared/artwork'
import type { UploadResult } from '../../../shared/bridge/sending'
import { isOutOfReach } from '../../../shared/errorCodes'
import { hostBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'

/**
 * Sends one of several pictures. If that fails, it tries a second time, unless the TV can't be reached. Without the
 * second attempt, the user would more often have to find out which picture is missing.
 */
export async function uploadWithRetry(tv: WindowTv, file: string, artwork: Artwork): Promise<UploadResult> {
  try {
    return await hostBridge.image.upload(file, tv, artwork)
  } catch (error) {
    if (isOutOfReach(error)) throw error
    console.warn('A picture is sent again:', error)
    return hostBridge.image.upload(file, tv, artwork)
  }
}
