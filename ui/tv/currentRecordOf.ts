import { isSameTv } from '../../shared/tvKeys'
import { appStore, useStoreState } from '../appStore'
import type { WindowTv } from '../window/savedTvs'

const find = (saved: readonly WindowTv[], tv: WindowTv) => saved.find((one) => isSameTv(one, tv)) ?? tv

/**
 * The TV's current record. Use it for work that takes a while: the TV may have been renamed, or may have reported how
 * it hangs. Returns the given record if the TV was removed.
 */
export const currentRecordOf = (tv: WindowTv): WindowTv =>
  find(appStore.getState().tvManagement.selectedTVs, tv)

/** Like `currentRecordOf`, but renders the component again when the record changes. */
export const useCurrentRecordOf = <Tv extends WindowTv | null>(tv: Tv): WindowTv | Tv => {
  const saved = useStoreState((state) => state.tvManagement.selectedTVs)
  return tv && find(saved, tv)
}
