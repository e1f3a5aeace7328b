import { expect, test } from 'vitest'
import {
  appendUniqueById,
  normalizeCommunityCard,
  normalizeCommunityDetail,
  normalizePublication,
} from './communityRecords'
import { formatCompactCount, toCount } from '../../window/counts'

test('a card shows what a sparse row leaves out', () => {
  const card = normalizeCommunityCard({
    id: 4,
    cover_thumbs: ['a', '', 7, 'b', 'c', 'd', 'e'],
    save_count: '12',
  })
  expect(card).toMatchObject({ name: '', emoji: '🖼️', author: 'Orvella member', saveCount: 12 })
  expect(card.coverThumbs).toEqual(['a', 'b', 'c', 'd'])
  expect(card.communityUrl).toMatch(/^https:.*\/community\/4$/)
  expect(normalizeCommunityCard().communityUrl).toBeNull()
})

test("a collection's page takes from its card what the answer lacks", () => {
  const detail = normalizeCommunityDetail({
    collection: { id: 4, view_count: 9, save_count: 3 },
    stats: { save_count: 5 },
    images: [{ id: 1, image_url: 'full.jpg', thumbnail_url: 'thumb.jpg' }],
  })
  expect(detail.stats).toEqual({ viewCount: 9, saveCount: 5 })
  expect(detail.images[0]).toMatchObject({
    id: 1,
    image_id: 1,
    urls: { full: 'full.jpg', regular: 'full.jpg', thumb: 'thumb.jpg' },
  })
})

test('a publication is read in both spellings', () => {
  const published = Date.UTC(2025, 2, 1)
  expect(normalizePublication({ is_public: true, published_at: '2025-03-01T00:00:00Z' })).toMatchObject({
    isPublic: true,
    publishedAt: published,
    moderationStatus: 'ok',
  })
  expect(normalizePublication({ isPublic: true, publishedAt: published }).publishedAt).toBe(published)
  expect(normalizePublication({ published_at: 'soon' }).publishedAt).toBeNull()
})

test('a later page repeats nothing', () => {
  const pages = appendUniqueById([{ id: 1 }, { id: 2 }], [{ id: 2 }, { id: 3 }, { id: null }, { id: 3 }])
  expect(pages).toEqual([{ id: 1 }, { id: 2 }, { id: 3 }])
  expect(appendUniqueById(pages, [{ id: 3 }, { id: 3 }], { reset: true })).toEqual([{ id: 3 }])
})

test.each([
  [-5, 0, '0'],
  ['abc', 0, '0'],
  [3.7, 3, '3'],
  [999, 999, '999'],
  ['1250', 1250, '1.2k'],
  [1000, 1000, '1k'],
  [2300, 2300, '2.3k'],
  [9999, 9999, '9.9k'],
  [999_999, 999_999, '999k'],
  [1_500_000, 1_500_000, '1.5m'],
  [25_000_000, 25_000_000, '25m'],
])('counts %j', (value, count, text) => {
  expect(toCount(value)).toBe(count)
  expect(formatCompactCount(value)).toBe(text)
})
