import type { Host } from '../../host'
import type { TvRecord } from '../../../shared/bridge/tv'
import { hasCode } from '../../../shared/errorCodes'
import { showTrayCommandFailure } from './showTrayCommandFailure'
import { newWakeReason } from '../../tv/wakeReason'

const POWER_KEY = 'KEY_POWER'

/** Wakes the TV if necessary. Never throws: errors are shown in a message box. */
export const enableArtModeOnPrimaryTv = (
  host: Pick<Host, 'desktop' | 'pieceActions' | 'settings' | 'tvConnections'>,
): Promise<void> => runTrayTvAction(host, 'Enable Art Mode', (tv) => showArtOnTvFromTray(host, tv))

/** Wakes the TV if necessary, and then presses its power key. Never throws: errors are shown in a message box. */
export const togglePrimaryTvPower = (
  host: Pick<Host, 'desktop' | 'settings' | 'tvConnections'>,
): Promise<void> =>
  runTrayTvAction(host, 'Toggle Power', (tv) => host.tvConnections.to(tv).pressRemoteKey(POWER_KEY))

async function runTrayTvAction(
  host: Pick<Host, 'desktop' | 'settings' | 'tvConnections'>,
  label: string,
  perform: (tv: TvRecord) => Promise<void>,
): Promise<void> {
  const { desktop, settings, tvConnections } = host
  try {
    const tv = await settings.getPrimaryTv()
    if (!tv) throw new Error('Set a primary TV before using tray actions')
    await tvConnections
      .reach(tv, newWakeReason(`a person chooses "${label}" in the tray`), { asksAgain: true })
      .catch((error: unknown) => {
        throw hasCode(error, 'NOT_CONNECTED')
          ? new Error('Could not authorize the TV connection for this action')
          : error
      })
    await perform(tv)
  } catch (error) {
    await showTrayCommandFailure(desktop, {
      title: 'Action Failed',
      commandName: label,
      error,
      reasonIfUnknown: 'Unknown TV action error',
    }).catch((failure: unknown) => console.error('Failed to run tray TV action:', failure))
  }
}

/**
 * Switches a TV to Art Mode by showing its current piece. If the TV doesn't say which piece that is, this function
 * sends the power key, which toggles Art Mode.
 */
async function showArtOnTvFromTray(
  { pieceActions, tvConnections }: Pick<Host, 'pieceActions' | 'tvConnections'>,
  tv: TvRecord,
): Promise<void> {
  const current = await tvConnections.to(tv).art.getSelectedPiece()
  const contentId = current?.content_id || current?.contentId
  if (typeof contentId !== 'string') return tvConnections.to(tv).pressRemoteKey(POWER_KEY)
  const category = current?.category_id || current?.categoryId
  await pieceActions.showAndCancelEarlierChoices(tvConnections.to(tv), {
    contentId,
    categoryId: typeof category === 'string' ? category : null,
    // The TV has just named this piece, so the id can't belong to another one.
    version: null,
  })
}
