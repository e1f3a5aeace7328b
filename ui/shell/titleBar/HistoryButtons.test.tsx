// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { useGo } from '../../window/history/navigation'
import { Segments } from '../../parts/Segments'
import { Tabs } from '../../parts/Tabs'
import { openTestWindow } from '../../testWindow'
import { HistoryButtons } from './HistoryButtons'

// Without this, the windows of earlier tests would stay in the document, and their listeners would
// still receive the mouse and key events.
afterEach(cleanup)

function Searches() {
  const go = useGo()
  // All three lead to the same path, so only the router state tells the places apart.
  const searches = { boats: { query: 'boats' }, clear: { clear: true }, lake: { query: 'lake' } }
  return Object.entries(searches).map(([name, state]) => (
    <button key={name} onClick={() => go('/search', { state })}>
      {name}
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
  // The cleared search leaves no entry in the history, and searching for "lake" twice in a row only one.
  for (const name of ['boats', 'clear', 'lake', 'lake']) press(name)
  press('Go back')
  // One step back from "lake" reaches "boats", so neither the cleared search nor the first "lake"
  // lies between them.
  expect(place().state).toEqual({ query: 'boats' })
  press('Go forward')
  expect(place().state).toEqual({ query: 'lake' })
  // Nothing lies ahead of "lake", so the second press added no entry there either.
  expect(screen.getByRole('button', { name: 'Go forward' })).toHaveProperty('disabled', true)
})

test.each([
  ['the buttons of a mouse', { button: 3 }, { button: 4 }],
  ['Alt and an arrow key', { key: 'ArrowLeft', altKey: true }, { key: 'ArrowRight', altKey: true }],
  ['the shortcut of macOS', { key: '[', metaKey: true }, { key: ']', metaKey: true }],
])('%s go back and forward, but not behind a dialog', (_, back, forward) => {
  const { place } = openTestWindow(
    <>
      <HistoryButtons />
      <Searches />
    </>,
  )
  // Only the inits for a mouse have a `button`. The events are fired at the body and bubble up to
  // the window, where the shortcuts are handled.
  const press = (init: MouseEventInit | KeyboardEventInit) =>
    'button' in init ? fireEvent.mouseUp(document.body, init) : fireEvent.keyDown(document.body, init)
  for (const name of ['boats', 'lake']) fireEvent.click(screen.getByRole('button', { name }))
  press(back)
  expect(place().state).toEqual({ query: 'boats' })
  press(forward)
  expect(place().state).toEqual({ query: 'lake' })

  // An empty element with `aria-modal` is enough to act as an open dialog here.
  const dialog = document.body.appendChild(document.createElement('div'))
  dialog.setAttribute('aria-modal', 'true')
  press(back)
  // Removed before the expectation, so that a failure doesn't leave it behind. `cleanup` wouldn't
  // remove it, because it wasn't rendered by the testing library.
  dialog.remove()
  expect(place().state).toEqual({ query: 'lake' })
})

/**
 * With a single option, the query by role finds exactly one tab or radio button.
 */
const choices = { value: 'met', options: [{ value: 'met', label: 'The Met' }], onChange: () => {} }
test.each([
  ['tab', <Tabs label="Source" {...choices} />],
  ['radio', <Segments label="Source" {...choices} />],
])(
  'Alt and an arrow key also go back while a %s has the focus, which uses the arrow keys itself',
  (role, control) => {
    const { place } = openTestWindow(
      <>
        <HistoryButtons />
        <Searches />
        {control}
      </>,
    )
    for (const name of ['boats', 'lake']) fireEvent.click(screen.getByRole('button', { name }))
    // The shortcut skips events whose default was prevented, so this also requires that the
    // control leaves Alt with an arrow key alone.
    fireEvent.keyDown(screen.getByRole(role), { key: 'ArrowLeft', altKey: true })
    expect(place().state).toEqual({ query: 'boats' })
  },
)
