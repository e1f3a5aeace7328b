import { expect, test } from 'vitest'
import type { Artwork } from '../artwork'
import { artworkFromRecord, type ArtworkRecord } from './artworkRecords'
import { AccountRowMatcher, type LibraryFile } from './accountRowMatcher'

const plain = artworkFromRecord({ id: 'row-1', image_id: '42', source: 'met', variantKey: '' })
const crop = artworkFromRecord({ ...plain, id: 'row-2', variantKey: 'orvella:1' })
const upload = artworkFromRecord({
  ...{ id: 'row-3', image_id: 'hash' },
  ...{ image_source: 'desktop-upload', variant_key: 'x' },
})
const synced = (rowId: string) => ({ rowId }) as LibraryFile['serverSync']

test.each<[string, ArtworkRecord, Artwork[]]>([
  ['by the row id that the account has confirmed', { serverSync: synced('row-2') }, [crop]],
  [
    'by the id of the row from which the file was made',
    { sourceKind: 'local', sourceItemId: 'row-2' },
    [crop],
  ],
  [
    'by the hash of an uploaded photo, even if its crop differs',
    { fileHash: 'hash', variantKey: 'y' },
    [upload],
  ],
  [
    'by the catalogue id, if the picture was removed and added again',
    { sourceKind: 'remote', sourceItemId: 'old', sourceImageId: '42' },
    [plain],
  ],
  [
    'by a catalogue id that is stored instead of a row id',
    { sourceKind: 'remote', sourceItemId: '42' },
    [plain],
  ],
  [
    'only if the crop is the same',
    { sourceKind: 'remote', remoteImageId: '42', variantKey: 'orvella:1' },
    [crop],
  ],
  [
    'by its crop alone, if the file has no catalogue id',
    { sourceKind: 'local', variantKey: 'orvella:1' },
    [crop],
  ],
  ['but not if it shows another picture with the same crop', { image_id: '9', variantKey: 'orvella:1' }, []],
  [
    'but not if it shows a picture of another museum with the same id',
    { sourceKind: 'remote', sourceItemId: '42', remoteImageSource: 'cleveland' },
    [],
  ],
  ["but not a catalogue picture for the user's own photo", { sourceKind: 'local', sourceImageId: '42' }, []],
  ['but none if the file has no id at all', {}, []],
])('finds the row of a library file %s', (_, file, rows) => {
  const all = [plain, crop, upload, { id: '', original: null, variantKey: '' }]
  expect(new AccountRowMatcher(all).findAll(artworkFromRecord(file))).toEqual(rows)
})

test('of several matching rows, the confirmed one is used, otherwise the first', () => {
  const rows = new AccountRowMatcher([plain, { ...plain, id: 'row-9' }])
  const file = artworkFromRecord({ sourceKind: 'remote', sourceImageId: '42' })
  expect(rows.findConfirmedOrFirst(file)?.index).toBe(0)
  expect(rows.findConfirmedOrFirst({ ...file, serverSync: synced('row-9') })?.index).toBe(1)
})
