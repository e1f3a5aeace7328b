import { expect, test } from 'vitest'
import { errorMessageWithRequestName } from '../../shared/bridge/wire'
import { RequestFailure } from './requestFailure'
import { toUserMessage } from './toUserMessage'

const unreachable =
  "Your TV isn't reachable right now. Make sure it's on and connected to the same network, then try again."
const refused = (status: number, body: unknown) =>
  new RequestFailure(`Request failed with status code ${status}`, 'GET', '/api/tvs', status, body)

test.each<[string, unknown, string]>([
  ['a string', 'Could not save', 'Could not save'],
  ['nothing', undefined, 'Try again.'],
  ['an error without a message', new Error(''), 'Try again.'],
  ['an object without a message', { code: 7 }, 'Try again.'],
  ['an error of the window', new Error('No picture'), 'No picture'],
  [
    'a programming error of the window',
    new TypeError("Cannot read properties of null (reading 'id')"),
    'Try again.',
  ],
  ['a cancelled operation', new DOMException('signal is aborted', 'AbortError'), 'Try again.'],
  [
    'an error of the host, with the name of its class',
    new Error(
      errorMessageWithRequestName(
        'image.upload',
        new Error('TvUnreachableError: TV is not reachable at 192.168.77.21:8001'),
      ),
    ),
    unreachable,
  ],
  [
    'a picture that could not be transferred to the TV',
    'Transfer to 192.168.77.21:1 failed: connect ECONNREFUSED 127.0.0.1:1',
    "The TV didn't take the picture.",
  ],
  ['a text that begins with "Error: " by itself', 'Error: 12 files', 'Error: 12 files'],
  ["the server's own message", refused(409, { error: 'That name is taken' }), 'That name is taken'],
  ['a server error without a message', refused(500, {}), 'Try again.'],
  [
    'a status inside a sentence',
    'Request failed with status code 500 while saving',
    'Request failed with status code 500 while saving',
  ],
  [
    "a database's refusal",
    'new row violates row-level security policy',
    "Your Orvella account doesn't have access to this collection.",
  ],
  [
    'a text that matches two rules, where the first one counts',
    'TV is not reachable, slack was told',
    unreachable,
  ],
  ['a report that could not be sent', 'invalid_blocks', 'Failed to send diagnostic report.'],
])('the message for %s', (_, error, sentence) => {
  expect(toUserMessage(error, 'Try again.')).toBe(sentence)
})
