// @vitest-environment jsdom
import { cleanup, screen } from '@testing-library/react'
import { StrictMode } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { openTestWindow } from '../../testWindow'
import { sourceSearches, searchedTogether } from './sourceSearches'
import { SearchResultsScreen } from './SearchResultsScreen'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test('a search is started only once, although React mounts the screen twice', async () => {
  const asked = searchedTogether.map((source) =>
    vi.spyOn(sourceSearches[source], 'ask').mockImplementation(async (_query, _from, until) => {
      await new Promise((resolve) => setTimeout(resolve, 20))
      until.throwIfAborted()
      return { images: [] }
    }),
  )
  openTestWindow(
    <StrictMode>
      <SearchResultsScreen />
    </StrictMode>,
    { at: { pathname: '/search', state: { query: 'sea' } } },
  )
  await screen.findByText('No results for “sea”.')
  expect(asked.map((ask) => ask.mock.calls.length)).toEqual(searchedTogether.map(() => 1))
})
