import { expect, test } from 'vitest'
import { createWidthStabilizer } from './createWidthStabilizer'

test('a flickering scrollbar changes the width only once, while resizing the window always changes it', () => {
  let time = 0
  const follow = createWidthStabilizer(() => time)
  expect([1000, 990, 1000, 990, 1000].map(follow)).toEqual([1000, 990, 990, 990, 990])
  time = 1000
  expect([1000, 800, 900].map(follow)).toEqual([1000, 800, 900])
})
