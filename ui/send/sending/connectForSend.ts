import { appStore } from '../../appStore'
import { reachTv } from '../../tv/reachTv'
import { savedRecordOf } from '../../tv/savedRecordOf'
import { type WindowTv } from '../../window/savedTvs'

/**
 * Connects a TV, and returns its saved record. Every send to a TV begins with this function, before any picture is made.
 * So rules for all sends belong here. Only the host connects the TVs of a wall.
 *
 * The host also asks the TV how it hangs now, because the size of the pictures depends on it.
 */
export async function connectForSend(
  tv: WindowTv,
  options?: Parameters<typeof reachTv>[1],
): Promise<WindowTv> {
  await reachTv(tv, options)
  await appStore.getActions().tvManagement.loadSelectedTVs()
  return savedRecordOf(tv)
}
