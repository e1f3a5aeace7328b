import type { Orientation } from '../../../../shared/bridge/pictures'
import type { WindowTv } from '../../../window/savedTvs'
import { useStoreState } from '../../../window/store/appStore'
import { useMainConnection } from '../../../tv/mainConnection'
import { resolveSendTargetTv, tvOrientationOr } from '../../../tv/sendTarget'
import type { OpenedPicture } from './CropAdjustModal'

export interface Target {
  /** Null when the picture is only saved, or its choice only wanted. */
  tv: WindowTv | null
  /** Where a send may go; the TV is one of them. */
  tvs: readonly WindowTv[]
  orientationMode: Orientation
  /** False until it is certain which TV it is. */
  isKnown: boolean
}

/** Where the picture goes, and so how it must be shaped. */
export function useTarget({
  image,
  sendToTv,
  tv: given,
  forcedOrientation,
}: Pick<OpenedPicture, 'image' | 'sendToTv' | 'tv' | 'forcedOrientation'>): Target {
  const savedTvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const appOrientation = useStoreState((state) => state.orientationMode.value)
  const { ip: connectedIp, isKnown } = useMainConnection()
  // Its record may have learned meanwhile how the TV hangs.
  const tvs = given ? [savedTvs.find(({ ip }) => ip === given.ip) ?? given] : savedTvs
  const tv = sendToTv ? resolveSendTargetTv(tvs, { connectedIp }) : null
  const staged = forcedOrientation ?? image.adjustment?.orientationMode
  return {
    tv,
    tvs,
    orientationMode: staged ?? tvOrientationOr(tv, appOrientation),
    isKnown: !tv || Boolean(given) || isKnown,
  }
}
