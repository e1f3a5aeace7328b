import { expect, it } from 'vitest'
import { isMyPhotosArtItem, uniqueContentIds } from './artItemRules'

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

it('removes empty and repeated content ids', () => {
  expect(uniqueContentIds(['b', '', 'a', null, 'b', undefined])).toEqual(['b', 'a'])
})
