// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { StrictMode } from 'react'
import toast from 'react-hot-toast'
import { Link, Route, Routes } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { artworkFromRecord } from '../../shared/artwork/artworkRecords'
import type { FakeAnswers } from '../../shared/bridge/fake'
import { authService } from '../window/account/authService'
import type { AccountUser } from '../window/account/accountUser'
import { emailSignIn } from '../window/account/emailSignInWanted'
import { restoreOrResetHistory } from '../window/history/storedHistory'
import { RequestFailure } from '../window/requestFailure'
import { openTestWindow } from '../testWindow'
import { AddToCollectionModal } from '../collections/adding/AddToCollectionModal'
import { AccountScreen } from './AccountScreen'
import { AuthScreen } from './signIn/AuthScreen'
import { testCollection } from '../collections/testCollection'

const anna: AccountUser = { id: 'anna', email: 'anna@home.example', user_metadata: { full_name: 'Anna' } }
const bridge: FakeAnswers = {
  auth: { syncSession: () => ({ id: 'anna', email: null }), clearSessionUser: () => ({ ok: true }) },
}

let told: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  localStorage.clear()
  told = vi.spyOn(toast, 'error').mockReturnValue('')
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})
const press = (name: string) => act(async () => fireEvent.click(screen.getByRole('button', { name })))

test('deleting the account signs the user out and clears the collections, but only if the server confirms it', async () => {
  const remove = vi.spyOn(authService, 'deleteAccount')
  const { store, place, callsTo } = openTestWindow(<AccountScreen />, {
    bridge,
    at: '/account',
    prepare: (store) => {
      store.getActions().auth.setUser(anna)
      store.getActions().userCollections.setCollections([testCollection({ id: 'c' })])
    },
  })
  const confirm = async () => {
    // Waits until the dialogs of the last attempt have closed, so that only one button has this name.
    await screen.findByRole('button', { name: 'Delete Account' })
    await press('Delete Account')
    await act(async () => fireEvent.click(screen.getAllByRole('button', { name: 'Delete Account' }).at(-1)!))
    await press('Yes, Delete My Account')
  }
  remove.mockRejectedValueOnce(new RequestFailure('', 'DELETE', '/', 500, { error: 'Try again tomorrow.' }))
  await confirm()
  expect(told).toHaveBeenCalledWith('Try again tomorrow.')
  expect(store.getState().auth.user).toEqual(anna)

  remove.mockRestore()
  vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(
    new Response('<!doctype html><title>Welcome to our hotel</title>'),
  )
  await confirm()
  expect(told).toHaveBeenLastCalledWith('Failed to delete account. Please try again.')
  expect(store.getState().auth.user).toEqual(anna)

  vi.spyOn(authService, 'deleteAccount').mockResolvedValueOnce({ success: true })
  await confirm()
  expect(store.getState().auth.user).toBeNull()
  expect(store.getState().userCollections.collections).toEqual([])
  expect(callsTo('auth.clearSessionUser')).toHaveLength(1)
  expect(place().path).toBe('/')
})

test.each([
  { method: 'login', verb: 'Sign In', byEmail: 'Continue with Email' },
  { method: 'signup', verb: 'Sign Up', byEmail: 'Sign up with Email' },
] as const)(
  'after "$verb" to save a picture, the user is back at the search results with this picture',
  async (way) => {
    vi.spyOn(authService, way.method).mockResolvedValueOnce({ user: anna })
    const { place } = openTestWindow(
      <Routes>
        <Route path="/auth" element={<AuthScreen />} />
        <Route
          path="*"
          element={
            <AddToCollectionModal isOpen imageData={artworkFromRecord({ id: 1 })} onClose={() => {}} />
          }
        />
      </Routes>,
      { bridge, at: { pathname: '/search', state: { query: 'sea' } } },
    )
    await press('Sign In')
    if (way.method === 'signup') await press('Sign Up')
    await press(way.byEmail)
    fireEvent.change(screen.getByLabelText('Email'), { target: { value: anna.email } })
    fireEvent.change(screen.getByLabelText('Password'), { target: { value: 'a-quiet-evening' } })
    await press(way.verb)
    await waitFor(() => expect(place()).toMatchObject({ path: '/search', state: { query: 'sea' } }))
  },
)

