// @vitest-environment jsdom
import { expect, test } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import { artSources, type ArtSource } from './artSources'

const items = (count: number, urls: Artwork['urls'] = { full: 'f' }) =>
  Array.from({ length: count }, (_, id): Artwork => ({ id: id + 1, urls }))
const without = { id: 99, urls: { thumb: 't' } }

test.each<[string, ArtSource, number, unknown, found: number, next: number | null]>([
  [
    'goes on where Wikimedia says',
    'wikimedia',
    0,
    { images: items(3), continueWikimedia: { gsroffset: '70' } },
    3,
    70,
  ],
  [
    'goes on by a page without a number',
    'wikimedia',
    0,
    { images: [], continueWikimedia: { gsroffset: null } },
    0,
    35,
  ],
  ['ends without a continuation, however many came', 'wikimedia', 35, { images: items(50) }, 50, null],
  [
    'is never sent back',
    'wikimedia',
    70,
    { images: items(1), continueWikimedia: { gsroffset: 70 } },
    1,
    null,
  ],
  [
    'leaves out what Unsplash marks with null',
    'unsplash',
    1,
    [...items(2), ...items(1, { full: null }), without],
    3,
    2,
  ],
  ['ends with a page that has nothing usable', 'unsplash', 4, { images: items(20, { full: null }) }, 0, null],
  [
    'needs the full size of a museum, and counts what it can use',
    'met',
    40,
    { images: [...items(18), without, without] },
    18,
    null,
  ],
  ['counts known pictures of a museum too', 'artic', 40, { images: items(20) }, 20, 60],
  ['ends without a list', 'cleveland', 0, { ok: true }, 0, null],
])('%s', (_, source, from, answer, found, next) => {
  const page = artSources[source].read(answer, from)
  expect([page.images.length, page.next]).toEqual([found, next])
  expect(page.images.every((image) => image.source === source)).toBe(true)
})
