import type { SimpleTvConnection } from '../link/simpleTvConnection'
import { normalizeArtModeStatusValue } from './artItems'

/** Whether the TV shows art now. One that doesn't say so may be showing a programme. */
export const isInArtMode = (connection: Pick<SimpleTvConnection, 'getArtmodeStatus'>): Promise<boolean> =>
  connection.getArtmodeStatus().then(
    (status) => normalizeArtModeStatusValue(status) === 'on',
    () => false,
  )
