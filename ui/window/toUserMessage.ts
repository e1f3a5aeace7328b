import { hasCode } from '../../shared/errorCodes'
import { isAboutFullDisk, sentenceForError } from '../../shared/errorSentences'
import { serverErrorText } from './requestFailure'

const bareStatus = /^Request failed with status code \d+$/i
const reporting = /slack|webhook|invalid_blocks|failed to send diagnostic report/i

/** The message for the user about any error: from the host, from the account server, or a plain string. */
export function toUserMessage(error: unknown, fallback = 'Something went wrong.'): string {
  if (isForDevelopers(error)) return fallback
  const text = withoutTransportPrefix(serverErrorText(error) ?? messageOrEmpty(error))
    .replace(/^[a-z]+error:\s*/i, '')
    .trim()
  if (!text) return fallback
  const sentence = sentenceForError(text)
  if (sentence) return sentence
  if (bareStatus.test(text)) return fallback
  return reporting.test(text) ? 'Failed to send diagnostic report.' : text
}

/** Whether users shouldn't see the error's text: it is a programming error or a cancelled operation. */
const isForDevelopers = (error: unknown) =>
  error instanceof TypeError || (error instanceof Error && error.name === 'AbortError')

/** The message for a failed sign-in. Uses the server's own text, if its answer contains one. */
export const signInErrorMessage = (error: unknown, fallback: string): string =>
  serverErrorText(error, 'message') ?? toUserMessage(error, fallback)

/**
 * The text of the error if the user can solve the problem, for example by choosing another save folder. Otherwise, the
 * text `otherwise`.
 */
export function fixableReasonOr(error: unknown, otherwise: string): string {
  const isFixable =
    hasCode(error, 'PHOTOS_BEING_SAVED', 'LIBRARY_AWAY', 'FOLDER_UNUSABLE', 'EACCES', 'EPERM') ||
    isAboutFullDisk(messageOrEmpty(error))
  return isFixable ? toUserMessage(error) : otherwise
}

/** Removes the prefix that the bridge adds to the message of a failed request. */
export function withoutTransportPrefix(text: string): string {
  return text.replace(/^Error invoking remote method '[^']*': (Error: )?/, '')
}

function messageOrEmpty(error: unknown): string {
  if (typeof error === 'object' && error !== null) {
    return 'message' in error && typeof error.message === 'string' ? error.message : ''
  }
  return error == null ? '' : String(error)
}
