import { expect, test } from 'vitest'
import { stepProgressTexts, type StepProgressState, type StepProgressTexts } from './stepProgressTexts'

const hall = { tvName: 'Hall', total: 1, current: 1 }

test.each<[string, StepProgressState, Partial<StepProgressTexts>]>([
  [
    'the third picture of five',
    { current: 3, total: 5, step: 'Rendering' },
    { heading: 'Processing', title: null, detail: 'Rendering', done: 0.4, count: '3 of 5' },
  ],
  ['a number beyond the total', { current: 7, total: 5 }, { done: 0.8, count: '5 of 5' }],
  ['pictures that have not begun', { current: 0, total: 5 }, { done: 0, count: '1 of 5' }],
  ['all of them', { current: 2, total: 5, complete: true }, { heading: 'Done', done: 1, count: '5 of 5' }],
  ['nothing to count', { total: 0, current: 3 }, { done: null, count: null }],
  ['a picture being saved', { kind: 'save' }, { heading: 'Saving', state: 'working' }],
  ['a saved picture', { kind: 'save', complete: true }, { heading: 'Saved', done: 1 }],
  ['a picture on its way', { ...hall, step: 'Resizing' }, { heading: 'Sending to', title: 'Hall' }],
  ['a sent picture', { ...hall, complete: true, step: 'Finishing...' }, { heading: 'Sent to', detail: '' }],
  ['one that was there', { ...hall, complete: true, alreadyThere: true }, { heading: 'Already on' }],
  ['a heading of its own', { ...hall, heading: 'No longer on' }, { heading: 'No longer on', title: 'Hall' }],
  [
    'an error without a text',
    { ...hall, error: '', complete: true },
    {
      state: 'error',
      heading: "Couldn't send to",
      detail: 'Make sure the TV is on and on the same network, then try again.',
    },
  ],
  ['an error of its own', { error: 'Disk full' }, { heading: 'Failed', detail: 'Disk full' }],
])('the texts of a card for %s', (_, progress, texts) => {
  expect(stepProgressTexts(progress)).toMatchObject(texts)
})
