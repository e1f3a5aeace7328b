// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import { detailsOf, sourceNameOf, tagsOf } from './pictureFacts'

test('details are read from lists, numbers and strings', () => {
  const metadata = { medium: ['oil ', '', 'gold'], dimensions: 120, style: ' ', period: {} } as never
  expect(detailsOf(artworkFromRecord({ id: 5, metadata }))).toEqual([
    ['Medium', 'oil, gold'],
    ['Dimensions', '120'],
    ['Source ID', '5'],
  ])
  expect(detailsOf({ original: null, metadata: ['odd'] as never })).toEqual([])
  expect(tagsOf({ original: null, metadata: { tags: 'sea, boats,, moon,sea' } })).toEqual([
    'sea',
    'boats',
    'moon',
    'sea',
  ])
})

test('details of an own photo are its name, size and date', () => {
  const photo = { id: '/a/sea.jpg', original: null, localPath: '/a/sea.jpg', title: 'sea.jpg' }
  expect(detailsOf({ ...photo, createdAt: '2026-05-04T10:00:00Z' }, { width: 3840, height: 2160 })).toEqual([
    ['Name', 'sea.jpg'],
    ['Size', '3840 × 2160'],
    ['Added', 'May 4, 2026'],
  ])
  expect(detailsOf(photo)).toEqual([['Name', 'sea.jpg']])
})

test.each([
  ['artic', 'Artic'],
  ['MET', 'The Met'],
  ['ai-art', 'AI Art'],
  [' ', null],
])('the source %j is shown as %s', (source, name) => {
  expect(sourceNameOf({ original: null, source })).toBe(name)
})
