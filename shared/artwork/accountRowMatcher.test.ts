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
  ['the row that the account has confirmed', { serverSync: synced('row-2') }, [crop]],
  ['the row it was made from', { sourceKind: 'local', sourceItemId: 'row-2' }, [crop]],
  ['its upload, whatever the variants', { fileHash: 'hash', variantKey: 'y' }, [upload]],
  ['a row that was added again', { sourceKind: 'remote', sourceItemId: 'old', sourceImageId: '42' }, [plain]],
  ['a row by the catalogue id it was made from', { sourceKind: 'remote', sourceItemId: '42' }, [plain]],
  ['its own variant only', { sourceKind: 'remote', remoteImageId: '42', variantKey: 'orvella:1' }, [crop]],
  ['any row of its variant, without an id', { sourceKind: 'local', variantKey: 'orvella:1' }, [crop]],
  ['no row of the same variant of another picture', { image_id: '9', variantKey: 'orvella:1' }, []],
  [
    'no picture of another museum with the same number',
    { sourceKind: 'remote', sourceItemId: '42', remoteImageSource: 'cleveland' },
    [],
  ],
  ["no catalogue picture, as the user's own photo", { sourceKind: 'local', sourceImageId: '42' }, []],
  ['nothing, knowing nothing', {}, []],
])('a library file stands for %s', (_, file, rows) => {
  const all = [plain, crop, upload, { id: '', original: null, variantKey: '' }]
  expect(new AccountRowMatcher(all).findAll(artworkFromRecord(file))).toEqual(rows)
})

test('of several matching rows, the confirmed one is used, otherwise the first', () => {
  const rows = new AccountRowMatcher([plain, { ...plain, id: 'row-9' }])
  const file = artworkFromRecord({ sourceKind: 'remote', sourceImageId: '42' })
  expect(rows.findConfirmedOrFirst(file)?.index).toBe(0)
  expect(rows.findConfirmedOrFirst({ ...file, serverSync: synced('row-9') })?.index).toBe(1)
})
