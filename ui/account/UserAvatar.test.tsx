// @vitest-environment jsdom
import { StoreProvider } from 'easy-peasy'
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { AccountUser } from '../window/account/accountUser'
import { sessionStore } from '../window/account/sessionStore'
import { createAppStore } from '../appStore'
import { initialsOf } from './displayName'
import { UserAvatar } from './UserAvatar'

afterEach(cleanup)

test.each<[string, Partial<AccountUser>]>([
  ['AL', { user_metadata: { full_name: ' Anna Maria Lind ' } }],
  ['A', { user_metadata: { full_name: ' ', name: 'anna' } }],
  ['Ö', { display_name: 'özge' }],
  ['B', { email: 'ben@example.org' }],
  ['?', {}],
])('initials %s', (initials, user) => {
  expect(initialsOf({ id: '1', ...user })).toBe(initials)
})

test('a stored name that is a number is shown as text, and one that is an object is ignored', () => {
  const store = createAppStore()
  const odd = {
    id: '1',
    email: 'anna@home.example',
    user_metadata: { full_name: { first: 'Anna' }, name: 7 },
  }
  localStorage.setItem('auth_user', JSON.stringify(odd))
  store.getActions().auth.setUser(odd as never)
  render(
    <StoreProvider store={store}>
      <UserAvatar onClick={() => {}} />
    </StoreProvider>,
  )
  expect(screen.getAllByText('7')).toHaveLength(2)
  expect(sessionStore.getUser()).toEqual({ ...odd, user_metadata: { name: '7' } })
})

test('initials replace a photo that can’t be loaded, until the user has another photo', () => {
  const store = createAppStore()
  const { setUser } = store.getActions().auth
  const { container } = render(
    <StoreProvider store={store}>
      <UserAvatar onClick={() => {}} />
    </StoreProvider>,
  )
  expect(screen.getByText('Sign In / Register')).toBeTruthy()

  const signIn = (picture: string) => setUser({ id: '1', user_metadata: { name: 'Anna', picture } })
  act(() => signIn('a.jpg'))
  fireEvent.error(container.querySelector('img')!)
  expect(container.querySelector('img')).toBeNull()
  expect(screen.getByText('A')).toBeTruthy()
  act(() => signIn('b.jpg'))
  expect(container.querySelector('img')).toBeTruthy()
})
