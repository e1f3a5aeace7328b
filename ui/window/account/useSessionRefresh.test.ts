// @vitest-environment jsdom
import { renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useSessionRefresh } from './useSessionRefresh'

/**
 * Checks when the hook renews an access token: by timer, on return to the window, after a renewal
 * elsewhere and after the computer slept. A fake token source holds one expiry time, which its
 * `refreshToken` mock moves to an hour ahead. Fake timers drive both the clock and the waiting, so
 * hours pass at once.
 */
const minute = 60_000

function session(minutesLeft: number | null) {
  let expiry = minutesLeft === null ? null : Date.now() + minutesLeft * minute
  const tokens = {
    getTokenExpiry: () => expiry,
    // The margin is in milliseconds: with 4 minutes left, a margin of 5 minutes already counts as
    // expired.
    isTokenExpired: (margin: number) => expiry !== null && expiry - margin <= Date.now(),
    refreshToken: vi.fn(() => {
      expiry = Date.now() + 60 * minute
      return Promise.resolve()
    }),
  }
  const hook = renderHook(({ user }) => useSessionRefresh(user, tokens), {
    initialProps: { user: 'anna' } as { user?: string },
  })
  return { ...tokens, ...hook }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// The last number is the minute of the first renewal: 5 minutes before expiry, but after 360
// minutes at the latest and 1 at the earliest. Each renewal gives 60 minutes, so the next follows
// 55 later.
test.each([
  ['an hour', 60, 55],
  ['ten hours', 600, 360],
  ['nothing', -600, 1],
])('a token that has %s left is renewed in time', async (_, left, after) => {
  const { refreshToken, unmount } = session(left)
  await vi.advanceTimersByTimeAsync(after * minute - 1)
  expect(refreshToken).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(refreshToken).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(55 * minute)
  expect(refreshToken).toHaveBeenCalledTimes(2)
  unmount()
})

test('a token without an expiry time isn’t renewed', async () => {
  const { refreshToken, unmount } = session(null)
  await vi.advanceTimersByTimeAsync(1000 * minute)
  window.dispatchEvent(new Event('focus'))
  expect(refreshToken).not.toHaveBeenCalled()
  unmount()
})

test('returning to the window renews a token that expires soon, but not after a sign-out', async () => {
  const { refreshToken, rerender, unmount } = session(4)
  window.dispatchEvent(new Event('focus'))
  expect(refreshToken).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(0)
  // Without a user, neither the timer nor the focus event may renew, though the token runs out
  // after 60 of the 600 minutes.
  rerender({})
  await vi.advanceTimersByTimeAsync(600 * minute)
  window.dispatchEvent(new Event('focus'))
  expect(refreshToken).toHaveBeenCalledOnce()
  unmount()
})

test('the timer starts again when the token was renewed elsewhere', async () => {
  const tokens = session(10)
  await vi.advanceTimersByTimeAsync(4 * minute)
  await tokens.refreshToken()
  window.dispatchEvent(new Event('auth:session-refreshed'))
  // The renewal at minute 4 moves the expiry to 64, so the next is due at 59. This stops at 58,
  // and the one call is the test's own.
  await vi.advanceTimersByTimeAsync(54 * minute)
  expect(tokens.refreshToken).toHaveBeenCalledOnce()
  tokens.unmount()
})

test('a token that has expired while the computer slept is renewed within a minute, without the user', async () => {
  const { refreshToken, unmount } = session(60)
  await vi.advanceTimersByTimeAsync(minute)
  // This moves the clock but fires no timers. The renewal planned for minute 55 is still 54
  // minutes of timer time away, so it can't be what renews the token.
  vi.setSystemTime(Date.now() + 480 * minute)
  await vi.advanceTimersByTimeAsync(minute)
  expect(refreshToken).toHaveBeenCalledOnce()
  unmount()
})
