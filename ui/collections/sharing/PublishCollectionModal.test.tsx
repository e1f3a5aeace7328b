// @vitest-environment jsdom
import { useState } from 'react'
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { NameRefused } from './publicationFailure'
import { PublishCollectionModal } from './PublishCollectionModal'
import { testCollection } from '../testCollection'

afterEach(cleanup)

const collection = testCollection({
  id: '1',
  name: 'Hall',
  remoteImages: [],
  localArtifacts: [],
})
/**
 * Meets the conditions for publishing, so that in each test only the name or the state of the
 * collection decides what happens.
 */
const ready = { isAuthenticated: true, isEmailVerified: true, imageCount: 6, onClose: () => {} }

/**
 * Keeps the name in state, so that the modal gets a changed `collection` in the middle of
 * publishing, as it would from the store.
 */
function Publishing() {
  const [name, setName] = useState('Hall')
  const publish = async (newName: string) => {
    // Acts like the account server, which saves the new name before it refuses to publish the collection.
    await Promise.resolve()
    setName(newName)
    // Waits for a timer, which gives React time to render the modal with the new name before the
    // refusal arrives. The order matters: the modal must keep the reason although its collection
    // has just changed.
    await new Promise((resolve) => setTimeout(resolve))
    throw new NameRefused('Choose a kinder name.')
  }
  return (
    <PublishCollectionModal
      {...ready}
      isOpen
      collection={{ ...collection, name }}
      isPublishing={false}
      onPublish={publish}
    />
  )
}

test('the reason for a refused name is shown at the field, until the user types another one', async () => {
  render(<Publishing />)
  const field = screen.getByLabelText<HTMLInputElement>('Name')
  fireEvent.change(field, { target: { value: 'Rude walls' } })
  fireEvent.click(screen.getByRole('button', { name: 'Publish' }))
  await screen.findByText('Choose a kinder name.')
  // The field keeps what the user typed, so that they can correct it.
  expect(field.value).toBe('Rude walls')
  fireEvent.change(field, { target: { value: 'Calm walls' } })
  expect(screen.queryByText('Choose a kinder name.')).toBeNull()
})

test('Enter in the name field publishes the collection, but not under a name that isn’t allowed', () => {
  const publish = vi.fn(() => Promise.resolve())
  render(
    <PublishCollectionModal
      {...ready}
      isOpen
      isPublishing={false}
      collection={collection}
      onPublish={publish}
    />,
  )
  const field = screen.getByLabelText('Name')
  // "Test" isn't allowed, so its Enter must do nothing. "Calm walls" then shows that Enter does
  // publish, and that the refused name didn't block the next one.
  for (const value of ['Test', 'Calm walls']) {
    fireEvent.change(field, { target: { value } })
    fireEvent.keyDown(field, { key: 'Enter' })
  }
  // Compares all calls, so a call with "Test" would fail the test as well.
  expect(publish.mock.calls).toEqual([['Calm walls']])
})

test('a collection that is already public while it is being published causes no error message', () => {
  // The collection can become public before `isPublishing` turns false. During that time the
  // button must still say "Publishing..." and the notice about an already published collection
  // must stay away.
  const published = { ...collection, isPublic: true }
  render(<PublishCollectionModal {...ready} isOpen isPublishing collection={published} onPublish={vi.fn()} />)
  screen.getByRole('button', { name: 'Publishing...' })
  expect(screen.queryByText('This collection is already published.')).toBeNull()
})
