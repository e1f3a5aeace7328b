// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { Tooltip, tooltip } from './Tooltip'

afterEach(cleanup)

test('a control that gets the focus shows its tooltip only if a key moved the focus there', () => {
  render(
    <>
      <button {...tooltip('Change the crop or add a mat')}>Adjust</button>
      <Tooltip />
    </>,
  )
  const button = screen.getByRole('button')
  // A dialog does this when it opens.
  fireEvent.focusIn(button)
  expect(screen.queryByRole('tooltip')).toBeNull()
  fireEvent.focusIn(document.body)
  fireEvent.keyDown(document.body, { key: 'Tab' })
  fireEvent.focusIn(button)
  return screen.findByText('Change the crop or add a mat')
})
