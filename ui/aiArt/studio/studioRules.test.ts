/*
 * Checks the studio's pure helpers: failure messages, the allowance read from an error, the choice
 * of example pictures and the age of a painting. The example tests share one list, whose order
 * decides the expected results.
 */
import { expect, test } from 'vitest'
import { RequestFailure } from '../../window/requestFailure'
import type { AiExample } from '../aiArtApi'
import { styleSampleUrl, recapSampleUrl, pickIdeaExamples } from './styleExamples'
import { formatPaintingAge } from './paintingAge'
import { paintingFailureText, usageFromFailure } from './paintingFailure'

const failure = (status: number | null, body: unknown = null, isTimeout = false) =>
  new RequestFailure('The server has gone', 'POST', '/', status, body, isTimeout)
const noAnswer = "No answer came. If the painting was made, it's in AI Art."

// The timeout case also has the status null, so it passes only while `paintingFailureText` checks
// `isTimeout` before the status.
test.each([
  ['no connection', failure(null), noAnswer],
  ['a gateway that gave up', failure(504, '<html>'), noAnswer],
  [
    'four minutes',
    failure(null, null, true),
    'This painting is taking longer than usual. It will appear in AI Art if it finishes.',
  ],
  ['a refusal', failure(422, { error: 'Not this one.' }), 'Not this one.'],
  [
    'a failure without a message',
    new RequestFailure('Request failed with status code 500', 'POST', '/', 500),
    "The painting couldn't be made. Try again.",
  ],
])('the message after %s', (_, error, text) => expect(paintingFailureText(error)).toBe(text))

test('the remaining allowance is read from a refusal', () => {
  const usage = { remaining: 0, limit: 40 }
  expect(usageFromFailure(failure(429, { error: 'None left', usage }))).toEqual(usage)
  // A proxy's HTML body is a string, on which `Reflect.get` would throw; the object check has to
  // come first.
  expect(usageFromFailure(failure(502, '<html>'))).toBeNull()
})

/**
 * `thumbUrl` equals the key, so an expected URL tells which example was picked.
 */
const example = (key: string, style: string, more: Partial<AiExample> = {}): AiExample => ({
  key,
  kind: 'text',
  scene: 'garden',
  style,
  orientation: 'landscape',
  thumbUrl: key,
  ...more,
})
const dog = { kind: 'photo', subject: 'dog', scene: null } as const
const examples = [
  example('1', 'oil'),
  example('2', 'ink', { scene: 'garden' }),
  example('3', 'ink', { scene: 'harbor' }),
  example('4', 'oil', { scene: 'hills' }),
  example('5', 'oil', { detailUrl: 'large 5' }),
  example('6', 'oil', { orientation: 'portrait' }),
  example('7', 'oil', dog),
  example('8', 'oil', dog),
]

test('the list of styles shows the last example of a style, the recap of a photo and the ideas show the first', () => {
  // Examples 1 and 5 are oil gardens in landscape. The later one wins, and its `detailUrl` goes
  // before its thumbnail.
  expect(styleSampleUrl(examples, 'oil', 'describe')).toBe('large 5')
  expect(styleSampleUrl(examples, 'oil', 'photo')).toBe('8')
  expect(recapSampleUrl(examples, 'oil', 'photo')).toBe('7')
  expect(styleSampleUrl(examples, 'chalk', 'describe')).toBeNull()
  // 2 repeats the garden of 1, 4 and 5 repeat oil, 6 is a portrait, and 7 and 8 are photos, so two
  // ideas remain.
  expect(pickIdeaExamples(examples).map(({ key }) => key)).toEqual(['1', '3'])
})

// Ten seconds round to zero minutes. A day gives -1440 minutes, then -24 hours, which is no longer
// below 24, so it becomes -1 day. The texts assume an English default locale.
test.each([
  [10, 'just now'],
  [60 * 5, '5 minutes ago'],
  [3600 * 3, '3 hours ago'],
  [86400, 'yesterday'],
])('the age of a painting made %i seconds ago', (seconds, text) => {
  const now = Date.now()
  expect(formatPaintingAge(new Date(now - seconds * 1000).toISOString(), now)).toBe(text)
})
