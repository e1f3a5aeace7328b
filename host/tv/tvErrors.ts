import { messageOf } from '../../shared/messageOf'
import { NOT_CONNECTED, NOT_CONNECTED_CODE, TV_UNREACHABLE_CODE } from '../../shared/notConnected'
import { PIECE_GONE } from '../../shared/pieceGone'

/** Callers tell these errors apart by words of their texts, so the texts are part of what this folder offers. */

export const notConnectedError = () => Object.assign(new Error(NOT_CONNECTED), { code: NOT_CONNECTED_CODE })

export class TvUnreachableError extends Error {
  override readonly name = 'TvUnreachableError'
  readonly code = TV_UNREACHABLE_CODE

  /** True when something at the address has at least refused the connection. */
  readonly hasRefused: boolean

  constructor(ip: string, { hasRefused = false } = {}) {
    super(`TV is not reachable at ${ip}:8001`)
    this.hasRefused = hasRefused
  }
}

/** The TV has given the piece's id to another one. */
export const pieceGoneError = () => new Error(PIECE_GONE)

/** A refusal by the TV, as opposed to a lost or silent connection. */
export class TvError extends Error {
  readonly isTvError = true
  readonly tvErrorCode: string | null

  constructor(errorCode: unknown) {
    const code = errorCode == null || errorCode === '' ? null : String(errorCode)
    super(
      code === '-10'
        ? 'This image cannot be deleted. It may be protected or in use.'
        : code
          ? `TV error code: ${code}`
          : 'TV returned an error',
    )
    this.tvErrorCode = code
  }
}

/** The TV doesn't take a picture. It may the next time. */
export class UploadRefusedError extends Error {
  readonly code = 'UPLOAD_REFUSED'

  constructor(errorCode: unknown) {
    const reason = errorCode == null || errorCode === '' ? '' : ` (error ${String(errorCode)})`
    super(`The TV didn't take the picture${reason}. Try again.`)
  }
}

export const isTvError = (error: unknown): error is TvError =>
  error instanceof Error && 'isTvError' in error && error.isTvError === true

export function createArtListUnavailableError(detail?: string): Error & { code: string } {
  const reason = detail ? ` (${detail})` : ''
  return Object.assign(
    new Error(`Couldn't read the TV's art library${reason}. Make sure the TV is on and try again.`),
    { code: 'ART_LIST_UNAVAILABLE' },
  )
}

/** Socket clients quote a malformed address whole. The token is its last part, so nothing after it is kept. */
export function withoutToken(error: unknown): Error {
  const message = messageOf(error)
  const clean = message.replace(/[?&]?token=.*/is, '')
  if (error instanceof Error && clean === message) return error
  return new Error(clean)
}
