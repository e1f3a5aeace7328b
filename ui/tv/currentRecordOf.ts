import { isSameTv } from '../../shared/tvKeys'
import { appStore, useStoreState } from '../appStore'
import type { WindowTv } from '../window/savedTvs'

const findCurrentRecord = (saved: readonly WindowTv[], tv: WindowTv) =>
  saved.find((one) => isSameTv(one, tv)) ?? tv

/**
 * The TV's current record. Use it for work that takes a while: the TV may have been renamed or turned since the work
 * began. Returns the given record if the TV was removed.
 */
export const currentRecordOf = (tv: WindowTv): WindowTv =>
  findCurrentRecord(appStore.getState().tvManagement.selectedTVs, tv)

/** Like `currentRecordOf`, but renders the component again when the record changes. */
export const useCurrentRecordOf = <Tv extends WindowTv | null>(tv: Tv): WindowTv | Tv => {
  const saved = useStoreState((state) => state.tvManagement.selectedTVs)
  return tv && findCurrentRecord(saved, tv)
}
