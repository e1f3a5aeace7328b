// @vitest-environment jsdom
import { useState } from 'react'
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { UserCollection } from '../userCollection'
import { NameRefused } from './nameRefused'
import { PublishCollectionModal } from './PublishCollectionModal'

afterEach(cleanup)

function Publishing() {
  const [name, setName] = useState('Hall')
  const publish = async (newName: string) => {
    // As the account does: the name is saved, and then refused.
    await Promise.resolve()
    setName(newName)
    await new Promise((resolve) => setTimeout(resolve))
    throw new NameRefused('Choose a kinder name.')
  }
  return (
    <PublishCollectionModal
      isOpen
      collection={
        { id: '1', name, images: [], remoteImages: [], localArtifacts: [] } as never as UserCollection
      }
      isAuthenticated
      isEmailVerified
      imageCount={6}
      isPublishing={false}
      onPublish={publish}
      onClose={() => {}}
    />
  )
}

test('a refused name says why at its field, until another one is typed', async () => {
  render(<Publishing />)
  const field = screen.getByLabelText<HTMLInputElement>('Name')
  fireEvent.change(field, { target: { value: 'Rude walls' } })
  fireEvent.click(screen.getByRole('button', { name: 'Publish' }))
  await screen.findByText('Choose a kinder name.')
  expect(field.value).toBe('Rude walls')
  fireEvent.change(field, { target: { value: 'Calm walls' } })
  expect(screen.queryByText('Choose a kinder name.')).toBeNull()
})
