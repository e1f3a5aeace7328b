import type { TvConnection } from '../connection/tvConnection'
import { normalizeArtModeStatusValue } from './artModeState'

type Connection = Pick<TvConnection, 'settings'>

/**
 * Whether the TV is showing art now. If it doesn't answer, the status that it has last reported counts. Null if that is
 * unknown, too: some older TVs never answer.
 */
export const isInArtModeIfKnown = (connection: Connection): Promise<boolean | null> =>
  connection.settings.getArtmodeStatusOrLastKnown().then(
    (status) => {
      const value = normalizeArtModeStatusValue(status)
      return value === null ? null : value === 'on'
    },
    () => null,
  )

/** Like `isInArtModeIfKnown`, but false if it is unknown, because the TV may be showing a film. */
export const isInArtMode = async (connection: Connection): Promise<boolean> =>
  (await isInArtModeIfKnown(connection)) === true
