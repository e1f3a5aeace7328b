// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { useGo } from '../../window/navigation'
import { openTestWindow } from '../../testWindow'
import { HistoryButtons } from './HistoryButtons'

afterEach(cleanup)

function Searches() {
  const go = useGo()
  return ['boats', 'lake'].map((query) => (
    <button key={query} onClick={() => go('/search', { state: { query } })}>
      {query}
    </button>
  ))
}

test('"Go back" returns to the previous search, and "Go forward" to the last one', () => {
  const { place } = openTestWindow(
    <>
      <HistoryButtons />
      <Searches />
    </>,
  )
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
  // Searching for "lake" twice in a row adds only one entry to the history.
  for (const query of ['boats', 'lake', 'lake']) press(query)
  press('Go back')
  expect(place().state).toEqual({ query: 'boats' })
  press('Go forward')
  expect(place().state).toEqual({ query: 'lake' })
  expect(screen.getByRole('button', { name: 'Go forward' })).toHaveProperty('disabled', true)
})
