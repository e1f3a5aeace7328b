// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { openTestWindow } from '../testWindow'
import { TvConnectionSettings } from './TvConnectionSettings'

afterEach(cleanup)

test('a user who was told to add a TV in Settings can do so there', async () => {
  const { store } = openTestWindow(<TvConnectionSettings />, {
    bridge: {
      settings: {
        get: () => ({ tv: { selectedTVs: [] } }) as never,
        updateTvPreferences: () => null as never,
      },
      tvDiscovery: { discoverByIP: (ip) => ({ ip, name: 'Frame' }) as never },
    },
  })
  fireEvent.click(screen.getByRole('button', { name: 'Add TV' }))
  fireEvent.click(await screen.findByText('Manual IP'))
  fireEvent.change(screen.getByLabelText('IP Address'), { target: { value: '192.168.1.20' } })
  fireEvent.click(screen.getByRole('button', { name: 'Connect' }))
  fireEvent.change(await screen.findByLabelText('TV Name'), { target: { value: 'Hall' } })
  fireEvent.click(screen.getAllByRole('button', { name: 'Add TV' }).at(-1)!)
  await screen.findByText('Hall')
  expect(store.getState().tvManagement.selectedTVs).toMatchObject([{ ip: '192.168.1.20' }])
})
