import { expect, test } from 'vitest'
import { LIBRARY_AWAY_MESSAGE } from '../../shared/bridge/library'
import { errorFromFailure, createFailureAnswer } from '../../shared/bridge/wire'
import { codedError, type ErrorCode } from '../../shared/errorCodes'
import { sendFailureMessage } from './sendFailureMessage'

const hall = { ip: '10.0.0.1', name: 'Hall' }
const lost = 'Orvella lost access to "Art". Re-select your save folder to continue.'

/** An error as the page receives it when a request to the host fails. */
const fromHost = (message: string, code?: ErrorCode) =>
  errorFromFailure(
    createFailureAnswer(1, 'image.crop', code ? codedError(code, message) : new Error(message)),
  )

const noSpaceToCopy = fromHost("ENOSPC: no space left on device, copyfile '/a.jpg' -> '/temp/b.jpg'")
const noSpaceToRender = fromHost(
  '/b.jpg: write error\nsystem error: No space left on device\nVipsJpeg: unable',
)
const full = 'Your disk is full. Free up some space, then try again.'
const refused =
  "Your system doesn't let Orvella use this folder. Allow it in the system's privacy settings, or use another folder."
const gone = 'A file is no longer where it was.'
const unreachable = fromHost('TV is not reachable at 10.0.0.1:8001', 'TV_UNREACHABLE')

test.each<[Parameters<typeof sendFailureMessage>[2], unknown, string]>([
  ['frame picture', unreachable, "Couldn't connect to Hall"],
  [
    'sync collection',
    unreachable,
    "Your TV isn't reachable right now. Make sure it's on and connected to the same network, then try again.",
  ],
  ['frame picture', fromHost('Input buffer is empty'), 'Failed to process image'],
  ['frame picture', fromHost(LIBRARY_AWAY_MESSAGE, 'LIBRARY_AWAY'), LIBRARY_AWAY_MESSAGE],
  ['frame picture', fromHost(lost, 'LIBRARY_ACCESS_DENIED'), lost],
  ['frame picture', noSpaceToRender, full],
  ['frame picture', fromHost("ENOENT: no such file, copyfile '/a.jpg'", 'ENOENT'), gone],
  [
    'frame picture',
    fromHost("EPERM: operation not permitted, mkdir '/Downloads/Collections'", 'EPERM'),
    refused,
  ],
  ['send picture', noSpaceToCopy, full],
  ['send pictures', noSpaceToCopy, full],
  ['frame picture', fromHost('It was deleted.', 'DOWNLOAD_FAILED'), 'It was deleted.'],
  ['frame picture', fromHost('It has too many pixels.', 'IMAGE_TOO_LARGE'), 'It has too many pixels.'],
  ['send picture', fromHost('Delete some of its art.', 'UPLOAD_REFUSED'), 'Delete some of its art.'],
  ['send collage', fromHost('Add at least one image.'), 'Add at least one image.'],
  ['send collage', fromHost('Transfer to 10.0.0.1:4000 failed: read'), "The TV didn't take the picture."],
  [
    'send collage',
    fromHost('No handler for image.renderCollage', 'NO_HANDLER'),
    'Restart Orvella to load the collage renderer, then try again.',
  ],
  ['sync picture', null, 'Upload failed'],
])('after a failed attempt to %s because of "%s", the user reads "%s"', (attempt, failure, message) => {
  expect(sendFailureMessage(failure, hall, attempt)).toBe(message)
})
