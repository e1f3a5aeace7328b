import { expect, test } from 'vitest'
import type { SyncRun } from './syncTexts'
import { syncOutcomeMessage } from './syncOutcomeMessage'

test.each<[SyncRun, string | undefined]>([
  [
    { state: 'completed', skippedDuplicateCount: 3, totalItems: 3 },
    'your TV already has all 3 images from this collection. Nothing new to upload.',
  ],
  [
    { state: 'completed', tvName: 'Hall', skippedDuplicateCount: 1, totalItems: 4 },
    'Hall already has 1 image from this collection. Nothing new to upload.',
  ],
  [
    { state: 'completed', tvName: 'Hall', uploadedCount: 2, skippedDuplicateCount: 1 },
    'Synced to Hall: 2 uploaded, 1 already there.',
  ],
  [{ state: 'completed', uploadedCount: 1 }, 'Synced 1 image to your TV.'],
  [{ state: 'completed', tvName: 'Hall', deletedCount: 3 }, 'Removed 3 images from Hall.'],
  [{ state: 'completed', tvKey: 'simulated-tv' }, 'Simulated sync complete'],
  [
    { state: 'failed', tvName: 'Hall', failedCount: 2, uploadedCount: 5, lastError: 'The TV is full.' },
    '2 images failed to sync to Hall (5 uploaded). The TV is full.',
  ],
  [
    { state: 'failed', tvName: 'Hall', failedCount: 0, lastError: "Couldn't remove 2 images from Hall." },
    "Couldn't remove 2 images from Hall.",
  ],
  [
    {
      state: 'failed',
      failedCount: 3,
      lastError:
        'Transfer to 192.168.77.21:5001 timed out; Transfer to 192.168.77.21:5002 timed out; The TV is full.',
    },
    "3 images failed to sync to your TV. The TV didn't take the picture. The TV is full.",
  ],
  [{ state: 'interrupted', uploadedCount: 4 }, 'Sync stopped. 4 uploaded so far. Resume anytime.'],
  [{ state: 'cancelled' }, 'Sync stopped before anything was uploaded.'],
  [
    { state: 'cancelled', tvName: 'Hall', uploadedCount: 1 },
    'The sync ended because its collection was deleted. 1 image had been sent to Hall.',
  ],
  [{ state: 'aborted' }, "The sync couldn't start."],
  [{ state: 'syncing' }, undefined],
])('the message for %j is "%s"', (run, message) => {
  expect(syncOutcomeMessage(run)?.message).toBe(message)
})
