import { expect, test } from 'vitest'
import { artworkFromRecord, type ArtworkRecord } from './artworkRecords'
import { artworkKeysOf, pickFieldsForArtworkKeys, normalizedOwnOrCatalogueUrlOf } from './artworkKeys'

const found = { id: 123, image_id: '123', source: ' UNSPLASH ', urls: { full: 'https://art.example/a.jpg' } }
const half = { xPct: 0, yPct: 0, widthPct: 0.5, heightPct: 0.5 }

test.each<[string, ArtworkRecord, string | null, string[]]>([
  ['a search result', found, 'remote', ['remote-id:123', 'remote:unsplash:123', 'remote-url:ff1225de']],
  [
    'a framed search result',
    { ...found, variantKey: 'orvella:1', assetId: 'a1' },
    'local-asset',
    [
      'asset:a1',
      'variant:orvella:1:123',
      'variant:orvella:1:unsplash:123',
      'remote-id:123',
      'remote:unsplash:123',
      'remote-url:ff1225de',
    ],
  ],
  [
    'a crop that is a picture of its own',
    { ...found, variantKey: 'orvella:1', trackAsDistinctVariant: true, localPath: '/tmp/Own Crop.jpg' },
    'local-file',
    ['variant:orvella:1:123', 'variant:orvella:1:unsplash:123', 'local-file:/tmp/Own Crop.jpg'],
  ],
  [
    'a picture that was only made to fit the screen',
    { ...found, variantKey: 'orvella:1', trackAsDistinctVariant: true, defaultFraming: true },
    'remote',
    [
      'variant:orvella:1:123',
      'variant:orvella:1:unsplash:123',
      'remote-id:123',
      'remote:unsplash:123',
      'remote-url:ff1225de',
    ],
  ],
  [
    'a framed picture whose record has only the recipe',
    { ...found, recipe: { recipeVersion: 1, orientationMode: 'landscape', cropPct: half } },
    null,
    ['variant:orvella:e534da31:123', 'variant:orvella:e534da31:unsplash:123'],
  ],
  [
    'a picked file',
    { id: 'local-17', isLocal: true, localPath: '/a.jpg' },
    'local-file',
    ['local-file:/a.jpg'],
  ],
  [
    'a photo of the library that was made from a catalogue picture',
    {
      ...{ id: 'local-asset:a2', assetId: 'a2', isLocal: true, localPath: '/a2.jpg', urls: {} },
      originalRemoteEntry: { id: 9, source_name: 'Met', urls: { raw: 'https://art.example/a.jpg' } },
    },
    'local-asset',
    ['asset:a2', 'remote-id:9', 'remote:met:9', 'remote-url:ff1225de', 'local-file:/a2.jpg'],
  ],
  ['a record without an id, an address or a file', { title: 'Hills' }, null, []],
])('the keys of %s', (_, record, kind, keys) => {
  const artwork = artworkFromRecord(record)
  const known = artworkKeysOf(artwork)
  expect(known).toMatchObject({ kind, keys })
  expect(artworkKeysOf(pickFieldsForArtworkKeys(artwork))).toEqual(known)
})

test.each([
  ['HTTPS://Art.Example', 'https://art.example/'],
  [' https://art.example:443/a b ', 'https://art.example/a%20b'],
  [' works/12.jpg ', 'works/12.jpg'],
  ['  ', null],
])('the address %j is normalized to %j', (url, known) => {
  expect(normalizedOwnOrCatalogueUrlOf({ urls: { full: url } })).toBe(known)
})
