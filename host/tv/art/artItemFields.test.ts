import { expect, it } from 'vitest'
import { uniqueContentIds } from './artItemFields'

it('removes empty and repeated content ids', () => {
  expect(uniqueContentIds(['b', '', 'a', null, 'b', undefined])).toEqual(['b', 'a'])
})
