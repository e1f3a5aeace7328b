// @vitest-environment jsdom
import { renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useRenamingState } from './useRenamingState'

test('a request to rename opens the field once, and not again when the user returns to the screen', () => {
  const isOpenAfter = (second: number) => {
    const requestedAt = performance.timeOrigin + second * 1000
    const { result, unmount } = renderHook(() => useRenamingState(requestedAt))
    const [isEditing] = result.current
    unmount()
    return isEditing
  }
  // The times of the requests, in seconds after the page was loaded. The request at -1 comes from before that: the
  // window was closed and opened again, and its history still contains the request.
  expect([-1, 1, 1, 2, 1].map(isOpenAfter)).toEqual([false, true, false, true, false])
})
