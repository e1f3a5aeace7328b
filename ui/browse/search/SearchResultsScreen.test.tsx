// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { StrictMode } from 'react'
import { Route, Routes, useNavigate } from 'react-router'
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

test('"Go back" shows the results of the source that the user had chosen', async () => {
  // The searches never end. This test needs only the tabs, which are shown before there are results.
  for (const source of searchedTogether)
    vi.spyOn(sourceSearches[source], 'ask').mockReturnValue(new Promise(() => {}))
  let navigate!: ReturnType<typeof useNavigate>
  const ExposeNavigate = () => ((navigate = useNavigate()), null)
  openTestWindow(
    <>
      <ExposeNavigate />
      <Routes>
        <Route path="/search" element={<SearchResultsScreen />} />
        <Route path="*" element={null} />
      </Routes>
    </>,
    { at: { pathname: '/search', state: { query: 'sea' } } },
  )
  fireEvent.click(await screen.findByRole('tab', { name: 'Unsplash' }))
  await act(async () => navigate('/auth'))
  expect(screen.queryByRole('tab')).toBeNull()
  await act(async () => navigate(-1))
  expect(screen.getByRole('tab', { selected: true }).textContent).toContain('Unsplash')
})
