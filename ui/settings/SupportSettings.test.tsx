// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { openTestWindow } from '../testWindow'
import { SupportSettings } from './SupportSettings'

afterEach(cleanup)

test('the diagnostic report contains the account’s email address, unless the user clears the field', async () => {
  const { store, callsTo } = openTestWindow(<SupportSettings />, {
    bridge: { diagnostics: { sendReport: () => ({ success: true }) as never } },
  })
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })))
  act(() => store.getActions().auth.setUser({ id: 'anna', email: 'anna@home.example' }))
  await press('Send Report')
  await press('Clear email')
  await press('Send Report')
  const emails = callsTo('diagnostics.sendReport').map(([report]) => (report as { email: string }).email)
  expect(emails).toEqual(['anna@home.example', ''])
})
