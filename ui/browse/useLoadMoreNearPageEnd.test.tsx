// @vitest-environment jsdom
import { cleanup, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useLoadMoreNearPageEnd } from './useLoadMoreNearPageEnd'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('a list loads its next page in time, and a failed page again after a pause', () => {
  const load = vi.fn()
  const List = ({ hasFailed = false }) => {
    useLoadMoreNearPageEnd(load, { isDisabled: false, pausesBeforeRetry: hasFailed })
    return null
  }
  const screen = (list: React.ReactNode) => <main className="main-content">{list}</main>
  const { container, rerender } = render(screen(<List />))
  const main = container.querySelector('main')!
  Object.defineProperties(main, { clientHeight: { value: 800 }, scrollHeight: { value: 5000 } })
  const scrollTo = (top: number) => {
    main.scrollTop = top
    main.dispatchEvent(new Event('scroll'))
  }

  scrollTo(3000)
  vi.advanceTimersByTime(5_000)
  expect(load).not.toHaveBeenCalled()
  scrollTo(3300)
  expect(load).toHaveBeenCalledOnce()

  rerender(screen(<List hasFailed />))
  scrollTo(4200)
  vi.advanceTimersByTime(5_000)
  expect(load).toHaveBeenCalledOnce()
  vi.advanceTimersByTime(5_000)
  expect(load).toHaveBeenCalledTimes(2)
})
