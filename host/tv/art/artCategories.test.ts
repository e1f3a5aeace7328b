import { expect, test } from 'vitest'
import { uniqueTvArt } from './artCategories'

test('each piece is kept once, if possible with a category that can be used to show it', () => {
  const favourite = { content_id: 'A', category_id: 'MY-C0008' }
  const own = { content_id: 'A', category_id: 'MY-C0002' }
  const other = { contentId: 'B', categoryId: 'MY-C0002' }
  const again = { contentId: 'B', categoryId: 'MY-C0003' }
  expect(uniqueTvArt<object>([favourite, other, {}, own, again])).toEqual([own, other])
  expect(uniqueTvArt(null)).toEqual([])
})
