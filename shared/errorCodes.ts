import { isObject } from './jsonObject'

/**
 * Code tells failures apart by these codes, never by a text, which is for people. The bridge carries an error's code
 * to the page. The last three come from Node.
 */
export type ErrorCode =
  /** Nothing of the request has reached the TV: its connection is closed, or the TV hasn't let Orvella in. */
  | 'NOT_CONNECTED'
  /** As above: the TV is off or has another address. */
  | 'TV_UNREACHABLE'
  /** The connection closed while a picture was on its way. */
  | 'CONNECTION_LOST'
  /** The TV has answered a request with an error. */
  | 'TV_REFUSED'
  | 'PIECE_GONE'
  | 'ART_LIST_UNAVAILABLE'
  | 'UPLOAD_REFUSED'
  | 'UPLOAD_TIMEOUT'
  | 'SYNC_CANCELLED'
  | 'LIBRARY_ACCESS_DENIED'
  /** The user hasn't granted access to a folder outside the library. */
  | 'FOLDER_NOT_GRANTED'
  | 'LIBRARY_AWAY'
  | 'PHOTOS_BEING_SAVED'
  /** The host doesn't know the request: after an update, the window may be newer than the host that still runs. */
  | 'NO_HANDLER'
  | 'ENOENT'
  | 'ECONNRESET'
  | 'EPIPE'

export const codedError = (code: ErrorCode, message: string, options?: ErrorOptions) =>
  Object.assign(new Error(message, options), { code })

export const hasCode = (error: unknown, ...codes: ErrorCode[]): boolean =>
  isObject(error) && (codes as unknown[]).includes(error.code)

/** Whether a request failed before anything of it reached its TV. */
export const isOutOfReach = (error: unknown): boolean => hasCode(error, 'NOT_CONNECTED', 'TV_UNREACHABLE')

export const NOT_CONNECTED = 'Not connected to TV'

/** TVs give the id of a deleted piece to the next picture. */
export const PIECE_GONE = 'That piece is no longer on the TV.'
