// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { deliver } from '../send/sending/deliver'
import { openTestWindow } from '../testWindow'
import { useBatchActions } from './useBatchActions'
import { testCollection } from '../collections/testCollection'

vi.mock('../send/sending/deliver', () => ({ deliver: vi.fn(async () => ({})) }))
afterEach(() => {
  cleanup()
  vi.clearAllMocks()
})

const images = [1, 2].map((id) => ({ id, original: null }))
const tv = { ip: '10.0.0.1', name: 'Hall' }
const onDone = vi.fn()

function SendButton() {
  const { send, dialogs } = useBatchActions({ onDone })
  return (
    <>
      <button onClick={() => send(images, tv)}>Send</button>
      {dialogs}
    </>
  )
}

test.each([
  { user: 'a user without collections', names: [], isSignedIn: true, dialog: null },
  { user: 'a user with a collection', names: ['Trips'], isSignedIn: true, dialog: 'Choose Collection' },
  { user: 'a user with only published ones', names: ['Shared'], isSignedIn: true, dialog: null },
  { user: 'a guest', names: [], isSignedIn: false, dialog: 'Sign In Required' },
])('before pictures are sent, $user sees the dialog: $dialog', async ({ names, isSignedIn, dialog }) => {
  openTestWindow(<SendButton />, {
    prepare(store) {
      const { auth, userCollections } = store.getActions()
      if (isSignedIn) auth.setUser({ id: 'anna', email: 'anna@home.example' })
      userCollections.setCollections(
        names.map((name) => testCollection({ id: name, name, isPublic: name === 'Shared' })),
      )
      userCollections.setHasLoaded(true)
    },
  })
  fireEvent.click(screen.getByText('Send'))
  expect(screen.queryByRole('heading')?.textContent ?? null).toBe(dialog)
  const pictures = images.map((image) => ({ image }))
  expect(vi.mocked(deliver).mock.calls).toEqual(dialog ? [] : [[{ pictures, tv, isBatch: true }]])
  // `onDone` gets the pictures that were sent. The screen then deselects them.
  await vi.waitFor(() => expect(onDone.mock.calls).toEqual(dialog ? [] : [[images]]))
})
