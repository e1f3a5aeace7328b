// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge } from '../../shared/bridge/fake'
import type { TvConnectionState, TvConnectionStatus } from '../../shared/bridge/tv'
import { installBridge } from '../bridge'
import { appStore } from '../window/store/appStore'
import { isConnectionInUse, withConnectionInUse } from './connectionInUse'
import { ensureTvConnected, whileConnectedTo } from './ensureTvConnected'

const tvs = [
  { ip: '10.0.0.1', name: 'Hallway' },
  { ip: '10.0.0.2', name: 'Kitchen' },
]
const status = (state: TvConnectionState, ip: string | null): TvConnectionStatus => ({
  state,
  ip,
  tvKey: ip,
  tvName: null,
  inUse: false,
  neededFor: null,
})

/** A host whose connection is in one state, and in another one once it was told to connect. */
function host(before: TvConnectionStatus, after = before) {
  const now = { ...before }
  const fake = createFakeBridge({
    tvConnection: {
      getStatus: () => ({ ...now }),
      connect: () => {
        Object.assign(now, after)
        return { success: true }
      },
    },
  })
  installBridge(fake.bridge)
  return { ...fake, now }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  localStorage.clear()
})

test.each([
  ['the remembered one', '"10.0.0.2"', '10.0.0.1', '10.0.0.2'],
  ['the connected one, when nobody saved the remembered one', '"10.0.0.7"', '10.0.0.2', '10.0.0.2'],
  ['the first one', '{damaged', null, '10.0.0.1'],
])('sends go to %s', async (_, remembered, connected, expected) => {
  localStorage.setItem('sendTargetTvIp', remembered)
  const { callsTo } = host(status('authorized', connected), status('authorized', expected))
  const ensured = ensureTvConnected(tvs)
  await vi.advanceTimersByTimeAsync(500)
  expect(await ensured).toEqual({ tv: tvs.find(({ ip }) => ip === expected) })
  expect(callsTo('tvConnection.connect')).toHaveLength(connected === expected ? 0 : 1)
})

test('without a TV nothing is tried', async () => {
  const { callsTo } = host(status('disconnected', null))
  const onConnecting = vi.fn()
  expect(await ensureTvConnected([], { onConnecting })).toEqual({ tv: null, error: 'no-tv' })
  expect(onConnecting).not.toHaveBeenCalled()
  expect(callsTo('tvConnection.connect')).toHaveLength(0)
})

test('only the approval of this very TV counts, and it is waited for 30 seconds', async () => {
  const { callsTo } = host(status('authorized', '10.0.0.2'))
  localStorage.setItem('sendTargetTvIp', '"10.0.0.1"')
  const onConnecting = vi.fn()
  const ensured = ensureTvConnected(tvs, { onConnecting })
  await vi.advanceTimersByTimeAsync(30_000)
  expect(await ensured).toEqual({ tv: tvs[0], error: 'connect-failed' })
  expect(onConnecting.mock.calls).toEqual([[tvs[0]]])

  const asked = callsTo('tvConnection.getStatus').length
  await vi.advanceTimersByTimeAsync(5000)
  expect(callsTo('tvConnection.getStatus')).toHaveLength(asked)
})

test('work on another TV is ended first, and sends to that TV go on meanwhile', async () => {
  const [hallway, kitchen] = tvs as [(typeof tvs)[0], (typeof tvs)[0]]
  const busy = { ...status('authorized', hallway.ip), tvName: 'Hallway', neededFor: 'new mats' }
  const { now, callsTo } = host(busy, status('authorized', kitchen.ip))
  const [onWaiting, onConnecting, done] = [vi.fn(), vi.fn(), vi.fn()]
  const toKitchen = whileConnectedTo(kitchen, async () => void done('kitchen'), { onWaiting, onConnecting })
  await vi.advanceTimersByTimeAsync(2000)
  await whileConnectedTo(hallway, async () => void done('hallway'))
  expect(onWaiting).toHaveBeenCalledWith('Waiting for new mats on Hallway...')
  expect([onConnecting.mock.calls, callsTo('tvConnection.connect')]).toEqual([[], []])

  now.neededFor = null
  await vi.advanceTimersByTimeAsync(1000)
  await toKitchen
  expect(onConnecting).toHaveBeenCalledOnce()
  expect(done.mock.calls).toEqual([['hallway'], ['kitchen']])
})

test('a connection that is taken while the TV asks its viewer is brought back', async () => {
  const { now, callsTo } = host(status('disconnected', null), status('awaiting_authorization', '10.0.0.1'))
  const ensured = ensureTvConnected(tvs)
  await vi.advanceTimersByTimeAsync(1000)
  Object.assign(now, status('authorized', '10.0.0.2'))
  await vi.advanceTimersByTimeAsync(1000)
  expect(callsTo('tvConnection.connect')).toHaveLength(2)
  now.state = 'authorized'
  await vi.advanceTimersByTimeAsync(1000)
  expect(await ensured).toEqual({ tv: tvs[0] })
})

test('a TV that turns out to have another address is reached there', async () => {
  const tv = { ip: '10.0.0.1', deviceKey: 'a device id' }
  const { callsTo } = host(status('disconnected', null), status('authorized', '10.0.0.2'))
  const ensured = ensureTvConnected([tv])
  await vi.advanceTimersByTimeAsync(100)
  // The host has told of the exchange.
  appStore.getActions().tvManagement.setSelectedTVs([{ ...tv, ip: '10.0.0.2' }])
  await vi.advanceTimersByTimeAsync(500)
  expect(await ensured).toMatchObject({ tv: { deviceKey: 'a device id' } })
  expect(callsTo('tvConnection.connect')).toHaveLength(1)
})

test('the connection is in use until the last of several works has ended, also badly', async () => {
  let finish = () => {}
  const long = withConnectionInUse(() => new Promise<void>((resolve) => (finish = resolve)))
  await expect(withConnectionInUse(() => Promise.reject(new Error('No')))).rejects.toThrow('No')
  expect(isConnectionInUse()).toBe(true)
  finish()
  await long
  expect(isConnectionInUse()).toBe(false)
})
