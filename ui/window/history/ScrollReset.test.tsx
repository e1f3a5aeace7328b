// @vitest-environment jsdom
import { act, cleanup, render } from '@testing-library/react'
import { MemoryRouter, useNavigate, type NavigateFunction } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ScrollReset } from './ScrollReset'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  localStorage.clear()
})

let navigate: NavigateFunction

function Steering() {
  navigate = useNavigate()
  return null
}

/** Opens a screen in a content area that can be scrolled by `room.height` pixels. */
function open(place: { pathname: string; state?: unknown }, room = { height: 1000 }): HTMLElement {
  const content = Object.assign(document.createElement('main'), { className: 'main-content' })
  content.scrollTo = (_left, top = 0) => void (content.scrollTop = Math.min(Number(top), room.height))
  document.body.replaceChildren(content)
  render(
    <MemoryRouter initialEntries={[place]}>
      <ScrollReset />
      <Steering />
    </MemoryRouter>,
  )
  return content
}

const nextFrames = () => vi.advanceTimersByTimeAsync(100)

test.each([
  ['a new screen stays at its top', null, 0],
  ['a screen that opens at a section stays there', { section: 'ai-assistants' }, 250],
])('%s', async (_, state, expected) => {
  const content = open({ pathname: '/settings', state })
  content.scrollTop = 250
  await nextFrames()
  expect(content.scrollTop).toBe(expected)
})

test('"Go back" shows a list where the user has left it, even if the list loads again page by page', async () => {
  const room = { height: 1000 }
  const content = open({ pathname: '/artists' }, room)
  await nextFrames()
  content.scrollTop = 600
  content.dispatchEvent(new Event('scroll'))
  await act(() => navigate('/artists/ilse-vormann'))
  expect(content.scrollTop).toBe(0)

  await act(() => navigate(-1))
  await nextFrames()
  // The old content disappears, and the new one is loaded.
  room.height = 0
  for (let page = 0; page < 4; page++) {
    await vi.advanceTimersByTimeAsync(1500)
    room.height += 200
  }
  await nextFrames()
  expect(content.scrollTop).toBe(600)

  window.dispatchEvent(new Event('wheel'))
  content.scrollTop = 100
  await nextFrames()
  expect(content.scrollTop).toBe(100)
})

test('a list is where the user has left it after the window was closed, even if it was closed again while loading', async () => {
  const openAndScroll = async (height: number, top?: number) => {
    cleanup()
    const content = open({ pathname: '/search' }, { height })
    await nextFrames()
    if (top) content.scrollTop = top
    content.dispatchEvent(new Event('scroll'))
    return content.scrollTop
  }
  await openAndScroll(1000, 600)
  expect(await openAndScroll(200)).toBe(200)
  expect(await openAndScroll(1000)).toBe(600)
})
