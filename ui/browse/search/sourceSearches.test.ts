// @vitest-environment jsdom
import { expect, onTestFinished, test } from 'vitest'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { Artwork } from '../../../shared/artwork'
import { sourceSearches } from './sourceSearches'
import { allArtSources, type ArtSource } from '../../../shared/artwork/artSources'
import { sourceNames } from '../../../simulators/art/sources'
import { startTestAccountServer } from '../../window/account/testAccountServer'

const items = (count: number, urls: Artwork['urls'] = { full: 'f' }) =>
  Array.from({ length: count }, (_, id) => artworkFromRecord({ id: id + 1, urls }))
const without = { id: 99, urls: { thumb: 't' } }

test.each<[string, ArtSource, number, unknown, found: number, next: number | null]>([
  [
    'continues at the offset that Wikimedia names',
    'wikimedia',
    0,
    { images: items(3), continueWikimedia: { gsroffset: '70' } },
    3,
    70,
  ],
  [
    'continues after a page’s length if the offset is missing',
    'wikimedia',
    0,
    { images: [], continueWikimedia: { gsroffset: null } },
    0,
    35,
  ],
  [
    'ends if Wikimedia names no continuation, even after a full page',
    'wikimedia',
    35,
    { images: items(50) },
    50,
    null,
  ],
  [
    'ends if the offset isn’t larger than the last one',
    'wikimedia',
    70,
    { images: items(1), continueWikimedia: { gsroffset: 70 } },
    1,
    null,
  ],
  [
    'leaves out pictures whose full size is null on Unsplash',
    'unsplash',
    1,
    [...items(2), ...items(1, { full: null }), without],
    3,
    2,
  ],
  [
    'ends with a page that has no usable picture',
    'unsplash',
    4,
    { images: items(20, { full: null }) },
    0,
    null,
  ],
  [
    'leaves out a museum’s pictures without a full size, and continues all the same',
    'met',
    40,
    { images: [...items(18), without, without] },
    18,
    60,
  ],
  ['counts known pictures of a museum too', 'artic', 40, { images: items(20) }, 20, 60],
  ['ends if the answer has no list', 'cleveland', 0, { ok: true }, 0, null],
])('a search %s', (_, source, from, answer, found, next) => {
  const page = sourceSearches[source].read(answer, from)
  expect([page.images.length, page.next]).toEqual([found, next])
  expect(page.images.every((image) => image.source === source)).toBe(true)
})

test.each([...new Set([...allArtSources, ...sourceNames])])(
  'the simulated home has art of %s',
  async (source) => {
    expect(sourceNames, 'Add its pictures to simulators/art/sources.ts').toContain(source)
    const server = await startTestAccountServer([])
    onTestFinished(() => server.close())
    const { first, ask, read } = sourceSearches[source]
    const { images } = read(await ask('sea', first, new AbortController().signal), first)
    expect(images[0]).toMatchObject({ original: { source }, urls: { full: expect.any(String) } })
  },
)
