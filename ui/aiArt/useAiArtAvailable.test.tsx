// @vitest-environment jsdom
import { act, cleanup, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { RequestFailure } from '../window/requestFailure'
import { openTestWindow } from '../testWindow'
import { aiArtApi, type AiOptions } from './aiArtApi'
import { useAiArtAvailable } from './useAiArtAvailable'

afterEach(() => {
  cleanup()
  localStorage.clear()
  vi.restoreAllMocks()
})

const Offer = () => (useAiArtAvailable() ? 'offered' : 'not offered')
const refusal = new RequestFailure('Not found', 'GET', '/', 404)
const offline = new RequestFailure('Offline', 'GET', '/')
const serverError = new RequestFailure('Bad gateway', 'GET', '/', 502)
const unauthorized = new RequestFailure('Unauthorized', 'GET', '/', 401)
const hotelPage = new RequestFailure('Not found', 'GET', '/', 404, '<!doctype html>')

test.each([
  ['without a network', offline],
  ['while the server was restarting', serverError],
  ['with an expired token that couldn’t be renewed yet', unauthorized],
  ['in a hotel’s network before its login', hotelPage],
])('a window that opened %s asks the server again', async (_, failure) => {
  const ask = vi.spyOn(aiArtApi, 'getOptions').mockRejectedValueOnce(failure)
  openTestWindow(<Offer />, { prepare: (store) => store.getActions().auth.setUser({ id: 'ada' } as never) })
  await act(async () => {})
  expect(screen.getByText('not offered')).toBeTruthy()
  ask.mockResolvedValueOnce({} as AiOptions)
  window.dispatchEvent(new Event('online'))
  await waitFor(() => screen.getByText('offered'))
})

test('a server that offers AI art only to signed-in users is asked again after the sign-in, and not before', async () => {
  localStorage.setItem('aiArtAvailable', 'true')
  const ask = vi.spyOn(aiArtApi, 'getOptions').mockRejectedValueOnce(unauthorized)
  const { store } = openTestWindow(<Offer />)
  await act(async () => {})
  expect(screen.getByText('not offered')).toBeTruthy()
  ask.mockResolvedValue({} as AiOptions)
  await act(async () => window.dispatchEvent(new Event('online')))
  expect(ask).toHaveBeenCalledTimes(1)
  await act(async () => store.getActions().auth.setUser({ id: 'ada' } as never))
  expect(screen.getByText('offered')).toBeTruthy()
})

test('AI art stays available while the server is asked again, and disappears when it refuses', async () => {
  const ask = vi.spyOn(aiArtApi, 'getOptions').mockResolvedValueOnce({} as AiOptions)
  const { store } = openTestWindow(<Offer />)
  await waitFor(() => screen.getByText('offered'))
  let refuse = () => {}
  ask.mockReturnValueOnce(new Promise((_, reject) => (refuse = () => reject(refusal))))
  await act(async () => store.getActions().auth.setUser({ id: 'ada' } as never))
  expect(ask).toHaveBeenCalledTimes(2)
  expect(screen.getByText('offered')).toBeTruthy()
  await act(async () => refuse())
  expect(screen.getByText('not offered')).toBeTruthy()
})

test('after a restart, AI art is there at once if the server offered it before', async () => {
  vi.spyOn(aiArtApi, 'getOptions')
    .mockResolvedValueOnce({} as AiOptions)
    .mockReturnValue(new Promise(() => {}))
  openTestWindow(<Offer />)
  await waitFor(() => screen.getByText('offered'))
  cleanup()
  openTestWindow(<Offer />)
  expect(screen.getByText('offered')).toBeTruthy()
})
