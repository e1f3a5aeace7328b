// @vitest-environment jsdom
import { beforeAll, expect, test } from 'vitest'
import { artworkFromRecord, type ArtworkRecord } from '../../shared/artwork/artworkRecords'
import {
  thumbnailSrcAvoidingProxy,
  largePictureSrc,
  thumbnailSrc,
  toDisplayImageUrl,
  toProxiedUrl,
} from './imageUrls'

const server = 'http://127.0.0.1:4000'
const met = 'https://images.metmuseum.org/a b.jpg?size=1'
const wrapped = (url: string, by = server) => `${by}/api/image-proxy?url=${encodeURIComponent(url)}`

beforeAll(() => {
  window.hostValues = { accountServer: `${server}/` } as never
})

test.each([
  ['an outside picture', met, wrapped(met)],
  ['a picture that already has the proxy’s address', wrapped(met), wrapped(met)],
  [
    'an address that contains the proxy several times, also that of another server',
    wrapped(wrapped(wrapped(met), 'https://api.orvella.example')),
    wrapped(met),
  ],
  [
    'the address of an unknown proxy',
    wrapped(met, 'https://other.example'),
    wrapped(wrapped(met, 'https://other.example')),
  ],
  ['a text that isn’t an address', 'sea', wrapped('sea')],
  ['an empty text', '', null],
])('the proxy is added only where it is missing: %s', (_, url, proxied) => {
  expect(toProxiedUrl(url)).toBe(proxied)
})

test.each([
  [met, wrapped(met)],
  ['https://images.unsplash.com/photo-1', 'https://images.unsplash.com/photo-1'],
  ['https://unsplash.com.other.example/photo-1', wrapped('https://unsplash.com.other.example/photo-1')],
  ['local-file://%2Fa.jpg', 'local-file://%2Fa.jpg'],
  ['data:image/gif;base64,R0', 'data:image/gif;base64,R0'],
  ['sea', 'sea'],
  [null, null],
])('%s is shown from %s', (url, shown) => {
  expect(toDisplayImageUrl(url)).toBe(shown)
})

const artic = 'https://www.artic.edu/iiif/2/a/full/843,/0/default.jpg'
const unsplash = 'https://images.unsplash.com/1'
test.each<[string, ArtworkRecord, string | null]>([
  ['a museum that gives its pictures to everybody', { url: met }, met],
  ['a museum whose pictures only load through the proxy', { url: artic }, wrapped(artic)],
  ['the Smithsonian', { source: 'smithsonian', url: met }, wrapped(met)],
  [
    'a saved picture from the Smithsonian',
    { source: 'smithsonian', url: 'local-file://%2F1' },
    'local-file://%2F1',
  ],
  ['a picture marked by the server', { needsProxy: true, url: met }, wrapped(met)],
  ['Unsplash, even if the server has marked it', { needsProxy: true, urls: { regular: unsplash } }, unsplash],
  ['a record without any address', {}, null],
])('the large picture of %s', (_, image, address) => {
  expect(largePictureSrc(artworkFromRecord(image))).toBe(address)
})

test('only `thumbnailSrcAvoidingProxy` loads a thumbnail from an unknown website without the proxy', () => {
  const image = { original: null, urls: { thumb: met } }
  expect([thumbnailSrc(image), thumbnailSrcAvoidingProxy(image)]).toEqual([wrapped(met), met])
})
