// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { Picture } from './Picture'

afterEach(cleanup)

test.each([null, '/small.jpg'])('a picture appears only after it has been decoded', async (preview) => {
  render(<Picture src="/large.jpg" preview={preview} alt="Harbour" />)
  const large = screen.getByAltText<HTMLImageElement>('Harbour')
  let decoded = () => {}
  large.decode = () => new Promise((resolve) => (decoded = resolve))
  fireEvent.load(large)
  await new Promise((resolve) => setTimeout(resolve))
  expect(large.dataset.state).toBeUndefined()
  decoded()
  await waitFor(() => expect(large.dataset.state).toBe('loaded'))
})

test('a picture that can’t be loaded shows an icon, even if it has a preview, and is loaded again later', () => {
  vi.useFakeTimers()
  render(<Picture src="/away.jpg" preview="/small.jpg" alt="Breakwater" />)
  fireEvent.error(screen.getByAltText('Breakwater'))
  expect(screen.getByRole('img', { name: 'Breakwater' }).tagName).toBe('svg')
  expect(screen.queryByAltText('Breakwater')).toBeNull()
  act(() => void vi.runOnlyPendingTimers())
  expect(screen.getByAltText('Breakwater')).toBeTruthy()
  vi.useRealTimers()
})
