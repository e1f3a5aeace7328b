// @vitest-environment jsdom
import toast from 'react-hot-toast'
import { afterEach, expect, test, vi } from 'vitest'
import { createFakeBridge } from '../../../shared/bridge/fake'
import type { TvConnectionState } from '../../../shared/bridge/tv'
import { installTestBridge } from '../../bridge'
import { connectTvOrShowDialogAndThrow } from './connectTvOrShowDialogAndThrow'

const tv = { ip: '10.0.0.1', deviceKey: 'hall', name: 'Hall' }

afterEach(() => void vi.useRealTimers())

test.each<[TvConnectionState, number]>([
  ['pre-check', 1],
  ['awaiting_authorization', 0],
])('while a slow TV is in the state "%s", %d messages say that it doesn’t answer', async (state, count) => {
  vi.useFakeTimers()
  const explained = vi.spyOn(toast, 'loading').mockClear()
  const dismissed = vi.spyOn(toast, 'dismiss').mockClear()
  let connect = () => {}
  const reach = () => new Promise<void>((resolve) => (connect = resolve))
  const getStatus = () => [{ tvKey: 'hall', state }]
  installTestBridge(createFakeBridge({ tvConnection: { reach }, walls: { getStatus } }).bridge)

  const reached = connectTvOrShowDialogAndThrow(tv)
  await vi.advanceTimersByTimeAsync(5999)
  expect(explained).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(explained).toHaveBeenCalledTimes(count)
  connect()
  await reached
  expect(dismissed).toHaveBeenCalledOnce()
})

test('the host hears that the user has stopped waiting, but only while the TV is connecting', async () => {
  let connect = () => {}
  const reach = () => new Promise<void>((resolve) => (connect = resolve))
  const fake = createFakeBridge({ tvConnection: { reach, stopWaiting: () => {} } })
  installTestBridge(fake.bridge)
  for (const stops of [false, true]) {
    const leaving = new AbortController()
    const reached = connectTvOrShowDialogAndThrow(tv, { signal: leaving.signal }).then(
      () => 'connected',
      () => 'stopped',
    )
    if (stops) leaving.abort()
    else connect()
    expect(await reached).toBe(stops ? 'stopped' : 'connected')
    leaving.abort()
    expect(fake.callsTo('tvConnection.stopWaiting')).toHaveLength(stops ? 1 : 0)
  }
})
