import type { SimpleTvConnection } from '../connection/simpleTvConnection'
import { normalizeArtModeStatusValue } from './artModeState'

/** Whether the TV is showing art now. False if it doesn't answer, because somebody may be watching a film on it. */
export const isInArtMode = (connection: Pick<SimpleTvConnection, 'getArtmodeStatus'>): Promise<boolean> =>
  connection.getArtmodeStatus().then(
    (status) => normalizeArtModeStatusValue(status) === 'on',
    () => false,
  )
