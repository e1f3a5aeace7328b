import { expect, test } from 'vitest'
import { artworkFromRecord, type ArtworkRecord } from './artworkRecords'
import {
  largestNonThumbnailUrlOf,
  largePreviewUrlOf,
  urlLargeEnoughForTv,
  sourceOfRecord,
  shownTitleOrUsernameOf,
  tileUrlOf,
  sourceOfOriginal,
  titleOrUsernameToStore,
  ownOrCatalogueUrlOf,
} from './artworkReaders'

test.each<[string, ArtworkRecord, string | undefined]>([
  ['a search result', { id: 7, image_id: '7' }, '7'],
  ['a picked file', { id: 'local-1735689600000', isLocal: true }, undefined],
  ['a picked file that lost its mark', { id: 'local-1735689600000' }, undefined],
  [
    'a copy in the library',
    { id: '/home/a.jpg', isLocal: true, remoteImageId: 'x', originalRemoteEntry: { id: 'y' } },
    'x',
  ],
  ['a row of a collection', { id: 'row', image_id: 0, remoteImageId: 'x' }, 'x'],
])('which picture %s is', (_, record, id) => {
  expect(artworkFromRecord(record).original?.id).toBe(id)
})

test('each function prefers the size that suits its purpose', () => {
  const sized = artworkFromRecord({ urls: { thumb: 't', regular: 'r', full: 'f', raw: 'w' }, url: 'u' })
  const chosen = [largestNonThumbnailUrlOf, urlLargeEnoughForTv, largePreviewUrlOf, tileUrlOf].map((choose) =>
    choose(sized),
  )
  expect(chosen).toEqual(['w', 'w', 'r', 't'])

  const small = artworkFromRecord({ urls: { thumb: 't', regular: 'r', full: '' }, full_url: 'f' })
  expect([largestNonThumbnailUrlOf(small), urlLargeEnoughForTv(small), largePreviewUrlOf(small)]).toEqual([
    'f',
    'f',
    'r',
  ])

  const file = artworkFromRecord({ localPath: '/a.jpg', url: 'u' })
  expect([tileUrlOf(file), tileUrlOf(artworkFromRecord({ url: 'u' }))]).toEqual([
    'local-file://%2Fa.jpg',
    'u',
  ])

  const render = artworkFromRecord({ urls: {}, originalRemoteEntry: { urls: { full: 'f' } } })
  expect([largestNonThumbnailUrlOf(render), ownOrCatalogueUrlOf(render)]).toEqual([null, 'f'])
})

test('the user sees another source and title than the record of sent art stores', () => {
  const copy = artworkFromRecord({
    id: '7',
    source: 'local',
    remoteImageSource: ' Met ',
    title: 'Hills',
    metadata: { title: ' ' },
  })
  expect([sourceOfRecord(copy), sourceOfOriginal(copy)]).toEqual(['local', 'met'])
  expect([shownTitleOrUsernameOf(copy), titleOrUsernameToStore(copy)]).toEqual([null, 'Hills'])
})

test('a record with its addresses in separate fields gets the field `urls`', () => {
  const item = artworkFromRecord({ image_id: 4, thumb_url: 't', regular_url: 'r', full_url: 'f' })
  expect(item).toMatchObject({ id: 4, urls: { thumb: 't', regular: 'r', full: 'f' } })
  expect(artworkFromRecord({ id: 1, urls: { raw: 'w', thumb: 's' }, thumb_url: 't' }).urls).toMatchObject({
    raw: 'w',
    thumb: 's',
  })
})
