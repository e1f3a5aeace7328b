// @vitest-environment jsdom
import { expect, test } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import { toProxiedUrl } from '../../window/imageUrls'
import { detailsOf, sourceNameOf, tagsOf } from './pictureFacts'
import { previewUrlOf } from './previewUrl'

test('details are read from lists, numbers and strings', () => {
  const metadata = { medium: ['oil ', '', 'gold'], dimensions: 120, style: ' ', period: {} } as never
  expect(detailsOf({ id: 5, metadata })).toEqual([
    ['Medium', 'oil, gold'],
    ['Dimensions', '120'],
    ['Source ID', '5'],
  ])
  expect(detailsOf({ metadata: ['odd'] as never })).toEqual([])
  expect(tagsOf({ metadata: { tags: 'sea, boats,, moon,sea' } })).toEqual(['sea', 'boats', 'moon', 'sea'])
})

test('details of an own photo are its name, size and date', () => {
  const photo = { id: '/a/sea.jpg', isLocal: true, localPath: '/a/sea.jpg', title: 'sea.jpg' }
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
  expect(sourceNameOf({ source })).toBe(name)
})

const museum = 'https://www.artic.edu/iiif/2/a/full/843,/0/default.jpg'
test.each<[string, Artwork & { needsProxy?: boolean }, string | null]>([
  ['a museum whose pictures only load through the proxy', { url: museum }, toProxiedUrl(museum)],
  ['the Smithsonian', { source: 'smithsonian', url: 'https://a/1' }, toProxiedUrl('https://a/1')],
  [
    'a saved picture from the Smithsonian',
    { source: 'smithsonian', url: 'local-file://%2F1' },
    'local-file://%2F1',
  ],
  ['a picture marked by the server', { needsProxy: true, url: 'https://a/1' }, toProxiedUrl('https://a/1')],
  [
    'the photo service, marked or not',
    { needsProxy: true, urls: { regular: 'https://images.unsplash.com/1' } },
    'https://images.unsplash.com/1',
  ],
  ['a record without any address', {}, null],
])('the large picture of %s', (_, image, address) => {
  expect(previewUrlOf(image)).toBe(address)
})
