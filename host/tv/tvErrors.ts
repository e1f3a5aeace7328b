import { codedError, NOT_CONNECTED_MESSAGE, PIECE_GONE_MESSAGE } from '../../shared/errorCodes'
import { messageOf } from '../../shared/messageOf'

export const notConnectedError = () => codedError('NOT_CONNECTED', NOT_CONNECTED_MESSAGE)

export class TvUnreachableError extends Error {
  override readonly name = 'TvUnreachableError'
  readonly code = 'TV_UNREACHABLE'

  /** True if a device at this address has refused the connection. It may be a TV that is still waking up. */
  readonly isConnectionRefused: boolean

  constructor(ip: string, { isConnectionRefused = false } = {}) {
    super(`TV is not reachable at ${ip}:8001`)
    this.isConnectionRefused = isConnectionRefused
  }
}

/** The error for a request about a piece that is no longer on the TV. Its id may belong to another piece now. */
export const pieceGoneError = () => codedError('PIECE_GONE', PIECE_GONE_MESSAGE)

export const createArtListUnavailableError = (reason: string) =>
  codedError(
    'ART_LIST_UNAVAILABLE',
    `Couldn't read the TV's art library (${reason}). Make sure the TV is on and try again.`,
  )

/**
 * Returns the error without the pairing token and the text after it. Errors about an invalid URL quote the URL, which
 * contains the token.
 */
export function errorWithoutToken(error: unknown): Error {
  const message = messageOf(error)
  const clean = message.replace(/[?&]?token=.*/is, '')
  if (error instanceof Error && clean === message) return error
  return new Error(clean)
}
