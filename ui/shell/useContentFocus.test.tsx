// @vitest-environment jsdom
import { useRef } from 'react'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter } from 'react-router'
import { expect, test } from 'vitest'
import { useContentFocus } from './useContentFocus'

test('a screen gets the focus when it opens, and loses it when the user clicks into it', async () => {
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
