import { describe, expect, test } from 'vitest'
import type { LocalArtifact } from '../../../shared/bridge/library'
import { alignArtifactsWithAccount } from './alignArtifactsWithAccount'

const NOW = '2026-05-01T10:00:00.000Z'

const file = (assetId: string, order: number, more: Partial<LocalArtifact> = {}) =>
  ({
    assetId,
    order,
    fileHash: `hash of ${assetId}`,
    variantKey: null,
    sourceImageId: null,
    sourceItemId: null,
    ...more,
  }) as LocalArtifact

const row = (more: object = {}) =>
  ({ rowId: 'r1', imageId: 'i1', imageSource: 'museum', variantKey: '', ...more }) as never

describe('A row of the account belongs to', () => {
  test.each([
    ['the file that it names', row({ assetId: 'a' }), file('a', 0), true],
    [
      'the file with its content',
      row({ imageSource: 'desktop-upload', imageId: 'hash of a' }),
      file('a', 0),
      true,
    ],
    [
      'the same render of its picture',
      row({ variantKey: 'v' }),
      file('a', 0, { variantKey: 'v', sourceImageId: 'i1' }),
      true,
    ],
    [
      'the same render, when the file only knows its item id',
      row({ variantKey: 'v' }),
      file('a', 0, { variantKey: 'v', sourceItemId: 'i1' }),
      true,
    ],
    [
      'not to another picture in the same mat',
      row({ variantKey: 'v' }),
      file('a', 0, { variantKey: 'v', sourceImageId: 'i2' }),
      false,
    ],
    [
      'not to another file of its picture when neither has a variant key',
      row(),
      file('a', 0, { sourceImageId: 'i1' }),
      false,
    ],
  ])('%s', (_whom, synced, artifact, belongs) => {
    const { kept, hasChanged } = alignArtifactsWithAccount([artifact], { syncedArtifacts: [synced] }, NOW)
    expect(hasChanged).toBe(belongs)
    expect(kept[0]!.serverSync?.rowId).toBe(belongs ? 'r1' : undefined)
  })
})

test('repeating a sync changes nothing, and a link keeps the time of its first sync', () => {
  const request = { syncedArtifacts: [row({ assetId: 'b' })], removedAssetIds: ['c'], orderedAssetIds: ['b'] }
  const first = alignArtifactsWithAccount(
    [file('a', 0), file('b', 1), file('c', 2), file('d', 3)],
    request,
    NOW,
  )
  expect(first.kept.map(({ assetId, order }) => [assetId, order])).toEqual([
    ['b', 0],
    ['a', 1],
    ['d', 2],
  ])
  const link = {
    state: 'synced',
    rowId: 'r1',
    imageId: 'i1',
    imageSource: 'museum',
    variantKey: '',
    syncedAt: NOW,
  }
  expect(JSON.stringify(first.kept[0]!.serverSync)).toBe(JSON.stringify(link))

  const later = '2026-06-01T10:00:00.000Z'
  expect(alignArtifactsWithAccount(first.kept, request, later)).toEqual({
    kept: first.kept,
    hasChanged: false,
  })
  const added = { syncedArtifacts: [row({ assetId: 'b', rowId: 'r2' })] }
  expect(alignArtifactsWithAccount(first.kept, added, later).kept[0]!.serverSync).toMatchObject({
    rowId: 'r2',
    syncedAt: later,
  })
})
