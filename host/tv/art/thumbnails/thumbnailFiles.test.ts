import { expect, test } from 'vitest'
import { findOrvellaPreviewFileName, orvellaPreviewFileName } from './thumbnailFiles'

const DATE = '2026:12:03 20:51:44'

test.each([
  ['the nearest one', ['20:51:14', '20:50:14'], DATE, 0],
  ['one that is two minutes off', ['20:53:44'], DATE, 0],
  ['none that is further off', ['20:53:45'], DATE, null],
  ['none for a piece without a date', ['20:51:44'], '', null],
  ['none without a readable date', ['99:99:99'], DATE, null],
])('findOrvellaPreviewFileName chooses the right preview for a piece: %s', (_case, times, version, index) => {
  const files = times.map((time) => orvellaPreviewFileName('MY_F1', `2026:12:03 ${time}`))
  const others = ['MY_F11__own__2026_12_03_20_51_44.jpg', 'MY_F1__own__2026_12_03_20_51_44.jpg.tmp']
  expect(findOrvellaPreviewFileName([...others, ...files], 'MY_F1', version)).toBe(
    index === null ? null : files[index],
  )
})
