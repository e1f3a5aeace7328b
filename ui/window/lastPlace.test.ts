// @vitest-environment jsdom
import type { Location } from 'react-router'
import { expect, test } from 'vitest'
import { firstPlace, rememberPlace } from './lastPlace'

test('a window comes back where it was closed, but a new start begins at home', () => {
  expect(firstPlace()).toBe('/')
  window.hostValues = { run: 'morning' } as never
  rememberPlace({ pathname: '/search', search: '', state: { query: 'sea' } } as Location)
  expect(firstPlace()).toMatchObject({ pathname: '/search', state: { query: 'sea' } })
  // Its photos would leave no room for anything else.
  rememberPlace({ pathname: '/collage', search: '', state: { images: 'x'.repeat(1_000_000) } } as Location)
  expect(firstPlace()).toMatchObject({ pathname: '/search' })
  window.hostValues = { run: 'evening' } as never
  expect(firstPlace()).toBe('/')
})
