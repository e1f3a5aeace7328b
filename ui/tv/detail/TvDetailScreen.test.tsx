// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { Route, Routes } from 'react-router'
import { afterEach, expect, test } from 'vitest'
import type { TvConnectionState } from '../../../shared/bridge/tv'
import { openTestWindow } from '../../testWindow'
import { TvDetailScreen } from './TvDetailScreen'

const salon = { ip: '10.0.0.1', deviceKey: 'salon', name: 'Salon' }
const hall = { ip: '10.0.0.2', deviceKey: 'hall', name: 'Hall' }

afterEach(cleanup)

test('the details of a TV offer to connect it while another TV is the connected one', async () => {
  let refuse = (_error: Error) => {}
  const { fire, callsTo } = openTestWindow(
    <Routes>
      <Route path="/tv/:tvKey/details" element={<TvDetailScreen />} />
    </Routes>,
    {
      at: '/tv/salon/details',
      bridge: {
        tvConnection: {
          getStatus: () => ({ state: 'authorized', ip: hall.ip, tvKey: 'hall', tvName: 'Hall' }),
          connect: () => new Promise((_, reject) => (refuse = reject)),
        },
        tvArt: { getCurrentArt: () => ({ content_id: 'MY_F0001' }) as never, getThumbnail: () => null },
        tvArtSettings: {
          getArtmodeSettings: () => ({}),
          getSlideshowStatus: () => ({}),
        },
      },
      prepare: (store) => store.getActions().tvManagement.setSelectedTVs([salon, hall]),
    },
  )
  const tell = (state: TvConnectionState) =>
    act(async () => fire('tvConnection.onConnectionChange', { state, tv: salon, tvKey: 'salon' }))
  const press = (name: string) => act(async () => fireEvent.click(screen.getByRole('button', { name })))
  await act(async () => {})
  expect(screen.getByText('Click Connect to load the current artwork.')).toBeTruthy()

  await press('Connect')
  expect(screen.getByRole('button', { name: 'Connecting' })).toBeTruthy()
  await tell('awaiting_authorization')
  expect(screen.getByRole('button', { name: 'Awaiting' })).toBeTruthy()
  await tell('error')
  await act(async () => refuse(new Error('Denied')))
  await press('Connect')

  await tell('authorized')
  expect(screen.getByRole('button', { name: 'Disconnect' })).toBeTruthy()
  expect(callsTo('tvArt.getCurrentArt')).toMatchObject([[salon]])
  expect(callsTo('tvArtSettings.getArtmodeSettings')).toMatchObject([[salon]])
})
