import { hasCode, isTvOutOfReach } from '../../shared/errorCodes'
import { tvNameOrNull } from '../../shared/tvName'
import type { WindowTv } from './savedTvs'
import { fixableReasonOr, toUserMessage } from './toUserMessage'

/**
 * The attempts that can fail, each with a message. The message is shown if the text of the error wouldn't help the
 * user.
 */
const attempts = {
  // Empty, because the message is always that the TV couldn't be connected.
  connect: '',
  'send picture': "Couldn't send the image to your TV. Make sure it's on and connected, then try again.",
  'frame picture': 'Failed to process image',
  // Empty, because the progress card of a batch has its own text for failures.
  'send pictures': '',
  'send collage': 'Failed to render collage',
  'send to wall': 'Sending failed',
  'sync collection': 'Failed to sync collection to TV',
  'resume sync': 'Failed to resume collection sync',
  'sync picture': 'Upload failed',
}

/**
 * The message for the user after a failed attempt. `failure` is an error, or the stored text of one. Pass `tv` if the
 * message may name this TV. The message is empty if the attempt has no text of its own, and the error has none for
 * users. Messages that count pictures are in `sendResults.ts`.
 */
export function sendFailureMessage(
  failure: unknown,
  tv: WindowTv | null,
  attempt: keyof typeof attempts,
): string {
  const fallback = attempts[attempt]
  // The card of a sync already shows the TV's name, so the message can say what to do instead.
  const isSync = attempt === 'sync collection' || attempt === 'resume sync'
  if (tv && !isSync && (attempt === 'connect' || isTvOutOfReach(failure))) {
    return `Couldn't connect to ${tvNameOrNull(tv) ?? 'your TV'}`
  }
  // A file is missing, for example because the user has deleted the photo or disconnected its drive. Or the TV has
  // refused the picture, for example because it is full. Or a catalogue picture can't be downloaded, or has too many
  // pixels. These errors bring their own texts, such as that of `UploadRefusedError` on the host.
  if (hasCode(failure, 'ENOENT', 'UPLOAD_REFUSED', 'DOWNLOAD_FAILED', 'IMAGE_TOO_LARGE')) {
    return toUserMessage(failure)
  }
  if (attempt === 'send picture') return fixableReasonOr(failure, fallback)
  if (hasCode(failure, 'NO_HANDLER')) {
    const renderer = attempt === 'send collage' ? 'collage renderer' : 'new mat renderer'
    return `Restart Orvella to load the ${renderer}, then try again.`
  }
  const isAccessLost = hasCode(failure, 'LIBRARY_ACCESS_DENIED', 'FOLDER_NOT_GRANTED')
  if (attempt === 'frame picture' && !isAccessLost) return fixableReasonOr(failure, fallback)
  return toUserMessage(failure, fallback)
}
