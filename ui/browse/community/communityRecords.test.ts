import { expect, test } from 'vitest'
import { normalizeCommunityCard, normalizeCommunityDetail } from './communityRecords'

test('a card has default values for fields that the server leaves out', () => {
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

test("missing figures of a collection's page are taken from its card", () => {
  const detail = normalizeCommunityDetail({
    collection: { id: 4, view_count: 9, save_count: 3 },
    stats: { save_count: 5 },
    images: [{ id: 1, image_url: 'full.jpg', thumbnail_url: 'thumb.jpg' }],
  })
  expect(detail.stats).toEqual({ viewCount: 9, saveCount: 5 })
  expect(detail.images[0]).toMatchObject({
    id: 1,
    original: { source: null, id: '1' },
    urls: { full: 'full.jpg', regular: 'full.jpg', thumb: 'thumb.jpg' },
  })
})
