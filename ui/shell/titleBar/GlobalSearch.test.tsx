// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { createRef } from 'react'
import { useNavigate } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { artistsApi } from '../../window/clients/artistsApi'
import { featuredCollectionsApi } from '../../window/clients/featuredCollectionsApi'
import { openTestWindow } from '../../testWindow'
import { GlobalSearch } from './GlobalSearch'

beforeEach(() => {
  Element.prototype.scrollIntoView = () => {}
  vi.spyOn(featuredCollectionsApi, 'getFeaturedCollections').mockResolvedValue([])
  vi.spyOn(artistsApi, 'getArtists').mockResolvedValue({ artists: [{ slug: 'monet', name: 'Monet' }] })
})
afterEach(() => {
  // Unmounting also removes the search's keydown listener from the window. Otherwise, the boxes of
  // earlier tests would still react to Ctrl+K.
  cleanup()
  vi.restoreAllMocks()
})

/**
 * Set whenever `Navigate` renders, so that a test can change the route from outside the
 * components.
 */
let navigate: ReturnType<typeof useNavigate>
const Navigate = () => {
  navigate = useNavigate()
  return null
}

function open(at?: Parameters<typeof openTestWindow>[1]) {
  const opened = openTestWindow(
    <>
      <Navigate />
      <GlobalSearch staysOpenWithin={createRef()} />
    </>,
    at,
  )
  const box = screen.getByRole<HTMLInputElement>('combobox')
  return {
    ...opened,
    box,
    type: (value: string) => fireEvent.change(box, { target: { value } }),
    press: (key: string, more = {}) => fireEvent.keyDown(box, { key, ...more }),
    // Finds the highlighted option by its selected state, and is undefined if no option is
    // highlighted.
    active: () => screen.queryByRole('option', { selected: true })?.textContent,
  }
}

test('Enter searches for the trimmed text, but not while a word is being composed', () => {
  const { type, press, place } = open()
  // Spaces alone are blank after trimming, so this Enter starts no search.
  type('   ')
  press('Enter')
  type(' 北斎 ')
  press('Enter', { isComposing: true })
  expect(place().path).toBe('/')
  press('Enter')
  expect(place()).toEqual({ path: '/search', state: { query: '北斎' } })
})

test('after a search, the suggestions stay closed when the user returns to the window', async () => {
  const { box, type, press } = open()
  act(() => box.focus())
  type('mon')
  await screen.findByRole('listbox')
  press('Enter')
  // The search has blurred the box, so the focus event goes to the element that has the focus now.
  // If that were still the box, its focus handler would open the list again.
  fireEvent.focus(document.activeElement!)
  expect(screen.queryByRole('listbox')).toBeNull()
})

test('the arrow keys cycle through the popular artists, and choosing one starts a search', () => {
  const { box, press, active, place } = open()
  fireEvent.focus(box)
  // Nothing is highlighted yet, so ArrowUp wraps to the last artist. ArrowDown then wraps from the
  // last one to the first.
  press('ArrowUp')
  expect(active()).toContain('Piet Mondrian')
  press('ArrowDown')
  expect(active()).toContain('Vincent van Gogh')
  press('Enter')
  expect(box.value).toBe('Vincent van Gogh')
  expect(place()).toEqual({ path: '/search', state: { query: 'Vincent van Gogh' } })
  expect(screen.queryByRole('listbox')).toBeNull()
})

test('a suggested artist opens with the record that is already loaded', async () => {
  const { type, place } = open()
  type('mon')
  fireEvent.click(await screen.findByRole('option', { name: /Monet/ }))
  // The state holds the whole record from the mocked artist list, not just the slug.
  expect(place()).toEqual({ path: '/artists/monet', state: { artist: { slug: 'monet', name: 'Monet' } } })
})

test('Ctrl+K focuses the search box and selects the last search', () => {
  const { box } = open({ at: { pathname: '/search', state: { query: 'boats' } } })
  fireEvent.keyDown(window, { key: 'k', ctrlKey: true })
  // "boats" came into the box from the router state. It has five letters, so a selection from 0 to
  // 5 covers all of it.
  expect([document.activeElement, box.selectionStart, box.selectionEnd]).toEqual([box, 0, 5])
})

test('emptying the box clears the search, but returning to the search screen doesn’t', () => {
  const { box, type, place } = open({ at: { pathname: '/search', state: { query: 'sea' } } })
  expect(box.value).toBe('sea')
  type('')
  expect(place().state).toEqual({ clear: true })

  act(() => void navigate('/popular'))
  // This place has no state, and the box is empty without anybody having emptied it just now. Only
  // a change of the text may navigate with `clear`, so the state stays null.
  act(() => void navigate('/search'))
  expect(place().state).toBeNull()
})
