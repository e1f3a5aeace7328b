// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { collectionFromDesktopSummary } from '../records/libraryRecords'
import { CollectionFormModal } from './CollectionFormModal'

afterEach(cleanup)

test('a sync updates the untouched fields of an open form, but not the typed ones; closing it discards them', () => {
  const trips = collectionFromDesktopSummary({ id: 'trips', name: 'Trips' })
  const save = vi.fn(async () => {})
  const form = (isOpen: boolean, changes = {}) => (
    <CollectionFormModal
      isOpen={isOpen}
      collection={{ ...trips, ...changes }}
      onSave={save}
      onClose={() => {}}
    />
  )
  const name = () => screen.getByLabelText<HTMLInputElement>('Name').value
  const { rerender } = render(form(true))
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Journeys' } })
  rerender(form(true, { name: 'Renamed elsewhere', emoji: '🧳' }))
  expect(name()).toBe('Journeys')
  fireEvent.click(screen.getByText('Update'))
  expect(save).toHaveBeenCalledWith(expect.objectContaining({ name: 'Journeys', emoji: '🧳' }))
  rerender(form(false))
  rerender(form(true))
  expect(name()).toBe('Trips')
})
