import { expect, test } from 'vitest'
import { curatedImageCount } from './curatedImageCount'

test.each([
  [{ total_photos: 12, images_count: 7, images: [{}] }, 7],
  [{ imageCount: '7', count: 0, images: [{}] }, 0],
  [{ results: [{}, {}] }, 2],
  [{ name: 'Moods' }, null],
])('the collection %j has %j pictures', (record, count) => {
  expect(curatedImageCount(record)).toBe(count)
})
