// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import toast from 'react-hot-toast'
import { Route, Routes, useNavigate, type NavigateFunction } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AccountServer } from '../../../simulators/account/accountServer'
import { userCollectionsApi } from '../../collections/userCollectionsApi'
import { SendToProvider } from '../../send/sendTo/SendToProvider'
import { authService } from '../../window/account/authService'
import { startTestAccountServer } from '../../window/account/testAccountServer'
import { communityApi } from '../../window/clients/communityApi'
import { createAppStore } from '../../appStore'
import { openTestWindow } from '../../testWindow'
import { CommunityScreen } from './CommunityScreen'
import { eventually } from '../../../script/eventually'

const ada = { email: 'ada@home.example', password: 'secret of Ada' }
let server: AccountServer
let navigate: NavigateFunction

globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
}

beforeEach(async () => {
  localStorage.clear()
  server = await startTestAccountServer([ada])
})
afterEach(async () => {
  cleanup()
  await server.close()
})

function ExposeNavigate() {
  navigate = useNavigate()
  return null
}

const open = (at = '/community') =>
  openTestWindow(
    <SendToProvider>
      <ExposeNavigate />
      <Routes>
        <Route path="/community" element={<CommunityScreen />} />
        <Route path="/community/:collectionId" element={<CommunityScreen />} />
        <Route path="*" element={null} />
      </Routes>
    </SendToProvider>,
    { at },
  )
const lists = () => server.requests.filter(({ path }) => path === '/api/community')
const cards = () => screen.queryAllByRole('listitem')
const field = () => screen.getByRole<HTMLInputElement>('textbox', { name: /by name/ })
const published = () =>
  server.state.people.flatMap(({ collections }) => collections.filter(({ publishedAt }) => publishedAt))

test('fast typing causes one search; a failed one shows no old cards, and clearing it shows the old list', async () => {
  open()
  await waitFor(() => expect(cards()).toHaveLength(20))
  await userEvent.type(field(), ' kitchen ', { delay: 5 })
  await waitFor(() => expect(lists()).toHaveLength(2))
  expect(lists()[1]!.query.get('q')).toBe('kitchen')
  await waitFor(() => expect(cards().length).toBeLessThan(5))
  await userEvent.click(cards()[0]!.firstElementChild!)
  await screen.findByRole('heading', { name: /^Kitchen Wall/ })
  await act(() => navigate('/elsewhere'))
  await act(() => navigate(-2))
  expect(field().value).toBe(' kitchen ')
  // The reopened list repeats the search. Waits for this request, because the fault below is meant for the next one.
  await waitFor(() => expect(lists()).toHaveLength(3))

  server.fault('GET /api/community', { status: 500, times: 1 })
  fireEvent.change(field(), { target: { value: 'sea' } })
  await screen.findByText("Couldn't load community collections.")
  expect(cards()).toHaveLength(0)
  fireEvent.change(field(), { target: { value: 'nobody' } })
  await screen.findByText('No collections match “nobody”.')
  expect(screen.queryByRole('button', { name: 'Try again' })).toBeNull()

  const asked = lists().length
  await userEvent.click(screen.getByRole('button', { name: 'Clear search' }))
  expect(cards()).toHaveLength(20)
  expect(lists()).toHaveLength(asked)
})

test('an empty list is requested only once', async () => {
  server.fault('GET /api/community', { body: { json: { collections: [] } } })
  open()
  await screen.findByText('Nothing trending yet.')
  await userEvent.click(screen.getByRole('tab', { name: 'Staff Picks' }))
  await screen.findByText('No staff picks yet.')
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(lists()).toHaveLength(2)
})

test('the list is updated after a collection was published or withdrawn, and still loads its last card', async () => {
  const { store } = open()
  await waitFor(() => expect(cards()).toHaveLength(20))
  const [first] = store.getState().community.lists.trending.items
  published().find(({ id }) => id === first!.id)!.publishedAt = null
  published().at(-1)!.publishedAt = new Date().toISOString()
  let answer = () => {}
  const until = new Promise<void>((resolve) => (answer = resolve))
  server.fault('GET /api/community', { until, times: 1 })
  act(() => store.getActions().community.invalidateLists())
  await waitFor(() => expect(lists()).toHaveLength(2))
  // The old cards stay visible until the new ones have loaded.
  expect(cards()).toHaveLength(20)
  answer()
  await waitFor(() => expect(cards()[0]!.textContent).toContain(published().at(-1)!.name))
  await act(async () => void (await store.getActions().community.loadList({ sort: 'trending' })))
  expect(cards()).toHaveLength(published().length)
})

