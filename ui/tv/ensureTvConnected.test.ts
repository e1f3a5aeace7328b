// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge } from '../../shared/bridge/fake'
import type { TvConnectionState, TvConnectionStatus } from '../../shared/bridge/tv'
import { installBridge } from '../bridge'
import { isConnectionInUse, withConnectionInUse } from './connectionInUse'
import { ensureTvConnected } from './ensureTvConnected'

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
})

/** Answers of `getStatus` in turn, the last one for good. */
function host(...states: TvConnectionStatus[]) {
  const fake = createFakeBridge({
    tvConnection: {
      getStatus: () => (states.length > 1 ? states.shift()! : states[0]!),
      connect: () => ({ success: true }),
    },
  })
  installBridge(fake.bridge)
  return fake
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

test('the connection is in use until the last of several works has ended, also badly', async () => {
  let finish = () => {}
  const long = withConnectionInUse(() => new Promise<void>((resolve) => (finish = resolve)))
  await expect(withConnectionInUse(() => Promise.reject(new Error('No')))).rejects.toThrow('No')
  expect(isConnectionInUse()).toBe(true)
  finish()
  await long
  expect(isConnectionInUse()).toBe(false)
})
