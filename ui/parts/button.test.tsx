// @vitest-environment jsdom
import { useState } from 'react'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { Button } from './Button'

test('a busy button keeps the focus and doesn’t send its form a second time', async () => {
  const user = userEvent.setup()
  const onSubmit = vi.fn()
  function Form() {
    const [isBusy, setBusy] = useState(false)
    return (
      <form
        onSubmit={(event) => {
          event.preventDefault()
          setBusy(true)
          onSubmit()
        }}
      >
        <input aria-label="Name" />
        <Button type="submit" busy={isBusy} disabled={isBusy}>
          Save
        </Button>
      </form>
    )
  }
  render(<Form />)
  await user.type(screen.getByLabelText('Name'), 'Summer')
  await user.tab()
  // The first Enter submits and makes the button busy. The second one reaches the same button,
  // because it still has the focus, and must not submit again.
  await user.keyboard('{Enter}{Enter}')
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Save' }))
  // Enter in a text field submits a form without a click on its button by the user, so this second
  // way must be blocked too while the button is busy.
  await user.type(screen.getByLabelText('Name'), '{Enter}')
  expect(onSubmit).toHaveBeenCalledOnce()
})
