// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { StoreProvider } from 'easy-peasy'
import { render } from '@testing-library/react'
import { createFakeBridge } from '../../shared/bridge/fake'
import { installTestBridge } from '../bridge'
import { appStore as store } from '../appStore'
import { MainLayout } from './MainLayout'

afterEach(cleanup)
Element.prototype.scrollTo = () => {}

test('"Go back" leads to a user’s screens until they sign out, also while they are asked to sign in again', async () => {
  installTestBridge(createFakeBridge().bridge)
  const { setUser, setEndedUser } = store.getActions().auth
  const [anna, ben] = ['anna', 'ben'].map((id) => ({ id, email: `${id}@home.example` }))
  setUser(anna!)
  render(
    <StoreProvider store={store}>
      <MainLayout />
    </StoreProvider>,
  )
  const goesBack = () => !screen.getByRole<HTMLButtonElement>('button', { name: 'Go back' }).disabled
  await act(async () => fireEvent.click(screen.getByRole('link', { name: 'Automations' })))
  await act(async () => setEndedUser(anna!))
  await act(async () => setUser(anna!))
  expect(goesBack()).toBe(true)
  await act(async () => setUser(ben!))
  expect(goesBack()).toBe(false)
})
