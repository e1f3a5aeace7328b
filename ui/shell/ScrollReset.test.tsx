// @vitest-environment jsdom
import { cleanup, render } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test } from 'vitest'
import { ScrollReset } from './ScrollReset'

afterEach(cleanup)

test.each([
  ['a new screen stays at its top', null, 0],
  ['a screen that opens at a section stays there', { section: 'ai-assistants' }, 250],
])('%s', async (_, state, expected) => {
  const content = Object.assign(document.createElement('main'), { className: 'main-content' })
  // jsdom does no layout, so this replacement just stores the requested top where the test can
  // read it.
  content.scrollTo = (_left, top = 0) => void (content.scrollTop = Number(top))
  document.body.replaceChildren(content)
  render(
    <MemoryRouter initialEntries={[{ pathname: '/settings', state }]}>
      <ScrollReset />
    </MemoryRouter>,
  )
  // Imitates a scroll that happens after mounting. Without a section, the reset must still bring
  // 250 back to 0 within the wait; with one, 250 must survive.
  content.scrollTop = 250
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(content.scrollTop).toBe(expected)
})
