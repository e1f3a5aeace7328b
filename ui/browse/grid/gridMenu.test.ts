import { expect, test } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import { gridMenuItems } from './gridMenu'

const all = {
  ...{ onPreview: 1, onDownload: 1, onBatchDownload: 1, onSendToTV: 1, onBatchSendToTV: 1 },
  ...{ onAddToCollection: 1, onBatchAddToCollection: 1, onBatchCreateCollage: 1, onEditCollage: 1 },
  ...{ onRemove: 1, onBatchRemove: 1 },
}
const collage = (span: unknown) =>
  ({ recipe: { kind: 'collage', cells: [], collage: { span } } }) as unknown as Artwork

test.each<[string, Artwork[], object, string[]]>([
  [
    'one picture',
    [{ original: null }],
    all,
    [
      ...['Preview', 'Send to…', 'Download', 'Add to Collection…', 'Create Polyptych…', '-'],
      'Remove from Collection',
    ],
  ],
  [
    'three pictures',
    [{ original: null }, { original: null }, { original: null }],
    all,
    [
      ...[
        'Send to…',
        'Download 3 Images',
        'Add 3 Images to Collection…',
        'Create Collage from 3 Images…',
        '-',
      ],
      'Remove 3 Images from Collection',
    ],
  ],
  ['a collage', [collage(null)], { onEditCollage: 1, onBatchCreateCollage: 1 }, ['Edit Collage…']],
  ['a polyptych', [collage({})], { onEditCollage: 1 }, ['Edit Polyptych…']],
  ['a file, without any action', [{ original: null, localPath: '/a.jpg' }], {}, ['Show in Folder']],
  [
    'a painting that can only be deleted',
    [{ original: null }],
    { onRemove: 1, removeLabel: 'Delete Painting' },
    ['Delete Painting'],
  ],
  [
    'several pictures, if only single ones can be sent',
    [{ original: null }, { original: null }],
    { onSendToTV: 1 },
    [],
  ],
])('the menu of %s', (_, targets, offered, labels) => {
  const items = gridMenuItems(targets, offered)
  expect(items.map((item) => ('label' in item ? item.label : '-'))).toEqual(labels)
})
