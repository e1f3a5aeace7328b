import { expect, test } from 'vitest'
import { artworkFromRecord, type ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import type { Artwork } from '../../../shared/artwork'
import type { LocalArtifact } from '../../../shared/bridge/library'
import { buildCollageRecipe } from '../../../shared/collageLayouts'
import {
  collectionHasDesktopOnlyImages,
  getCollectionCoverThumbnail,
  getCollectionDisplayImages,
} from './collectionDisplayImages'
import {
  isPlainRemoteCopy,
  toCollectionImage,
  toRemoteReferenceIfPlainCopy,
  toReproducibleReference,
} from './accountImageRecords'
import { collectionFromDesktopSummary } from './libraryRecords'
import { mergeCollectionDesktopState } from './mergeCollectionDesktopState'
import type { UserCollection } from '../userCollection'

const row = (id: string): Artwork =>
  toCollectionImage({ id: `row ${id}`, image_id: id, image_source: 'met', image_url: id })
const rows = ['1', '2', '3'].map(row)
const photo = { assetId: 'photo', sourceKind: 'local', createdAt: '2025-01-01T00:00:00Z' } as LocalArtifact
const render = (id: string) =>
  ({
    assetId: `render ${id}`,
    sourceKind: 'remote',
    sourceImageId: id,
    createdAt: '2026-01-01T00:00:00Z',
  }) as LocalArtifact

const trips: UserCollection = {
  ...collectionFromDesktopSummary({
    id: 'trips',
    name: 'Trips',
    type: 'remote',
    userId: '7',
    isLocalOnly: false,
  }),
  remoteImages: rows,
}
const ids = (images: Artwork[]) => images.map(({ assetId, original }) => assetId ?? original?.id)

test("the user's own photos come first, newest first, then all others in the account's order", () => {
  const later = { ...photo, assetId: 'later', createdAt: '2025-06-01T00:00:00Z' }
  const localArtifacts = [render('3'), photo, render('1'), later]
  const merged = mergeCollectionDesktopState(trips, { localArtifacts })
  expect(ids(merged.localArtifacts)).toEqual(['later', 'photo', 'render 1', 'render 3'])

  const shown = getCollectionDisplayImages(merged)
  expect(ids(shown)).toEqual(['later', 'photo', 'render 1', 'render 3', '2'])
  expect(shown.map((image) => image.isDesktopOnly)).toEqual([true, true, false, false, undefined])
  expect(getCollectionDisplayImages(merged)).toBe(shown)
  expect(collectionHasDesktopOnlyImages(merged)).toBe(true)
})

test('a collage with a photo of the user exists only on this computer, a collage of museum art doesn’t', () => {
  const painting = { id: '1', source: 'met', image: { id: '1', urls: { full: 'https://met.example/1' } } }
  const own = { id: 'file:/me.jpg', source: 'local', image: { localPath: '/me.jpg', isLocal: true } }
  const collage = (assetId: string, ...cells: object[]) =>
    ({
      ...{ assetId, sourceKind: 'local', source: 'collage', sourceImageId: assetId },
      recipe: { kind: 'collage', cells },
    }) as LocalArtifact
  const localArtifacts = [collage('with me', painting, own), collage('art', painting)]
  const shown = getCollectionDisplayImages(mergeCollectionDesktopState(trips, { localArtifacts }))
  expect(shown.slice(0, 2).map((image) => image.isDesktopOnly)).toEqual([true, false])
})

test('a collection that was never on the account shows only its files', () => {
  const localArtifacts = [photo]
  const downloads = mergeCollectionDesktopState(trips, { localArtifacts, isSystemCollection: true })
  const guests = mergeCollectionDesktopState(
    { ...trips, userId: null },
    { localArtifacts, isLocalOnly: true },
  )
  expect([downloads, guests].map((one) => ids(getCollectionDisplayImages(one)))).toEqual([
    ['photo'],
    ['photo'],
  ])
  expect(collectionHasDesktopOnlyImages({ ...trips, localArtifacts: [] })).toBe(false)
})

test("the account's name is only used while the library has the default name", () => {
  const named = (name: string) => mergeCollectionDesktopState(trips, { name }).name
  expect([named('Collection'), named('Summer'), named('')]).toEqual(['Trips', 'Summer', 'Trips'])
  expect(mergeCollectionDesktopState({ ...trips, name: '', color: '' })).toMatchObject({
    name: 'Collection',
    color: '#4E637D',
  })
})

test('the cover is the chosen picture, or the first one if that is missing', () => {
  const withCover = (id: string) => ({ ...trips, coverImage: { source: 'met', id } })
  expect([withCover('2'), withCover('9'), { remoteImages: [] }].map(getCollectionCoverThumbnail)).toEqual([
    '2',
    '1',
    null,
  ])
})

test('fields that are missing in the account’s row are taken from the original artwork', () => {
  const artwork = artworkFromRecord({
    id: 9,
    source: 'met',
    urls: { full: 'f' },
    username: 'Ida',
    variantKey: 'orvella:1',
  })
  expect(toCollectionImage({ id: 'row', variant_key: '' }, artwork)).toMatchObject({
    id: 'row',
    original: { source: 'met', id: '9' },
    urls: { full: 'f' },
    username: 'Ida',
    variantKey: 'orvella:1',
  })
})

const copyRecord = {
  id: '/home/a.jpg',
  isLocal: true,
  localPath: '/home/a.jpg',
  originalRemoteEntry: { id: '9', source: 'met', urls: { full: 'f' } },
}
const copy = artworkFromRecord(copyRecord)

test.each<[string, ArtworkRecord, boolean]>([
  ['a downloaded picture', copyRecord, true],
  [
    'a downloaded picture whose record has only the source and the id',
    { ...copyRecord, originalRemoteEntry: null, remoteImageId: '9', source: 'met' },
    true,
  ],
  ['a crop', { ...copyRecord, processingMode: 'crop' }, false],
  [
    "a copy of the user's own photo",
    { ...copyRecord, originalRemoteEntry: { id: '9', source: 'local' } },
    false,
  ],
  ['a catalogue picture', { id: '9', source: 'met' }, false],
])('%s is a plain copy: %s', (_, record, isPlain) => {
  const image = artworkFromRecord(record)
  expect(isPlainRemoteCopy(image)).toBe(isPlain)
  const reference = toRemoteReferenceIfPlainCopy(image)
  if (isPlain) expect(reference).toMatchObject({ id: '9', source: 'met', localPath: null })
  else expect(reference).toBe(image)
})

test('other devices can make a render again, unless it contains a photo of this computer', () => {
  const cropped = { ...copy, recipe: { recipeVersion: 1 } as Artwork['recipe'], variantKey: 'orvella:1' }
  expect(toReproducibleReference(cropped)).toMatchObject({
    id: '9',
    source: 'met',
    variantKey: 'orvella:1',
  })
  expect(toReproducibleReference({ ...cropped, originalRemoteEntry: null })).toBeNull()
  const ownPhoto = { id: 'local-1', source: 'local', urls: { full: 'local-file://%2Fsea.jpg' } }
  const ownCrop = { ...cropped, original: undefined, remoteImageId: 'local-1', remoteImageSource: 'local' }
  expect(toReproducibleReference(artworkFromRecord({ ...ownCrop, originalRemoteEntry: ownPhoto }))).toBeNull()

  const collage = (image: Artwork) => ({ ...cropped, recipe: buildCollageRecipe({ cells: [{ image }] }) })
  const photoOfMet = artworkFromRecord({
    id: '9',
    source: 'met',
    urls: { full: 'https://met.example/9.jpg' },
  })
  expect(toReproducibleReference(collage(photoOfMet))).toMatchObject({ source: 'collage', id: 'orvella:1' })
  expect(toReproducibleReference(collage({ ...photoOfMet, localPath: '/9.jpg' }))).toBeNull()
})
