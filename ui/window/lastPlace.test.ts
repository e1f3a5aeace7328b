// @vitest-environment jsdom
import type { Location } from 'react-router'
import { expect, test } from 'vitest'
import { firstPlace, rememberPlace } from './lastPlace'

test('a window that is opened again shows its last screen, but a new start shows Home', () => {
  expect(firstPlace()).toBe('/')
  window.hostValues = { run: 'morning' } as never
  rememberPlace({ pathname: '/search', search: '', state: { query: 'sea' } } as Location)
  expect(firstPlace()).toMatchObject({ pathname: '/search', state: { query: 'sea' } })
  // This place is too large to be stored, so the previous one stays.
  rememberPlace({ pathname: '/collage', search: '', state: { images: 'x'.repeat(1_000_000) } } as Location)
  expect(firstPlace()).toMatchObject({ pathname: '/search' })
  window.hostValues = { run: 'evening' } as never
  expect(firstPlace()).toBe('/')
})
