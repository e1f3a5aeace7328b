// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Toaster } from './Toaster'

/**
 * The mocked `document.hasFocus()` reads this at each call. Nothing resets it between tests, so a
 * test that moves the window behind must also bring it back.
 */
let isInFront = true
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(document, 'hasFocus').mockImplementation(() => isInFront)
})
afterEach(() => {
  cleanup()
  // The messages live in react-hot-toast's own store, so unmounting alone would leave them for the
  // next test.
  toast.remove()
  localStorage.clear()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function moveWindow(place: 'in front' | 'behind'): void {
  isInFront = place === 'in front'
  act(() => void window.dispatchEvent(new Event(isInFront ? 'focus' : 'blur')))
}
/** Advances the clock in two steps, because a message starts a second timer when it begins to disappear. */
async function pass(ms: number): Promise<void> {
  await act(() => vi.advanceTimersByTimeAsync(ms - 200))
  // Must be longer than the 180 ms of LEAVING_MS, so that a message dismissed in the first step is
  // gone after the second.
  await act(() => vi.advanceTimersByTimeAsync(200))
}
const isShown = (text: string) => screen.queryByText(text) !== null

test('messages stay until the user has come back and had time to read them', async () => {
  render(<Toaster />)
  act(() => void toast.success('Saved'))
  await pass(2500)
  expect(isShown('Saved')).toBe(false)

  act(() => void toast.success('Sent'))
  moveWindow('behind')
  act(() => void toast.error("3 images couldn't be sent"))
  await pass(3_600_000)
  moveWindow('in front')
  await pass(3000)
  act(() => void toast.success('Renamed'))
  await pass(2800)
  // Since the return, 3000 + 2800 = 5800 ms have passed, just less than the 6000 ms that missed
  // messages get. "Renamed" came after the return, so its normal duration applies.
  expect(['Sent', "3 images couldn't be sent", 'Renamed'].map(isShown)).toEqual([true, true, false])
  await pass(500)
  expect(['Sent', "3 images couldn't be sent"].map(isShown)).toEqual([false, false])
})

test('long messages stay until slow readers have read them', async () => {
  render(<Toaster />)
  const [short, long] = ['Automation deleted', "Saved Evening. One TV didn't answer, so it isn't in it."]
  act(() => void toast.success(short))
  act(() => void toast.success(long))
  await pass(5000)
  // Both are success messages with the same duration, so the difference comes from `readingMs`.
  expect([short, long].map(isShown)).toEqual([false, true])
  await pass(3000)
  expect(isShown(long)).toBe(false)
})

test('an error waits for a user who has left the computer with the window in front', async () => {
  render(<Toaster />)
  const moveMouse = () => act(() => void window.dispatchEvent(new Event('pointermove')))
  moveMouse()
  await pass(60_000)
  act(() => {
    toast.success('1 image sent')
    toast.error("4 images couldn't be sent")
  })
  await pass(3_600_000)
  // The window has kept the focus, which is enough for the success message to run out. The error
  // also needs an active user.
  expect(['1 image sent', "4 images couldn't be sent"].map(isShown)).toEqual([false, true])

  moveMouse()
  await pass(5000)
  expect(isShown("4 images couldn't be sent")).toBe(true)
  // 5000 + 1500 = 6500 ms is more than the 6000 ms of reading time plus 180 ms for disappearing.
  await pass(1500)
  expect(isShown("4 images couldn't be sent")).toBe(false)
})

test('the next page shows unread errors once', async () => {
  render(<Toaster />)
  moveWindow('behind')
  act(() => {
    toast.success('Sent')
    toast.error("The photo couldn't be saved", { id: 'save' })
    toast.error("The photo couldn't be sent")
    toast('These pictures follow as soon as the others are done.')
  })
  // The same id turns the stored error into a success message, so its card deletes the text from
  // the unread ones.
  act(() => void toast.success('Saved', { id: 'save' }))
  // When a real page ends, nothing is unmounted. Here, unmounting deletes the stored messages, so they are put back.
  const stored = { ...localStorage }
  cleanup()
  // Empties the library's store too. Otherwise the next page would show the old messages from
  // there instead of the stored ones.
  toast.remove()
  Object.assign(localStorage, stored)

  moveWindow('in front')
  const page = render(<Toaster />)
  await pass(200)
  expect(page.container.textContent).toBe("The photo couldn't be sent")
  await pass(6500)
  expect(page.container.textContent).toBe('')
  page.unmount()
  render(<Toaster />)
  // The error ran out in front of the user, which deleted it from the storage, so a third page
  // finds nothing to repeat.
  await pass(200)
  expect(isShown("The photo couldn't be sent")).toBe(false)
})
