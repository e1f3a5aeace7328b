import { expect, test } from 'vitest'
import type { TvArtItem } from '../../../../shared/bridge/tv'
import { buildArtListSummary, chooseThumbnailProbes, summarizeRawPayload } from './diagnosticSummaries'

const piece = (content_id: string, category_id?: string, more: object = {}): TvArtItem => ({
  content_id,
  category_id,
  ...more,
})

test('the summary of a library counts duplicates, own photos and Samsung’s art', () => {
  const items = [
    piece('MY_F1', 'MY-C0002', { title: '', file_name: 'a.jpg', matte_id: 'none' }),
    piece('MY_F1', 'MY-C0004'),
    piece('SAM-1', 'SAM-C1'),
    piece('', undefined),
  ]
  expect(buildArtListSummary(items)).toMatchObject({
    totalCount: 4,
    uniqueContentCount: 2,
    duplicateContentCount: 2,
    myPhotosCount: 2,
    samsungArtCount: 1,
    otherCategoryCount: 1,
    duplicateSampleContentIds: ['MY_F1'],
  })
  expect(buildArtListSummary(items).sampleItems[0]).toEqual({
    contentId: 'MY_F1',
    categoryId: 'MY-C0002',
    title: 'a.jpg',
    matteId: 'none',
  })
})

const own = [piece('MY_F1', 'MY-C0002'), piece('MY_F2', 'MY-C0002')]
const store = piece('SAM-1', 'SAM-C1')

test.each([
  ['an own photo on screen and one of Samsung’s pieces', own[0], [...own, store], ['MY_F1', 'SAM-1']],
  ['one of Samsung’s pieces on screen and an own photo', store, [store, ...own], ['SAM-1', 'MY_F1']],
  ['only the piece on screen if all are own photos', own[0], own, ['MY_F1']],
  ['any piece if the one on screen is unknown', null, [piece(''), ...own], ['MY_F1']],
  ['the piece on screen, without a category, and any other one', piece('MY_F1'), own, ['MY_F1', 'MY_F2']],
])('a report tries the thumbnails of: %s', (_case, current, items, expected) => {
  expect(chooseThumbnailProbes(current, items).map(({ contentId }) => contentId)).toEqual(expected)
})

test('the summary of a frame has its size and first bytes, but no token', () => {
  const frame = Buffer.alloc(1_048_576, 0xf7)
  frame.write('{"event":1}')
  const summary = summarizeRawPayload(frame)
  expect(summary).toMatchObject({ type: 'buffer', byteLength: 1_048_576, firstByte: 0x7b })
  expect(summary.hexPreview).toMatch(/^7b226576656e74223a317df7/)
  expect(summary.hexPreview).toHaveLength(64)
  expect(summarizeRawPayload('{"data":{"token":"1234"}}')).toMatchObject({
    utf8Preview: '{"data":{"',
    hexPreview: Buffer.from('{"data":{"').toString('hex'),
  })
  expect(summarizeRawPayload(null)).toEqual({ type: 'empty', byteLength: 0, utf8Preview: '', hexPreview: '' })
})
