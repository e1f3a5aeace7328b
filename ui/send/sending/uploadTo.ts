import type { Artwork } from '../../../shared/artwork'
import type { UploadResult } from '../../../shared/bridge/sending'
import { hostBridge } from '../../bridge'
import { orOutOfReach } from '../../tv/reachTv'
import type { WindowTv } from '../../window/savedTvs'

/** Sends a finished file to the TV that it was made for. Rejects with `TvOutOfReach` when that TV can't be reached. */
export const uploadTo = (tv: WindowTv, file: string, artwork: Artwork | null): Promise<UploadResult> =>
  orOutOfReach(tv, hostBridge.image.upload(file, tv, artwork))
