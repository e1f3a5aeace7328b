// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import { cleanup } from '@testing-library/react'
import { openTestWindow } from '../testWindow'
import { useConnectTvsOnReturn } from './useConnectTvsOnReturn'

// Mounts the hook in a test window that records calls to the host, and checks under a faked clock
// that it asks once at mounting and again on a focus event.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('TVs that were switched on while the user was away are connected at their return, and none is woken', async () => {
  vi.useFakeTimers()
  const Window = () => {
    useConnectTvsOnReturn()
    return null
  }
  const { callsTo } = openTestWindow(<Window />)
  expect(callsTo('walls.retryOffline')).toEqual([[]])
  // Ten minutes without a focus event must add no call, so the hook has no timer of its own.
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect(callsTo('walls.retryOffline')).toHaveLength(1)
  window.dispatchEvent(new Event('focus'))
  expect(callsTo('walls.retryOffline')).toEqual([[], []])
})
