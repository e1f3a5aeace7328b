import type { SavedTv } from '../../../shared/bridge/settings'
import { waitForScheduledTvAuthorization } from '../../automations/tvAuthorization'
import type { Host } from '../../host'
import { isSameTv } from '../../tv/identity'
import type { SimpleTvConnection } from '../../tv/link/simpleTvConnection'
import { notConnectedError } from '../../tv/tvErrors'
import { showFailure } from './failure'

const POWER_KEY = 'KEY_POWER'

export const enableArtMode = (host: Host): Promise<void> =>
  runTrayTvAction(host, 'Enable Art Mode', (connection, tv) => showArtOnTvFromTray(host, connection, tv))

export const togglePower = (host: Host): Promise<void> =>
  runTrayTvAction(host, 'Toggle Power', (connection) => connection.sendCommand(POWER_KEY))

async function runTrayTvAction(
  host: Host,
  label: string,
  perform: (connection: SimpleTvConnection, tv: SavedTv) => Promise<void>,
): Promise<void> {
  const { desktop, settings, ofWindow } = host
  try {
    const tv = await settings.getPrimaryTv()
    if (!tv) throw new Error('Set a primary TV before using tray actions')
    const connection = ofWindow.mainConnection
    if (!connection) throw new Error('The main window must be initialized before tray actions can run')
    // Whoever works on another TV keeps the connection until the work is done.
    if (!isOn(connection, tv)) await connection.whenFree()
    await connection.whileInUse(`${label} in the tray`, async () => {
      await ensureTrayActionTvConnection(connection, tv)
      await perform(connection, tv)
    })
  } catch (error) {
    await showFailure(desktop, 'Action Failed', label, error, 'Unknown TV action error').catch(
      (failure: unknown) => console.error('Failed to run tray TV action:', failure),
    )
  }
}

async function ensureTrayActionTvConnection(connection: SimpleTvConnection, tv: SavedTv): Promise<void> {
  if (isOn(connection, tv)) return
  connection.setAutoReconnectEnabled(true)
  await connection.connect(tv)
  await waitForScheduledTvAuthorization(connection)
  if (!isOn(connection, tv)) throw new Error('Could not authorize the TV connection for this action')
}

/** A TV that shows a piece of its art is in art mode. One that doesn't say which is switched by its power key. */
async function showArtOnTvFromTray(
  { piecesOnTv }: Host,
  connection: SimpleTvConnection,
  tv: SavedTv,
): Promise<void> {
  const current = await connection.getCurrentArt()
  // While the TV was silent, the window may have taken the connection to another one.
  if (!isOn(connection, tv)) throw notConnectedError()
  const contentId = current?.content_id || current?.contentId
  if (typeof contentId !== 'string') return connection.sendCommand(POWER_KEY)
  const category = current?.category_id || current?.categoryId
  await piecesOnTv.show(connection, { contentId, categoryId: typeof category === 'string' ? category : null })
}

const isOn = ({ connectionState, currentTv }: SimpleTvConnection, tv: SavedTv): boolean =>
  connectionState === 'authorized' && isSameTv(currentTv, tv)
