// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { collectionFromDesktopSummary } from '../libraryRecords'
import { CollectionFormModal } from './CollectionFormModal'

afterEach(cleanup)

test('what is typed outlasts a sync of the collection, but not the form', () => {
  const trips = collectionFromDesktopSummary({ id: 'trips', name: 'Trips' })
  const form = (isOpen: boolean) => (
    <CollectionFormModal
      isOpen={isOpen}
      collection={{ ...trips }}
      onSave={async () => {}}
      onClose={() => {}}
    />
  )
  const name = () => screen.getByLabelText<HTMLInputElement>('Name').value
  const { rerender } = render(form(true))
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Journeys' } })
  rerender(form(true))
  expect(name()).toBe('Journeys')
  rerender(form(false))
  rerender(form(true))
  expect(name()).toBe('Trips')
})
