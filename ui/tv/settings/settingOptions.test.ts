import { expect, test } from 'vitest'
import { colorToneSwatch, formatSlideshowInterval } from './settingOptions'

test.each([
  [-2, 'rgb(177, 196, 216)'],
  ['0', 'rgb(224, 224, 224)'],
  [3, 'rgb(217, 191, 142)'],
  [9, 'rgb(212, 169, 87)'],
  [-7, 'rgb(107, 155, 204)'],
  ['warm', null],
])('the colour tone %s looks like %s', (tone, color) => {
  expect(colorToneSwatch(tone)).toBe(color)
})

test.each([
  [45, '45 min'],
  [60, '1 hr'],
  [120, '2 hrs'],
  [1440, '1 day'],
  [10080, '7 days'],
])('%s minutes read %s', (minutes, text) => {
  expect(formatSlideshowInterval(minutes)).toBe(text)
})
