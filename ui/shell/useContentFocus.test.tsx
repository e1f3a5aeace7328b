// @vitest-environment jsdom
import { useRef } from 'react'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter } from 'react-router'
import { expect, test } from 'vitest'
import { useContentFocus } from './useContentFocus'

test('a screen that opens gets the focus, but not from a click into one of its parts', async () => {
  const Content = () => {
    const content = useRef<HTMLElement>(null)
    useContentFocus(content)
    return <main ref={content}>TV Status</main>
  }
  render(<Content />, { wrapper: MemoryRouter })
  expect(document.activeElement).toBe(screen.getByRole('main'))
  await userEvent.click(screen.getByText('TV Status'))
  expect(document.activeElement).toBe(document.body)
})
