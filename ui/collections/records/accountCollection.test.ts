import { expect, test } from 'vitest'
import { normalizePublication } from './accountCollection'

test('the fields of a publication are read in snake case and camel case', () => {
  const published = Date.UTC(2025, 2, 1)
  expect(normalizePublication({ is_public: true, published_at: '2025-03-01T00:00:00Z' })).toMatchObject({
    isPublic: true,
    publishedAt: published,
    moderationStatus: 'ok',
  })
  expect(normalizePublication({ isPublic: true, publishedAt: published }).publishedAt).toBe(published)
  expect(normalizePublication({ published_at: 'soon' }).publishedAt).toBeNull()
})
