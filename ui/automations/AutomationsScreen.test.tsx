// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { Schedule } from '../../shared/bridge/automations'
import { openTestWindow } from '../window/testWindow'
import { AutomationsScreen } from './AutomationsScreen'

afterEach(cleanup)

const dim = (name: string) =>
  ({
    id: name,
    name,
    enabled: true,
    runType: 'manual',
    action: { type: 'set-brightness', params: { value: 2 } },
  }) as Schedule

test('when one of two running automations ends, the other one is still shown as running', async () => {
  const ending = new Map<string, () => void>()
  openTestWindow(<AutomationsScreen />, {
    bridge: {
      collections: { getSummaries: () => [] },
      scheduler: {
        getSchedules: () => [dim('Evening'), dim('Night')],
        runNow: (id) => new Promise((resolve) => ending.set(id, () => resolve(undefined as never))),
      },
    },
    prepare: (store) => store.getActions().auth.setResolvedSession(true),
  })
  const cardOf = (name: string) => screen.getByText(name).closest('article')!
  await screen.findByText('Evening')
  for (const name of ['Evening', 'Night']) {
    fireEvent.click(within(cardOf(name)).getByLabelText('Automation actions'))
    fireEvent.click(await screen.findByText('Run Now'))
  }
  await act(async () => ending.get('Evening')!())
  expect(within(cardOf('Evening')).queryByText('Running...')).toBeNull()
  expect(within(cardOf('Night')).getByText('Running...')).toBeTruthy()
})
