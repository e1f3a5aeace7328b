import { expect, it } from 'vitest'
import { UploadRefusedError } from '../tv/tvErrors'
import { getSyncErrorMessage, isRetryableUploadError } from './uploadErrors'

it.each([
  [new Error('Upload timeout after 50 s'), true],
  [new Error('TV is not reachable at 192.168.77.21:8001'), true],
  [Object.assign(new Error('Any text'), { code: 'ART_LIST_UNAVAILABLE' }), true],
  [new UploadRefusedError('-1'), true],
  ['write EPIPE', true],
  [new Error('This image is too large'), false],
  [null, false],
])('decides whether to try again after %s', (error, retryable) => {
  expect(isRetryableUploadError(error)).toBe(retryable)
})

it.each([
  [new Error("error invoking remote method 'image.upload':  No room"), 'No room'],
  [new Error("Can't: do"), "Can't: do"],
  ['plain', 'plain'],
  [undefined, 'Something went wrong'],
])('shortens %s', (error, message) => {
  expect(getSyncErrorMessage(error)).toBe(message)
})
