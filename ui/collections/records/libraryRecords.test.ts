import { expect, test } from 'vitest'
import { artworkFromRecord, type ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import type { LocalArtifact } from '../../../shared/bridge/library'
import { imageDownloadKey, isImageDownloaded } from '../../window/imageDownloadKey'
import {
  collectionFromDesktopSummary,
  isLocalOnlyCollection,
  localArtifactToDisplayImage,
} from './libraryRecords'
import { pickCollectionField } from './mergeCollectionDesktopState'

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
    original: { source: 'met', id: '42' },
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
  ['the library’s name is used unless the account is preferred', 'Collection', 'Trips', false, 'Collection'],
  ['an empty name in the library isn’t replaced', '', 'Trips', false, ''],
  ['a missing name in the library is replaced', null, 'Trips', false, 'Trips'],
])('%s', (_, desktop, account, accountReplacesDefault, shown) => {
  expect(pickCollectionField(desktop, account, 'Collection', accountReplacesDefault)).toBe(shown)
})

test.each([
  [{ isLocal: true, variantKey: 'frame-mat:1' }, 'variant:frame-mat:1'],
  [{ isLocal: true, id: 'file:1' }, null],
  [{ image_id: 42 }, 'remote:42'],
  [{ id: 'row', image_id: 42, source_name: 'met' }, 'met:42'],
  [{ image_id: 42, source: 'met', variantKey: 'frame-mat:1' }, 'variant:frame-mat:1:met:42'],
  [{}, null],
])('remembers %j as saved under %j', (record: ArtworkRecord, key) => {
  const image = artworkFromRecord(record)
  expect(imageDownloadKey(image)).toBe(key)
  const others = ['remote:7', 'variant:frame-mat:1:met:7']
  expect(isImageDownloaded(others, image)).toBe(false)
  expect(isImageDownloaded([...others, String(key)], image)).toBe(key !== null)
})

test('a picture without a title is named after its artist, also if an earlier version has stored it', () => {
  const title = '1798753216285-387dcaf6-07a3-4760-bd33-b7c9b618f607.jpg'
  const originalRemoteEntry = { id: '9', source: 'met', username: 'Ida' }
  const titleOf = (file: Partial<LocalArtifact>) => localArtifactToDisplayImage(file).title
  expect(titleOf({ title, source: 'met', originalRemoteEntry })).toBe('Ida')
  expect(titleOf({ title: 'Sea', source: 'met', originalRemoteEntry })).toBe('Sea')
})
