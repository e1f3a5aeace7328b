import { expect, test } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import type { LocalArtifact } from '../../../shared/bridge/library'
import { listSyncItems } from './syncItems'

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
  original: image_id ? { source: 'met', id: image_id } : null,
  source: 'met',
  ...fields,
})

test.each([
  ['a repeated entry is sent once', [], [], [row('1', 'a'), row('2', 'a')], ['remote:met:a']],
  [
    'two crops of one picture are both sent',
    [],
    [],
    [row('1', 'a', { variantKey: 'x' }), row('2', 'a', { variantKey: 'y' })],
    ['remote:met:a:x', 'remote:met:a:y'],
  ],
  [
    'a file replaces its entry of the account',
    [render('f', 'a')],
    [],
    [row('1', 'a'), row('2', 'b')],
    ['asset:f', 'remote:met:b'],
  ],
  [
    'a catalogue picture whose file is missing is downloaded',
    [render('f', 'a')],
    ['f'],
    [row('1', 'a')],
    ['remote:met:a'],
  ],
  ['a photo whose file is missing is marked', [file('f')], ['f'], [], ['asset:f missing']],
  [
    'two files of the same entry are both sent',
    [render('f', 'a'), render('g', 'a')],
    [],
    [row('1', 'a')],
    ['asset:f', 'asset:g'],
  ],
  [
    'entries without an id or address are numbered',
    [],
    [],
    [row('1', null), row('2', null)],
    ['remote-missing:met:0', 'remote-missing:met:1'],
  ],
])('%s', (_case, artifacts, gone, remoteImages, expected) => {
  const missing = artifacts.filter(({ assetId }) => (gone as string[]).includes(assetId))
  const items = listSyncItems({ artifacts, missing, remoteImages })
  expect(
    items.map((item) => item.syncItemId + ('missingFile' in item && item.missingFile ? ' missing' : '')),
  ).toEqual(expected)
})

test('The item for a file contains the ids that earlier syncs may have used for the same picture', () => {
  const [item] = listSyncItems({
    artifacts: [render('f', 'a')],
    remoteImages: [row('1', 'a')],
  })
  expect(item).toMatchObject({ supersedesSyncItemIds: ['remote:met:a'], accountRow: { id: '1' } })
})
