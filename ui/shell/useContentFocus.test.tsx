// @vitest-environment jsdom
import { useRef, useState, type ReactNode } from 'react'
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test } from 'vitest'
import { screenScrollerMark } from '../window/history/ScrollReset'
import { useContentFocus } from './useContentFocus'

// Checks where the focus goes when a screen opens, is clicked, or loses its focused element.
// `Content` stands for the app's main area and passes its ref to the hook. The router wrapper is
// required, because the hook reads the location's key.
afterEach(cleanup)

function Content({ children }: { children: ReactNode }) {
  const content = useRef<HTMLElement>(null)
  useContentFocus(content)
  return (
    <main ref={content} className="main-content">
      {children}
    </main>
  )
}

test('a screen gets the focus when it opens, and loses it when the user clicks into it', async () => {
  render(<Content>TV Status</Content>, { wrapper: MemoryRouter })
  expect(document.activeElement).toBe(screen.getByRole('main'))
  await userEvent.click(screen.getByText('TV Status'))
  expect(document.activeElement).toBe(document.body)
  // The clicked element is still in the page, so the key must not bring the focus back to the
  // whole screen.
  await userEvent.keyboard('{PageDown}')
  expect(document.activeElement).toBe(document.body)
})

test('keys scroll the screen after the clicked button has disappeared', async () => {
  const Question = () => {
    const [isOpen, setOpen] = useState(true)
    return isOpen && <button onClick={() => setOpen(false)}>Not now</button>
  }
  render(
    <>
      <Content>Popular</Content>
      <Question />
    </>,
    { wrapper: MemoryRouter },
  )
  // The click removes the button, so the focus falls to the body and the element pressed last is
  // no longer connected. Only both together let the next key focus the screen.
  await userEvent.click(screen.getByRole('button'))
  expect(document.activeElement).toBe(document.body)
  await userEvent.keyboard('{PageDown}')
  expect(document.activeElement).toBe(screen.getByRole('main'))
})

test("keys scroll a TV's art, although the rest of its screen stays in place", async () => {
  const art = (
    <div tabIndex={-1} {...screenScrollerMark}>
      Art
    </div>
  )
  render(<Content>{art}</Content>, { wrapper: MemoryRouter })
  // The main element has the focus from opening, and the key hands it on to the marked scroller
  // inside.
  await userEvent.keyboard('{PageDown}')
  expect(document.activeElement).toBe(screen.getByText('Art'))
})
