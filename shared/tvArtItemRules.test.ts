import { expect, it } from 'vitest'
import { isMyPhotosArtItem, supportsMattesForArtItem } from './tvArtItemRules'

it.each([
  [{ content_id: 'MY_F0001' }, true],
  [{ content_id: 'MY-F0001', category_id: null }, true],
  [{ category_id: 'MY-C0002' }, true],
  [{ content_id: 'SAM-S1', category_id: 'MY-C0004' }, false],
  [{ content_id: 'OTHER', category_id: 'ART-1' }, false],
  [null, false],
])('knows the user’s own photos: %j', (item, own) => {
  expect(isMyPhotosArtItem(item)).toBe(own)
})

it('only pieces as large as the TV panel support mattes', () => {
  expect(supportsMattesForArtItem({ width: '3840', height: 2160 })).toBe(true)
  expect(supportsMattesForArtItem({ width: 2160, height: 3840 })).toBe(true)
  expect(supportsMattesForArtItem({ width: 3840, height: 3840 })).toBe(false)
  expect(supportsMattesForArtItem({})).toBe(false)
})
