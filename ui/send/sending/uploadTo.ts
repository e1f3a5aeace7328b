import type { Artwork } from '../../../shared/artwork'
import type { UploadResult } from '../../../shared/bridge/sending'
import { hostBridge } from '../../bridge'
import { rethrowOutOfReach, TvOutOfReach } from '../../tv/reachTv'
import type { WindowTv } from '../../window/savedTvs'

/** Sends a finished file to the TV that it was made for. Rejects with `TvOutOfReach` when that TV can't be reached. */
export const uploadTo = (tv: WindowTv, file: string, artwork: Artwork | null): Promise<UploadResult> =>
  rethrowOutOfReach(tv, hostBridge.image.upload(file, tv, artwork))

/**
 * Sends one picture of many. It gets a second attempt when the connection breaks: the user would have to find out
 * which picture is missing.
 */
export async function uploadOfSeries(tv: WindowTv, file: string, artwork: Artwork): Promise<UploadResult> {
  try {
    return await uploadTo(tv, file, artwork)
  } catch (error) {
    if (error instanceof TvOutOfReach) throw error
    console.warn('A picture is sent again:', error)
    return uploadTo(tv, file, artwork)
  }
}
