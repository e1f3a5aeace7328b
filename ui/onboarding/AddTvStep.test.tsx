// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { openTestWindow } from '../testWindow'
import { AddTvStep } from './AddTvStep'

afterEach(cleanup)

test('a TV that is found while the user types an address doesn’t replace the field', () => {
  const { fire } = openTestWindow(<AddTvStep onNext={() => {}} onBack={() => {}} />, {
    bridge: { tvDiscovery: { startScan: () => new Promise(() => {}) } },
  })
  fireEvent.click(screen.getByRole('button', { name: 'Scan Network' }))
  fireEvent.click(screen.getByLabelText('Manual IP'))
  act(() => fire('tvDiscovery.onTvFound', { ip: '10.0.0.1', name: 'Hallway' } as never))
  expect(screen.getByLabelText('IP Address')).toBeTruthy()
  fireEvent.click(screen.getByLabelText('Scan'))
  expect(screen.getByRole('button', { name: 'Add Hallway' })).toBeTruthy()
})

test('screen readers read out that a scan has found a TV', () => {
  const { fire } = openTestWindow(<AddTvStep onNext={() => {}} onBack={() => {}} />, {
    bridge: { tvDiscovery: { startScan: () => new Promise(() => {}) } },
  })
  // Screen readers only notice changes inside an element that was there before.
  const readOut = screen.getByText('Add Your First TV').closest('[aria-live]')
  fireEvent.click(screen.getByRole('button', { name: 'Scan Network' }))
  act(() => fire('tvDiscovery.onTvFound', { ip: '10.0.0.1', name: 'Hallway' } as never))
  expect(readOut?.textContent).toContain('We found some!')
})
