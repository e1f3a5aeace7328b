// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { refreshOnReturnUntilDone } from './refreshOnReturnUntilDone'

// The fake timers replace `Date` too, so advancing them also moves the clock by which pauses and
// the minute are measured.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a second return within a minute asks when the minute is over, and moving the mouse after a pause is a return', async () => {
  const refresh = vi.fn(() => Promise.resolve(true))
  const stop = refreshOnReturnUntilDone(refresh)
  const after = async (seconds: number, event: string) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    window.dispatchEvent(new Event(event))
    return refresh.mock.calls.length
  }
  // Five seconds are less than the 15-second pause, so this movement is continued use and not a
  // return.
  expect(await after(5, 'pointermove')).toBe(0)
  expect(await after(0, 'focus')).toBe(1)
  // The refresh ran at 5 s, so this focus at 55 s is postponed by 10 s, and the timer makes the
  // second call at 65 s.
  expect(await after(50, 'focus')).toBe(1)
  expect(await after(10, 'pointermove')).toBe(2)
  // Two minutes of steady use bring no refresh, because each gap of 10 s is too short to be a
  // pause.
  for (let moves = 0; moves < 12; moves += 1) expect(await after(10, 'pointermove')).toBe(2)
  expect(await after(20, 'pointermove')).toBe(3)
  // This return comes within the minute and leaves a timer behind, which `stop` must clear.
  expect(await after(20, 'pointermove')).toBe(3)
  stop()
  expect(await after(70, 'focus')).toBe(3)
})

test('a refresh that fails is repeated until it succeeds, at once when the network is back', async () => {
  const refresh = vi.fn(() => Promise.resolve(refresh.mock.calls.length === 3))
  const stop = refreshOnReturnUntilDone(refresh)
  window.dispatchEvent(new Event('focus'))
  await vi.advanceTimersByTimeAsync(30_000)
  expect(refresh).toHaveBeenCalledTimes(2)
  window.dispatchEvent(new Event('online'))
  await vi.advanceTimersByTimeAsync(300_000)
  expect(refresh).toHaveBeenCalledTimes(3)
  stop()
})

test('a failed refresh isn’t repeated while the window is hidden, but at the next return, however soon', async () => {
  const refresh = vi.fn(() => Promise.resolve(false))
  const stop = refreshOnReturnUntilDone(refresh)
  const hide = vi.spyOn(document, 'hidden', 'get')
  window.dispatchEvent(new Event('focus'))
  hide.mockReturnValue(true)
  await vi.advanceTimersByTimeAsync(40_000)
  expect(refresh).toHaveBeenCalledTimes(1)
  // The retry that came due while hidden has reset the time of the last refresh, so this return at
  // 40 s needn't wait for the minute.
  hide.mockReturnValue(false)
  document.dispatchEvent(new Event('visibilitychange'))
  expect(refresh).toHaveBeenCalledTimes(2)
  stop()
})
