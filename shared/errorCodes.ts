import { isObject } from './jsonObject'

/**
 * The codes of errors on the host and in the page. Compare these codes and not the messages, which are written for
 * people. Those that begin with "E" come from Node.js: "ENOENT" means that a file is missing, "EACCES" and "EPERM" that
 * the system doesn't allow access to it.
 */
export type ErrorCode =
  /** The connection to the TV is closed, or the TV hasn't given Orvella permission. */
  | 'NOT_CONNECTED'
  /** The TV is off or has another address. */
  | 'TV_UNREACHABLE'
  /** The connection closed while a picture was being sent. */
  | 'CONNECTION_LOST'
  /** The TV has answered a request with an error. */
  | 'TV_REFUSED'
  | 'PIECE_GONE'
  | 'ART_LIST_UNAVAILABLE'
  /** The TV has refused a picture, for example because its storage is full. TVs don't say why. */
  | 'UPLOAD_REFUSED'
  | 'UPLOAD_TIMEOUT'
  /** The TV gets a picture's data over a separate connection, and this connection has failed. */
  | 'TRANSFER_FAILED'
  | 'SYNC_CANCELLED'
  | 'IMAGE_TOO_LARGE'
  /** A catalogue picture couldn't be downloaded. The error's text tells the user why. */
  | 'DOWNLOAD_FAILED'
  | 'LIBRARY_ACCESS_DENIED'
  /** The user hasn't given Orvella access to a folder. Only builds for the Mac App Store need such access. */
  | 'FOLDER_NOT_GRANTED'
  | 'LIBRARY_AWAY'
  | 'FOLDER_UNUSABLE'
  | 'PHOTOS_BEING_SAVED'
  /**
   * The host doesn't know the request. This happens after an update if a new window is connected to a host of the old
   * version.
   */
  | 'NO_HANDLER'
  | 'ENOENT'
  | 'EACCES'
  | 'EPERM'

export const codedError = (code: ErrorCode, message: string, options?: ErrorOptions) =>
  Object.assign(new Error(message, options), { code })

export const hasCode = (error: unknown, ...codes: ErrorCode[]): boolean =>
  isObject(error) && (codes as unknown[]).includes(error.code)

/**
 * Whether a request has failed because there was no connection to the TV. False if the connection was lost while a
 * picture was being sent.
 */
export const isTvOutOfReach = (error: unknown): boolean => hasCode(error, 'NOT_CONNECTED', 'TV_UNREACHABLE')

export const NOT_CONNECTED_MESSAGE = 'Not connected to TV'

/** The message if a piece was deleted from the TV. Another piece may have its id now. */
export const PIECE_GONE_MESSAGE = 'That piece is no longer on the TV.'
