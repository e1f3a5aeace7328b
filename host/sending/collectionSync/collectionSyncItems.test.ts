import { expect, test } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import type { LocalArtifact } from '../../../shared/bridge/library'
import { resolveSyncItemsFromCollection } from './collectionSyncItems'

const file = (assetId: string, fields: Partial<LocalArtifact> = {}) =>
  ({
    assetId,
    sourceKind: 'local',
    localPath: `/${assetId}.jpg`,
    fileHash: `hash ${assetId}`,
    ...fields,
  }) as LocalArtifact
const render = (assetId: string, sourceImageId: string) =>
  file(assetId, { sourceKind: 'remote', sourceImageId })
const row = (id: string, image_id: string | null, fields: Partial<Artwork> = {}): Artwork => ({
  id,
  image_id,
  source: 'met',
  ...fields,
})

test.each([
  ['a row that is there twice', [], [], [row('1', 'a'), row('2', 'a')], ['remote:met:a']],
  [
    'two crops of one picture',
    [],
    [],
    [row('1', 'a', { variantKey: 'x' }), row('2', 'a', { variantKey: 'y' })],
    ['remote:met:a:x', 'remote:met:a:y'],
  ],
  [
    'a render and its row',
    [render('f', 'a')],
    [],
    [row('1', 'a'), row('2', 'b')],
    ['asset:f', 'remote:met:b'],
  ],
  ['a render whose file is gone', [render('f', 'a')], ['f'], [row('1', 'a')], ['remote:met:a']],
  ['a photo whose file is gone', [file('f')], ['f'], [], ['asset:f missing']],
  ['two files of one row', [render('f', 'a'), render('g', 'a')], [], [row('1', 'a')], ['asset:f', 'asset:g']],
  [
    'rows that name nothing',
    [],
    [],
    [row('1', null), row('2', null)],
    ['remote-missing:met:0', 'remote-missing:met:1'],
  ],
])('%s', (_case, artifacts, gone, remoteImages, expected) => {
  const missing = artifacts.filter(({ assetId }) => (gone as string[]).includes(assetId))
  const items = resolveSyncItemsFromCollection({ artifacts, missing, remoteImages })
  expect(
    items.map((item) => item.syncItemId + ('missingFile' in item && item.missingFile ? ' missing' : '')),
  ).toEqual(expected)
})

test('A file knows the names that its rows had in earlier runs', () => {
  const [item] = resolveSyncItemsFromCollection({
    artifacts: [render('f', 'a')],
    remoteImages: [row('1', 'a')],
  })
  expect(item).toMatchObject({ supersedesSyncItemIds: ['remote:met:a'], mirroredRow: { id: '1' } })
})
