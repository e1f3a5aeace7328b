// @vitest-environment jsdom
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { Picture } from './Picture'

test('a picture covers its preview only after it has been decoded', async () => {
  render(<Picture src="/large.jpg" preview="/small.jpg" alt="Harbour" />)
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
