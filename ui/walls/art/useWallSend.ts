import type { Wall } from '../../../shared/bridge/settings'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { appStore } from '../../appStore'
import { hostBridge } from '../../bridge'
import { useObservable } from '../../parts/observable'
import { runSendOrShowError } from '../../send/sending/runSendOrShowError'
import { withPageKeptOpen } from '../../window/withPageKeptOpen'
import { announceWallResults, isSentToAllTvs } from '../../send/sending/sendResults'
import { waitUntilTvsShow } from '../../tv/connection/useTvLiveStates'
import type { OpenWallTray } from './tray/wallTray'
import { recipientTvKeysOf, buildWallSendRequest } from './wallSend'

/** How long the art stays in the tray after a send if a TV doesn't report that it shows the new art. */
const longestWaitMs = 8000

/**
 * Returns `send`, which sends the art to the wall's TVs, and `statuses`, the progress on each TV. If all TVs got their
 * art, `send` removes it from the tray.
 */
export function useWallSend(
  wall: Wall,
  { art, progress, clearAfterSend, keepFilesWhileSending }: OpenWallTray,
  nameOf: NameOf,
) {
  const send = async () => {
    const request = buildWallSendRequest(wall, art)
    if (!request) return
    await progress.sendUnlessRunning(request, async () => {
      const recipients = recipientTvKeysOf(request)
      const tvs = appStore
        .getState()
        .tvManagement.selectedTVs.filter((tv) => recipients.includes(tvKeyOf(tv) ?? ''))
      // The window doesn't connect the TVs first. The host does this for each TV on its own, so that TVs that are on
      // don't wait for the others.
      const results = await keepFilesWhileSending(() =>
        runSendOrShowError(tvs, 'send to wall', () => withPageKeptOpen(() => hostBridge.walls.send(request))),
      )
      if (results) announceWallResults(results, nameOf)
      if (!results || !isSentToAllTvs(results)) return
      // Without this wait, the wall would show the TVs' earlier art again for a moment.
      const pieces = results.flatMap((sent) =>
        sent.success && sent.contentId ? [[sent.tvKey, sent.contentId] as const] : [],
      )
      await waitUntilTvsShow(new Map(pieces), longestWaitMs)
      clearAfterSend(art)
    })
  }
  return { statuses: useObservable(progress.statuses), send }
}

type NameOf = (tvKey: TvKey) => string
