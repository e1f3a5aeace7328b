// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { TooltipLayer, tooltipAttributes } from './TooltipLayer'

afterEach(cleanup)

test('a control that gets the focus shows its tooltip only if a key moved the focus there', () => {
  render(
    <>
      <button {...tooltipAttributes('Change the crop or add a mat')}>Adjust</button>
      <TooltipLayer />
    </>,
  )
  const button = screen.getByRole('button')
  // The button gets the focus without a key press, as when a dialog opens.
  fireEvent.focusIn(button)
  expect(screen.queryByRole('tooltip')).toBeNull()
  fireEvent.focusIn(document.body)
  fireEvent.keyDown(document.body, { key: 'Tab' })
  fireEvent.focusIn(button)
  return screen.findByText('Change the crop or add a mat')
})

test('a control that comes under the resting pointer after a click shows its tooltip only when the pointer moves', async () => {
  render(
    <>
      <button {...tooltipAttributes('Change the crop or add a mat')}>Adjust</button>
      <TooltipLayer />
    </>,
  )
  const button = screen.getByRole('button')
  const here = { screenX: 5, screenY: 5 }
  fireEvent.pointerDown(document.body, here)
  fireEvent.pointerOver(button, here)
  await new Promise((resolve) => setTimeout(resolve, 600))
  expect(screen.queryByRole('tooltip')).toBeNull()
  fireEvent.pointerMove(button, { screenX: 6, screenY: 5 })
  await screen.findByText('Change the crop or add a mat')
})
