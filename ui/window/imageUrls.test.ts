// @vitest-environment jsdom
import { beforeAll, expect, test } from 'vitest'
import { routeArticImageUrl, toDisplayImageUrl, toProxiedUrl } from './imageUrls'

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

test('only pictures from artic.edu are routed through the proxy', () => {
  const artic = 'https://www.artic.edu/iiif/2/1/full/843,/0/default.jpg'
  expect(routeArticImageUrl(artic)).toBe(wrapped(artic))
  expect(routeArticImageUrl(met)).toBe(met)
})
