import type { Orientation } from '../../../../shared/bridge/pictures'
import { isSameTv, type WindowTv } from '../../../window/savedTvs'
import { useStoreState } from '../../../window/store/appStore'
import { tvOrientationOr } from '../../../tv/sendTarget'
import type { OpenedPicture } from './CropAdjustModal'

interface Target {
  /** Null when the picture is only saved, or its choice only wanted. */
  tv: WindowTv | null
  orientationMode: Orientation
}

/** Where the picture goes, and so how it must be shaped. */
export function useTarget({
  image,
  tv: given,
  forcedOrientation,
}: Pick<OpenedPicture, 'image' | 'tv' | 'forcedOrientation'>): Target {
  const savedTvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const appOrientation = useStoreState((state) => state.orientationMode.value)
  // The TV may have told how it hangs since the dialog was opened.
  const tv = given ? (savedTvs.find((saved) => isSameTv(saved, given)) ?? given) : null
  const staged = forcedOrientation ?? image.adjustment?.orientationMode
  return { tv, orientationMode: staged ?? tvOrientationOr(tv, appOrientation) }
}
