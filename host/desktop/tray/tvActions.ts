import type { Host } from '../../host'
import { borrowMainConnection, type Borrowed } from '../../tv/borrowing'
import { showFailure } from './failure'

const POWER_KEY = 'KEY_POWER'

export const enableArtMode = (host: Host): Promise<void> =>
  runTrayTvAction(host, 'Enable Art Mode', (connection) => showArtOnTvFromTray(host, connection))

export const togglePower = (host: Host): Promise<void> =>
  runTrayTvAction(host, 'Toggle Power', (connection) => connection().sendCommand(POWER_KEY))

async function runTrayTvAction(
  host: Host,
  label: string,
  perform: (connection: Borrowed) => Promise<void>,
): Promise<void> {
  const { desktop, settings, ofWindow } = host
  try {
    const tv = await settings.getPrimaryTv()
    if (!tv) throw new Error('Set a primary TV before using tray actions')
    const borrower = {
      reason: `“${label}”`,
      waitsAs: 'person',
      noWindow: 'The main window must be initialized before tray actions can run',
      notOnTv: 'Could not authorize the TV connection for this action',
    } as const
    await borrowMainConnection(ofWindow, tv, borrower, perform)
  } catch (error) {
    await showFailure(desktop, 'Action Failed', label, error, 'Unknown TV action error').catch(
      (failure: unknown) => console.error('Failed to run tray TV action:', failure),
    )
  }
}

/** A TV that shows a piece of its art is in art mode. One that doesn't say which is switched by its power key. */
async function showArtOnTvFromTray({ piecesOnTv }: Host, connection: Borrowed): Promise<void> {
  const current = await connection().getCurrentArt()
  const contentId = current?.content_id || current?.contentId
  if (typeof contentId !== 'string') return connection().sendCommand(POWER_KEY)
  const category = current?.category_id || current?.categoryId
  await piecesOnTv.show(connection(), {
    contentId,
    categoryId: typeof category === 'string' ? category : null,
  })
}
