import { describe, expect, it } from 'vitest'
import { isArticImageUrl, proxyArticImageUrl } from './articUrl'
import { uncroppedUnsplashUrl } from './unsplashUrl'

const museum = 'https://www.ARTIC.edu/iiif/2/abc/full/843,/0/default.jpg'
const behindProxy = (url: string) => `http://127.0.0.1:5000/api/image-proxy/?url=${encodeURIComponent(url)}`

describe('pictures of the Art Institute of Chicago', () => {
  it.each([
    [museum, true],
    [behindProxy(museum), true],
    [behindProxy('not an address'), false],
    ['https://www.artic.edu/artworks/27992', false],
    ['https://notartic.edu/iiif/2/abc', false],
    [`https://api.test/v2/api/image-proxy?url=${museum}`, false],
    ['', false],
  ])('are recognised by their address: %s, %s', (url, expected) => {
    expect(isArticImageUrl(url)).toBe(expected)
  })

  it("go through the account server's proxy, but not twice", () => {
    const proxied = `https://api.test/api/image-proxy?url=${encodeURIComponent(museum)}`
    expect(proxyArticImageUrl(museum, 'https://api.test')).toBe(proxied)
    expect(proxyArticImageUrl(proxied, 'https://api.test')).toBe(proxied)
    expect(proxyArticImageUrl(museum, '')).toBe(museum)
  })
})

it.each([
  [
    'https://images.unsplash.com/p?w=2160&h=3840&fit=crop&q=80',
    'https://images.unsplash.com/p?w=4000&fit=max&q=90',
  ],
  [
    'https://images.unsplash.com/p?fm=jpg&crop=entropy&w=1080&fit=max',
    'https://images.unsplash.com/p?fm=jpg&w=4000&fit=max&q=90',
  ],
  ['https://images.unsplash.com/p', 'https://images.unsplash.com/p?fit=max&w=4000&q=90'],
  ['https://example.org/p?w=1 0&h=2', 'https://example.org/p?w=1 0&h=2'],
  ['no address', 'no address'],
])('asks Unsplash for the whole picture: %s', (url, expected) => {
  expect(uncroppedUnsplashUrl(url)).toBe(expected)
})