test('a new user who signs up as the last step of the onboarding is at Home afterwards', async () => {
  vi.spyOn(authService, 'signup').mockResolvedValueOnce({ user: anna })
  emailSignIn.setWanted(true)
  const { place } = openTestWindow(<AuthScreen />, { bridge, at: restoreOrResetHistory().places.at(-1)! })
  await press('Sign Up')
  fireEvent.change(screen.getByLabelText('Email'), { target: { value: anna.email } })
  fireEvent.change(screen.getByLabelText('Password'), { target: { value: 'a-quiet-evening' } })
  await press('Sign Up')
  await waitFor(() => expect(place().path).toBe('/'))
})

test('a wrong password shows an error and keeps the typed email address', async () => {
  vi.spyOn(authService, 'login').mockRejectedValueOnce(
    new RequestFailure('', 'POST', '/', 401, { message: 'Invalid login credentials' }),
  )
  const { place } = openTestWindow(<AuthScreen />, {
    bridge,
    at: { pathname: '/auth', state: { returnTo: '/create' } },
  })
  await press('Continue with Email')
  const email = screen.getByLabelText<HTMLInputElement>('Email')
  fireEvent.change(email, { target: { value: 'anna@home.example' } })
  fireEvent.change(screen.getByLabelText('Password'), { target: { value: 'sesame' } })
  await press('Sign In')
  expect((await screen.findByRole('alert')).textContent).toBe('Invalid login credentials')
  expect(email.value).toBe('anna@home.example')

  vi.spyOn(authService, 'login').mockResolvedValueOnce({ user: anna })
  await press('Sign In')
  await waitFor(() => expect(place().path).toBe('/create'))
})

test('after a sign-up, the user is asked to confirm the email address before signing in', async () => {
  const signup = vi.spyOn(authService, 'signup').mockResolvedValue({ user: null, session: null })
  const { store } = openTestWindow(<AuthScreen />, { bridge, at: '/auth' })
  await press('Sign Up')
  await press('Sign up with Email')
  fireEvent.change(screen.getByLabelText('Email'), { target: { value: 'anna@home.example' } })
  fireEvent.change(screen.getByLabelText('Password'), { target: { value: 'sesame' } })
  await press('Sign Up')
  await screen.findByText(/Open the link in the email .* anna@home.example, then sign in/)
  expect([signup.mock.calls.length, store.getState().auth.user]).toEqual([1, null])
  await press('Sign In')
  expect(screen.getByLabelText<HTMLInputElement>('Email').value).toBe('anna@home.example')
})

test('the account screen shows a new email address that was confirmed in the meantime', async () => {
  const email = 'anna@work.example'
  vi.spyOn(authService, 'getProfile').mockResolvedValue({ user: { ...anna, email } })
  openTestWindow(<AccountScreen />, {
    bridge,
    at: '/account',
    prepare: (store) => store.getActions().auth.setUser(anna),
  })
  await screen.findByText(email)
})

test('a sign-in with Google is completed only once, and a failed one shows an error', async () => {
  const complete = vi.spyOn(authService, 'handleOAuthCallback').mockResolvedValue({ user: anna })
  const { fire, place } = openTestWindow(
    <StrictMode>
      <AuthScreen />
    </StrictMode>,
    { bridge, at: '/auth' },
  )
  await act(async () =>
    fire('auth.onOAuthCallback', { error: 'Something went wrong. Please try again later.' }),
  )
  expect(told).toHaveBeenCalledWith('Something went wrong. Please try again later.')
  expect(complete).not.toHaveBeenCalled()

  await act(async () =>
    fire('auth.onOAuthCallback', { provider: 'google', accessToken: 'a', refreshToken: 'r' }),
  )
  expect(complete).toHaveBeenCalledOnce()
  await waitFor(() => expect(place().path).toBe('/'))
})

test('a user who opens another screen during the sign-in stays there', async () => {
  let answer = (_: { user: AccountUser }) => {}
  vi.spyOn(authService, 'handleOAuthCallback').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const { fire, place, store } = openTestWindow(
    <>
      <Link to="/popular">Popular</Link>
      <Routes>
        <Route path="/auth" element={<AuthScreen />} />
        <Route path="*" element={null} />
      </Routes>
    </>,
    { bridge, at: '/auth' },
  )
  fire('auth.onOAuthCallback', { provider: 'google', accessToken: 'a', refreshToken: 'r' })
  fireEvent.click(screen.getByText('Popular'))
  await act(async () => answer({ user: anna }))
  await waitFor(() => expect(store.getState().auth.user).toEqual(anna))
  expect(place().path).toBe('/popular')
})
