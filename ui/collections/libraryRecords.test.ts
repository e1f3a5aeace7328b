import { expect, test } from 'vitest'
import { imageDownloadKey, isImageDownloaded } from '../window/imageDownloadKey'
import {
  collectionFromDesktopSummary,
  findServerRowForArtifact,
  isLocalOnlyCollection,
  localArtifactToDisplayImage,
  pickCollectionField,
} from './libraryRecords'

test('a library file is shown from disk and keeps the id of its catalogue picture', () => {
  const shown = localArtifactToDisplayImage({
    assetId: 'a1',
    localPath: '/Pictures/By the sea #2.jpg',
    originalRemoteEntry: { id: 42, source_name: 'met' },
    order: NaN,
  })
  const file = 'local-file://%2FPictures%2FBy%20the%20sea%20%232.jpg'
  expect(shown).toMatchObject({
    id: 'local-asset:a1',
    urls: { thumb: file, regular: file, full: file },
    remoteImageId: '42',
    sourceImageId: '42',
    remoteImageSource: 'met',
    order: null,
    trackAsDistinctVariant: false,
  })
})

test('a collection that was only found on disk counts as local, unless its record says otherwise', () => {
  const found = collectionFromDesktopSummary({ id: 'c1' })
  expect(found).toMatchObject({ name: 'Collection', emoji: '🖼️', type: 'local', isLocalOnly: true })
  expect(collectionFromDesktopSummary({ id: 'c1', isLocalOnly: false }).isLocalOnly).toBe(false)
  expect(isLocalOnlyCollection({ type: 'local', userId: '7' })).toBe(false)
  expect(isLocalOnlyCollection({ type: 'local', userId: null })).toBe(true)
})

test.each([
  ['the account’s name replaces the default name', 'Collection', 'Trips', true, 'Trips'],
  ['a name given here stays', 'Summer', 'Trips', true, 'Summer'],
  ['an empty account changes nothing', 'Collection', '', true, 'Collection'],
  ['without preference the desktop wins', 'Collection', 'Trips', false, 'Collection'],
  ['an empty text counts as a value', '', 'Trips', false, ''],
  ['a missing one does not', null, 'Trips', false, 'Trips'],
])('%s', (_, desktop, account, preferAccount, shown) => {
  expect(pickCollectionField(desktop, account, 'Collection', preferAccount)).toBe(shown)
})

const row = { id: 'row-1', image_id: '42', source: 'met', variantKey: '' }

test.each([
  ['the row to which it was synced', { serverSync: { rowId: 'row-1' } }, true],
  ['a row added again, by its catalogue id', { sourceKind: 'remote', sourceImageId: '42' }, true],
  ['no row of another crop', { sourceKind: 'remote', sourceImageId: '42', variantKey: 'frame-mat:1' }, false],
  [
    "no row of the same catalogue picture, as the user's own photo",
    { sourceKind: 'local', sourceImageId: '42' },
    false,
  ],
])('a library file matches %s', (_, artifact, found) => {
  const match = findServerRowForArtifact({ remoteImages: [row] }, artifact as never)
  expect(match).toBe(found ? row : null)
})

test('an uploaded photo is found by its content, a render by its variant', () => {
  const upload = { id: 'row-2', image_id: 'hash', source: 'desktop-upload' }
  const render = { id: 'row-3', image_id: '9', source: 'collage', variant_key: 'collage:1' }
  const rows = { images: [row, upload, render] }
  expect(findServerRowForArtifact(rows, { sourceKind: 'local', fileHash: 'hash' })).toBe(upload)
  expect(findServerRowForArtifact(rows, { sourceKind: 'local', variantKey: 'collage:1' })).toBe(render)
  expect(findServerRowForArtifact({ remoteImages: [], images: [row] }, { sourceItemId: 'row-1' })).toBeNull()
})

test.each([
  [{ isLocal: true, variantKey: 'frame-mat:1' }, 'variant:frame-mat:1'],
  [{ isLocal: true, id: 'file:1' }, null],
  [{ image_id: 42 }, 'remote:42'],
  [{ id: 'row', image_id: 42, source_name: 'met' }, 'met:42'],
  [{ image_id: 42, source: 'met', variantKey: 'frame-mat:1' }, 'variant:frame-mat:1:met:42'],
  [{}, null],
])('remembers %j as saved under %j', (image, key) => {
  expect(imageDownloadKey(image)).toBe(key)
  const others = ['remote:7', 'variant:frame-mat:1:met:7']
  expect(isImageDownloaded(others, image)).toBe(false)
  expect(isImageDownloaded([...others, String(key)], image)).toBe(key !== null)
})
