// @vitest-environment jsdom
import { renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useRenaming } from './useRenaming'

test('a request to rename opens the field once, and not again when the user returns to the screen', () => {
  const isOpenAfter = (requestedAt: number) => {
    const { result, unmount } = renderHook(() => useRenaming(requestedAt))
    const [isEditing] = result.current
    unmount()
    return isEditing
  }
  expect([1000, 1000, 2000, 1000].map(isOpenAfter)).toEqual([true, false, true, false])
})
