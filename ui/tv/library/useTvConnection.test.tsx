// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge } from '../../../shared/bridge/fake'
import type { TvConnectionState } from '../../../shared/bridge/tv'
import { installBridge } from '../../bridge'
import { withConnectionInUse } from '../connectionInUse'
import { useTvConnection } from './useTvConnection'

/**
 * The device key equals the tvKey that the fake pool reports, which is how the hook finds the
 * pool's state for this TV.
 */
const here = { ip: '10.0.0.1', deviceKey: 'here' }
const there = { ip: '10.0.0.2', deviceKey: 'there' }

/** A host whose main connection is on another TV, while the pool reaches this one. */
function open({ connects = true, inUse = false } = {}) {
  const fake = createFakeBridge({
    tvConnection: {
      getStatus: () => ({
        state: 'authorized',
        ip: there.ip,
        tvKey: null,
        tvName: null,
        inUse,
        neededFor: null,
      }),
      // Answers the call but fires no event. A test has to report the new connection state itself,
      // through main.
      connect: () => {
        if (!connects) throw new Error('Asleep')
        return { success: true }
      },
    },
    walls: {
      getStatus: () => [{ tvKey: 'here', state: 'authorized', orientation: null }],
      retryOffline: () => {},
    },
  })
  installBridge(fake.bridge)
  const { result } = renderHook(() => useTvConnection(here.ip, here))
  // Plays the host's event about its main connection. Unless told otherwise it also says that the
  // host is no longer working with it.
  const main = (tv: typeof here, state: TvConnectionState, isInUse = false) =>
    act(() => fake.fire('tvConnection.onConnectionChange', { state, tv, tvKey: null, inUse: isInUse }))
  return { result, main, ...fake, connects: () => fake.callsTo('tvConnection.connect').length }
}

/**
 * Even a wait of 0 ms matters: it lets the answers about the status arrive and runs the first
 * attempt, whose timer has no delay.
 */
const wait = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))

beforeEach(() => {
  vi.useFakeTimers()
  // Failed attempts are logged by the hook, which would clutter the output here.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
// Unmounting comes first, so that the hook clears its timer while the fake clock that made it is
// still in place.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('the connection comes to an open screen by itself', async () => {
  const { result, main, connects, callsTo } = open()
  await wait()
  expect(result.current).toMatchObject({ state: 'connecting', isUsable: false })
  expect(callsTo('tvConnection.connect')).toEqual([[here, null, { byItself: true }]])
  main(here, 'authorized')
  expect(result.current).toMatchObject({ state: 'authorized', isUsable: true, isConnecting: false })
  // Once the main connection is on this TV, no further attempt may follow, however long the screen
  // stays open.
  await wait(20_000)
  expect(connects()).toBe(1)
})

test('three attempts that fail end in an offer to connect', async () => {
  const { result, main, fire, connects } = open({ connects: false })
  await wait()
  expect(connects()).toBe(1)
  // One millisecond short of the pause of 5000 ms between attempts, so there must still be just
  // one.
  await wait(4999)
  expect(connects()).toBe(1)
  // The second and third attempts follow, and then the count stays at 3 because three failures end
  // the automatic attempts.
  for (const attempts of [2, 3, 3]) {
    await wait(5001)
    expect(connects()).toBe(attempts)
  }
  expect(result.current).toMatchObject({ state: 'disconnected', isConnecting: false })

  // A person isn't bound by that limit, so this makes a fourth attempt.
  await act(() => result.current.connectNow())
  expect(connects()).toBe(4)
  main(here, 'connecting')
  expect(result.current.isConnecting).toBe(true)

  main(there, 'authorized')
  // A change of the pool's state sets the failures back to zero. That is why a fifth attempt comes
  // by itself after the hook had given up.
  act(() => fire('walls.onTvState', { tvKey: 'here', state: 'connecting' }))
  act(() => fire('walls.onTvState', { tvKey: 'here', state: 'authorized' }))
  await wait(5000)
  expect(connects()).toBe(5)
})

test('a TV that opens the channel and then refuses is not asked for ever', async () => {
  const { main, connects } = open()
  // Here connect succeeds, so the failure is only seen when the state turns to "error" afterwards.
  // Each refusal counts once, and after the third no attempt is made.
  for (const attempts of [1, 2, 3, 3]) {
    await wait(5000)
    expect(connects()).toBe(attempts)
    main(here, 'awaiting_authorization')
    main(here, 'error')
  }
})

test('whoever works with the connection keeps it, in the host or in this page', async () => {
  const { result, main, connects } = open({ inUse: true })
  await wait(60_000)
  expect(connects()).toBe(0)
  expect(result.current).toMatchObject({ state: 'connecting', isWaitingForOthers: true })

  let finish = () => {}
  // Now the page itself holds the connection, while the event below says that the host has
  // finished. No attempt may start until the promise resolves.
  const sending = withConnectionInUse(() => new Promise<void>((resolve) => (finish = resolve)))
  main(there, 'authorized')
  await wait(60_000)
  expect(connects()).toBe(0)
  finish()
  await act(() => sending)
  await wait()
  expect(connects()).toBe(1)
})

test('a person may connect at any time', async () => {
  const { result, callsTo } = open({ inUse: true })
  await wait()
  await act(() => result.current.connectNow())
  // No options are passed, unlike the automatic attempts with byItself, and the call goes out
  // although the host reports the connection as in use.
  expect(callsTo('tvConnection.connect')).toEqual([[here, null, undefined]])
})
