// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { StoreProvider } from 'easy-peasy'
import { MemoryRouter } from 'react-router'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../shared/bridge/fake'
import type { AppSettings } from '../../shared/bridge/settings'
import type { TvAuthorizationPrompt } from '../../shared/bridge/tv'
import { installTestBridge } from '../bridge'
import type { WindowTv } from '../window/savedTvs'
import { createAppStore } from '../appStore'
import { HomePrimaryTv } from './HomePrimaryTv'
import { TvAuthPrompt } from './connection/TvAuthPrompt'
import { TvNameInline } from './renaming/TvNameInline'

vi.mock('./art/TvScreen', () => ({
  TvScreenRoute: ({ shown }: { shown: string }) => `The art on ${shown}`,
}))

function show(element: ReactNode, tvs: WindowTv[], settings: FakeAnswers['settings'] = {}) {
  const fake = createFakeBridge({
    settings: {
      get: () => ({ tv: { selectedTVs: tvs } }) as AppSettings,
      updateTvPreferences: () => ({}) as AppSettings,
      ...settings,
    },
  })
  installTestBridge(fake.bridge)
  const store = createAppStore()
  store.getActions().tvManagement.setSelectedTVs(tvs)
  render(
    <StoreProvider store={store}>
      <MemoryRouter>{element}</MemoryRouter>
    </StoreProvider>,
  )
  return { ...fake, store }
}

const tvs: WindowTv[] = [{ ip: '10.0.0.1', name: 'Hallway' }, { ip: '10.0.0.2' }]

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  localStorage.clear()
})

test('the choice of a primary TV is undone when it can not be saved', async () => {
  const { store } = show(<HomePrimaryTv />, tvs, {
    updateTvPreferences: () => {
      throw new Error('The disk is full')
    },
  })
  fireEvent.click(screen.getByRole('button', { name: /Hallway/ }))
  expect(screen.getByText('The art on manual:10.0.0.1')).toBeTruthy()
  await act(() => vi.advanceTimersByTimeAsync(0))
  expect(store.getState().primaryTvKey.value).toBeNull()
  expect(screen.getByText('Choose a Primary TV')).toBeTruthy()
  expect(console.error).toHaveBeenCalledWith('Failed to persist primary TV from Home:', expect.any(Error))
})

test('without TVs, Home offers to add one', () => {
  show(<HomePrimaryTv />, [])
  fireEvent.click(screen.getByRole('button', { name: 'Add TV' }))
  expect(screen.getByRole('dialog', { name: 'Add TV' })).toBeTruthy()
})

test('a removed TV disappears from the choice, also if its successor has got its address', () => {
  const old = { ip: '10.0.0.1', deviceKey: 'old', name: 'Old TV' }
  const other = { ip: '10.0.0.2', deviceKey: 'other', name: 'Other TV' }
  const { store } = show(<HomePrimaryTv />, [old, other, { ...old, deviceKey: 'new', name: 'New TV' }])
  act(() => store.getActions().tvManagement.removeSelectedTV(old))
  expect(screen.getAllByText(/^(Old|Other|New) TV$/).map(({ textContent }) => textContent)).toEqual([
    'Other TV',
    'New TV',
  ])
})

test("a TV's new name is trimmed, and saved only if it differs from the old one", async () => {
  const { callsTo } = show(<TvNameInline tv={tvs[0]} displayName="Hallway" />, tvs)
  const rename = async (text: string, key: string) => {
    fireEvent.click(screen.getByRole('button', { name: 'Hallway' }))
    const field = screen.getByLabelText('TV name')
    fireEvent.change(field, { target: { value: text } })
    fireEvent.keyDown(field, { key })
    await act(() => vi.advanceTimersByTimeAsync(0))
    expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Hallway' }))
    return callsTo('settings.updateTvPreferences').length
  }
  expect(await rename('Kitchen', 'Escape')).toBe(0)
  expect(await rename('  ', 'Enter')).toBe(0)
  expect(await rename(' Hallway ', 'Enter')).toBe(0)
  expect(await rename(' Kitchen ', 'Enter')).toBe(1)
  expect(callsTo('settings.updateTvPreferences')[0]?.[0]).toMatchObject({
    selectedTVs: [{ customName: 'Kitchen' }, {}],
  })
})

const prompt = (phase: string, more: object) => ({ phase, title: phase, ...more }) as TvAuthorizationPrompt
const asks = prompt('token_waiting_for_approval', { waiting: true, status: 'waiting' })
const refused = prompt('authorization_rejected', { waiting: false, status: 'error' })
const done = prompt('authorization_complete', { waiting: false, status: 'complete' })

test('no prompt appears for a TV that allows access at once, and a refusal is shown', () => {
  const { fire } = show(<TvAuthPrompt />, [])
  const tell = (event: TvAuthorizationPrompt) => act(() => fire('tvConnection.onAuthorizationPrompt', event))
  const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms))
  const card = () => screen.queryByRole('heading')?.textContent

  tell(asks)
  wait(699)
  tell(done)
  wait(5000)
  expect(card()).toBeUndefined()

  tell(asks)
  tell(refused)
  expect(card()).toBe('authorization_rejected')
  fireEvent.click(screen.getByRole('button', { name: 'Dismiss' }))
  wait(1000)
  expect(card()).toBeUndefined()

  tell(asks)
  wait(700)
  expect(card()).toBe('token_waiting_for_approval')
  fireEvent.click(screen.getByRole('button', { name: 'Keep Waiting in Background' }))
  tell(refused)
  expect(card()).toBe('authorization_rejected')
})
