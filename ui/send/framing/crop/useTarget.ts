import type { Orientation } from '../../../../shared/bridge/pictures'
import { type WindowTv } from '../../../window/savedTvs'
import { useStoreState } from '../../../window/store/appStore'
import { tvOrientationOr } from '../../../tv/sendTarget'
import type { OpenedPicture } from './CropAdjustModal'
import { isSameTv } from '../../../../shared/tvKeys'

interface Target {
  /** Null if the picture isn't sent. */
  tv: WindowTv | null
  orientationMode: Orientation
}

/** The TV for the picture, and the orientation that the picture needs. */
export function useTarget({
  image,
  tv: given,
  forcedOrientation,
}: Pick<OpenedPicture, 'image' | 'tv' | 'forcedOrientation'>): Target {
  const savedTvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const appOrientation = useStoreState((state) => state.orientationMode.value)
  // Uses the saved record, because the TV may have reported its orientation after the dialog was opened.
  const tv = given ? (savedTvs.find((saved) => isSameTv(saved, given)) ?? given) : null
  const staged = forcedOrientation ?? image.adjustment?.orientationMode
  return { tv, orientationMode: staged ?? tvOrientationOr(tv, appOrientation) }
}
