import type { TvConnection } from '../connection/tvConnection'
import { normalizeArtModeStatusValue } from './artModeState'

/**
 * Whether the TV is showing art now. If it doesn't answer, the status that it has last reported counts. False if that
 * is unknown, too, because somebody may be watching a film.
 */
export const isInArtMode = (connection: Pick<TvConnection, 'settings'>): Promise<boolean> =>
  connection.settings.getArtmodeStatusOrLastKnown().then(
    (status) => normalizeArtModeStatusValue(status) === 'on',
    () => false,
  )
