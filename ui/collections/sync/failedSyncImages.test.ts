import { expect, test } from 'vitest'
import type { TvSyncStatus } from '../../../shared/bridge/library'
import { getFailedSyncImages } from './failedSyncImages'

test('failed pictures are listed as their collection shows them', () => {
  const items = {
    sea: { itemId: 'sea', syncItemId: 'sea', status: 'uploaded' },
    lake: {
      itemId: 'lake',
      syncItemId: 'lake',
      assetId: 'asset-2',
      status: 'failed',
      error: 'The TV is full.',
    },
    row: { itemId: 'gone', syncItemId: 'row', sourceItemId: '7', status: 'failed' },
    lost: { itemId: 'lost', syncItemId: 'lost', status: 'failed' },
  } as unknown as TvSyncStatus['items']
  const images = [
    { id: '7', original: null, urls: { thumb: 'thumb.jpg' } },
    { id: 'local-2', original: null, assetId: 'asset-2', localPath: 'C:\\Pictures\\lake.jpg' },
  ]
  expect(getFailedSyncImages({ items }, images)).toMatchObject([
    { label: 'lake.jpg', thumbnail: 'local-file://C%3A%5CPictures%5Clake.jpg', error: 'The TV is full.' },
    { label: 'Image 1', thumbnail: 'thumb.jpg', error: 'Upload failed' },
    { label: 'Image 3', thumbnail: null, error: 'Upload failed' },
  ])
})
