import { expect, test } from 'vitest'
import { failureText } from '../../shared/bridge/wire'
import { RequestFailure } from './requestFailure'
import { toUserMessage } from './toUserMessage'

const unreachable =
  "Your TV isn't reachable right now. Make sure it's on and connected to the same network, then try again."
const refused = (status: number, body: unknown) =>
  new RequestFailure(`Request failed with status code ${status}`, 'GET', '/api/tvs', status, body)

test.each<[string, unknown, string]>([
  ['a text', 'Could not save', 'Could not save'],
  ['nothing', undefined, 'Try again.'],
  ['an error without a message', new Error(''), 'Try again.'],
  ['a record that says nothing', { code: 7 }, 'Try again.'],
  ['an error of the window', new Error('No picture'), 'No picture'],
  ['a mistake of the window', new TypeError("Cannot read properties of null (reading 'id')"), 'Try again.'],
  ['work that nobody waits for', new DOMException('signal is aborted', 'AbortError'), 'Try again.'],
  [
    'a failure of the host, with the name of its kind',
    new Error(
      failureText('image.upload', new Error('TvUnreachableError: TV is not reachable at 192.168.77.21:8001')),
    ),
    unreachable,
  ],
  [
    'a picture that has not reached the TV',
    'Transfer to 192.168.77.21:1 failed: connect ECONNREFUSED 127.0.0.1:1',
    "The TV didn't take the picture.",
  ],
  ['a bare "Error: " that no bridge has put there', 'Error: 12 files', 'Error: 12 files'],
  ["the server's own words", refused(409, { error: 'That name is taken' }), 'That name is taken'],
  ['a server without words', refused(500, {}), 'Try again.'],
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
  ['the earlier rule of two', 'TV is not reachable, slack was told', unreachable],
  ['a report that did not go out', 'invalid_blocks', 'Failed to send diagnostic report.'],
])('says what to do after %s', (_, error, sentence) => {
  expect(toUserMessage(error, 'Try again.')).toBe(sentence)
})
