import { expect, test } from 'vitest'
import { appendUniqueById } from './appendUniqueById'

test('entries that are already in the list aren’t added again', () => {
  const pages = appendUniqueById([{ id: 1 }, { id: 2 }], [{ id: 2 }, { id: 3 }, { id: null }, { id: 3 }])
  expect(pages).toEqual([{ id: 1 }, { id: 2 }, { id: 3 }])
  expect(appendUniqueById(pages, [{ id: 3 }, { id: 3 }], { reset: true })).toEqual([{ id: 3 }])
})
