/** The error for a request that the TV has refused. Lost connections and missing answers have other errors. */
export class TvRefusalError extends Error {
  readonly code = 'TV_REFUSED'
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

/**
 * The error for a picture that the TV has refused. Another attempt may succeed, unless the TV's storage is full. The
 * TV's error codes don't tell which it is.
 */
export class UploadRefusedError extends Error {
  readonly code = 'UPLOAD_REFUSED'

  constructor(errorCode: unknown) {
    const reason = errorCode == null || errorCode === '' ? '' : ` (error ${String(errorCode)})`
    super(`The TV didn't take the picture${reason}. Try again, or delete some of its art if it is full.`)
  }
}

/** True only if the TV has refused the request, and not for a lost connection or a missing answer. */
export const isTvRefusal = (error: unknown): error is TvRefusalError => error instanceof TvRefusalError

const NOT_ALLOWED = {
  denied: 'The TV has refused Orvella',
  deniedAgain: 'The TV has refused Orvella again',
  ignored: "Nobody has answered the TV's question",
  unknown: "The TV hasn't let Orvella in, and doesn't say why",
}

/** The error if a TV has asked its viewer whether to allow Orvella, and the viewer hasn't chosen Allow. */
export class NotAllowedError extends Error {
  override readonly name = 'NotAllowedError'

  constructor(readonly reason: keyof typeof NOT_ALLOWED) {
    super(NOT_ALLOWED[reason])
  }
}
