import { expect, test } from 'vitest'
import { formatCacheSize } from './formatCacheSize'

test.each([
  [0, '0 Bytes'],
  [1023, '1023 Bytes'],
  [655_360, '640 KB'],
  [1_572_864, '1.5 MB'],
  [1_234_567_890, '1.15 GB'],
  [2 ** 41, '2048 GB'],
])('%i bytes read %s', (bytes, text) => {
  expect(formatCacheSize(bytes)).toBe(text)
})