test('after an hour, the list is loaded anew when it is opened', async () => {
  open()
  await waitFor(() => expect(cards()).toHaveLength(20))
  const { now } = Date
  for (const [minutes, loads] of [
    [59, 1],
    [61, 2],
  ] as const) {
    await act(() => navigate('/elsewhere'))
    vi.spyOn(Date, 'now').mockImplementation(() => now() + minutes * 60_000)
    await act(() => navigate('/community'))
    expect(cards()).toHaveLength(20)
    await waitFor(() => expect(lists()).toHaveLength(loads))
  }
  vi.mocked(Date.now).mockRestore()
})

test('a collection counts as saved if only the answer was lost', async () => {
  await authService.login(ada.email, ada.password)
  const [one] = published()
  const { store } = open(`/community/${one!.id}`)
  await act(() => store.getActions().auth.loadUser())
  server.fault(`POST /api/community/${one!.id}/save`, { breaks: 'at once', carriedOut: true, times: 1 })
  await userEvent.click(await screen.findByRole('button', { name: 'Save Collection' }))
  await screen.findByRole('button', { name: 'Saved' })
})

test('after signing in elsewhere, the open collection says whether the user has saved it', async () => {
  const [one] = published()
  const { store } = open(`/community/${one!.id}`)
  await screen.findByRole('button', { name: 'Save Collection' })
  await authService.login(ada.email, ada.password)
  await userCollectionsApi.saveCommunityCollection(one!.id)
  await act(() => store.getActions().auth.loadUser())
  await screen.findByRole('button', { name: 'Saved' })
})

test('a slow save only marks its own collection as saved, not another one that the user has opened since', async () => {
  await authService.login(ada.email, ada.password)
  const [one, other] = published()
  const { store } = open(`/community/${one!.id}`)
  await act(() => store.getActions().auth.loadUser())
  await screen.findByRole('heading', { name: one!.name })
  let answer = () => {}
  const until = new Promise<void>((resolve) => (answer = resolve))
  server.fault(`POST /api/community/${one!.id}/save`, { until, carriedOut: true })
  // The user's collections never load, so the test fails if saving waits for them.
  server.fault('GET /api/user-collections', { silent: 'at once' })
  const told = vi.spyOn(toast, 'success')
  await userEvent.click(screen.getByRole('button', { name: 'Save Collection' }))
  await act(() => navigate(`/community/${other!.id}`))
  await screen.findByRole('heading', { name: other!.name })
  await act(async () => {
    answer()
    await eventually(() => expect(told).toHaveBeenCalledWith('Collection saved to My Collections'))
  })
  screen.getByRole('button', { name: 'Save Collection' })
  await act(() => navigate(`/community/${one!.id}`))
  await screen.findByRole('button', { name: 'Saved' })
})

test('opening a withdrawn collection returns to the list without it; saving as a guest opens the sign-in', async () => {
  const told = vi.spyOn(toast, 'error')
  const { place, store } = open()
  await waitFor(() => expect(cards()).toHaveLength(20))
  const [first] = store.getState().community.lists.trending.items
  published().find(({ id }) => id === first!.id)!.publishedAt = null
  await userEvent.click(cards()[0]!.firstElementChild!)
  await waitFor(() => expect(told).toHaveBeenCalledWith("Couldn't load that collection"))
  await waitFor(() => expect(place().path).toBe('/community'))
  await waitFor(() => expect(cards()).toHaveLength(19))
  await act(async () => void (await store.getActions().community.loadList({ sort: 'trending' })))
  expect(cards()).toHaveLength(published().length)
  await act(() => navigate(`/community/${published()[0]!.id}`))
  await userEvent.click(await screen.findByRole('button', { name: 'Save Collection' }))
  expect(place().path).toBe('/auth')
})

test('if the server sends numbers as ids, cards are still found by the ids in addresses', async () => {
  const { community } = createAppStore().getActions()
  const answer = { collections: [{ id: 7 }, { id: 8 }] }
  vi.spyOn(communityApi, 'getCommunityCollections').mockResolvedValueOnce(answer)
  await community.loadList({ sort: 'trending' })
  community.removeItem('7')
  expect(await community.loadList({ sort: 'trending' })).toMatchObject([{ id: '8' }])
})
