import { expect, test } from 'vitest'
import { syncBarPercentage, syncProgressText, syncTitle, type FollowedSync } from './syncProgress'

const uploading = { state: 'syncing', phase: 'upload', uploadTotalItems: 10 }

test.each<[FollowedSync, number, string]>([
  [{ ...uploading, currentItem: 7 }, 70, '7/10 images'],
  [{ ...uploading, currentItem: 0 }, 14, '1/10 images'],
  [{ ...uploading, currentItem: 10 }, 96, '10/10 images'],
  [{ ...uploading, uploadTotalItems: 0, totalItems: 8 }, 100, 'Nothing new to upload'],
  [{ state: 'syncing', phase: 'prepare' }, 4, "Checking what's already on the TV…"],
  [{ state: 'syncing', phase: 'delete', deletedCount: 3, totalDeleteCount: 12 }, 8, 'Removing 3/12 images'],
  [{ state: 'syncing', phase: 'delete' }, 8, 'Removing current art…'],
  [
    { state: 'interrupted', uploadedCount: 5, failedCount: 1, uploadTotalItems: 12 },
    50,
    '5 uploaded · 1 failed',
  ],
  [
    {
      ...{ state: 'interrupted', totalItems: 100, uploadTotalItems: 10 },
      ...{ uploadedCount: 2, skippedDuplicateCount: 90 },
    },
    20,
    '2 uploaded · 90 already on TV',
  ],
  [{ state: 'interrupted', uploadTotalItems: 12 }, 4, 'TV sync'],
  [
    { state: 'failed', failedCount: 5, skippedDuplicateCount: 3, uploadTotalItems: 0, totalItems: 10 },
    80,
    '3 already on TV · 5 failed',
  ],
  [{ state: 'failed' }, 0, 'TV sync'],
  [{ state: 'completed' }, 100, 'Nothing new to upload'],
])('the progress of %j is %i %%, with the text "%s"', (sync, percentage, text) => {
  expect([syncBarPercentage(sync), syncProgressText(sync)]).toEqual([percentage, text])
})

test('the title only contains the TV’s name while pictures are being sent', () => {
  const tvName = 'Hall'
  expect(syncTitle({ ...uploading, tvName })).toBe('Syncing to Hall')
  expect(syncTitle({ state: 'syncing', phase: 'delete', tvName })).toBe('Clearing TV')
  expect(syncTitle({ state: 'failed', tvName })).toBe('Some Images Failed')
})
