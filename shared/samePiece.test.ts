import { expect, test } from 'vitest'
import { findSurelyDeletedPieceIds, isSamePiece, type Piece } from './samePiece'

const noon = '2026:12:03 12:00:00'
const later = '2026:12:03 12:00:01'

test.each<[Piece, Piece, boolean]>([
  [{ contentId: 'MY_F1', version: noon }, { contentId: 'MY_F1', version: noon }, true],
  [{ contentId: 'MY_F1', version: noon }, { contentId: 'MY_F1', version: later }, false],
  [{ contentId: 'MY_F1', version: noon }, { contentId: 'MY_F2', version: noon }, false],
  [{ contentId: 'MY_F1', version: noon }, { contentId: 'MY_F1' }, true],
  [{ contentId: 'MY_F1', version: '' }, { contentId: 'MY_F1', version: later }, true],
])('%o and %o are the same piece: %s', (left, right, isSame) => {
  expect([isSamePiece(left, right), isSamePiece(right, left)]).toEqual([isSame, isSame])
})

test('only pieces with a known version count as deleted', () => {
  const listed = [
    { content_id: 'same', image_date: noon },
    { content_id: 'other', image_date: later },
  ]
  const versions = { same: noon, other: noon, missing: noon }
  expect(findSurelyDeletedPieceIds(listed, ['same', 'other', 'missing', 'unnamed'], versions)).toEqual([
    'other',
    'missing',
  ])
})
