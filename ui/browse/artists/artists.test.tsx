// @vitest-environment jsdom
import { act, cleanup, screen, waitFor } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { useNavigate, Route, Routes, type NavigateFunction } from 'react-router'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { AccountServer } from '../../../simulators/account/accountServer'
import { SendToProvider } from '../../send/sendTo/SendToProvider'
import { startTestAccountServer } from '../../window/account/testAccountServer'
import { openTestWindow } from '../../testWindow'
import { artistLifespan } from './artist'
import { ArtistDetailScreen } from './ArtistDetailScreen'
import { ArtistsScreen } from './ArtistsScreen'
import { eventually } from '../../../script/eventually'

let server: AccountServer
let navigate: NavigateFunction

globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
}

beforeEach(async () => {
  localStorage.clear()
  server = await startTestAccountServer([])
})
afterEach(async () => {
  cleanup()
  await server.close()
})

function ExposeNavigate() {
  navigate = useNavigate()
  return null
}

const open = (at: string) =>
  openTestWindow(
    <SendToProvider>
      <ExposeNavigate />
      <Routes>
        <Route path="/artists" element={<ArtistsScreen />} />
        <Route path="/artists/:slug" element={<ArtistDetailScreen />} />
        <Route path="/collage" element={null} />
      </Routes>
    </SendToProvider>,
    { at },
  )
const asked = () => server.requests.map(({ path }) => path).filter((path) => path.startsWith('/api/artists'))
const collageButton = () => screen.getByRole<HTMLButtonElement>('button', { name: 'New Collage' })

test.each([
  [{ birth_year: 1846, death_year: 1919 }, '1846–1919'],
  [{ birth_year: '1964' }, '1964–Present'],
  [{ death_year: 1700 }, ''],
  [null, ''],
])('the lifespan of %j is "%s"', (metadata, life) => expect(artistLifespan(metadata)).toBe(life))

test('a card opens its artist’s page, without loading the artist again', async () => {
  const { place } = open('/artists')
  const card = await screen.findByRole('button', { name: /Clémence Aubrier/ })
  await userEvent.click(card)
  expect(place().path).toBe('/artists/clemence-aubrier')
  await waitFor(() => expect(collageButton().disabled).toBe(false))
  expect(asked()).toEqual(['/api/artists', '/api/artists/clemence-aubrier/images'])

  await userEvent.click(collageButton())
  const { images, placed } = place().state as Record<string, unknown[]>
  expect(images!.length).toBeGreaterThan(1)
  expect(images![0]).toMatchObject({ id: expect.any(String), urls: { full: expect.any(String) } })
  expect(placed).toEqual([])
})

test("a slow answer never puts one artist's pictures under another's name", async () => {
  let answer = () => {}
  const until = new Promise<void>((resolve) => (answer = resolve))
  server.fault('GET /api/artists/ilse-vormann/images', { until })
  server.fault('GET /api/artists/ilse-vormann', { until })
  open('/artists/ilse-vormann')
  await waitFor(() => expect(asked()).toHaveLength(2))
  await act(() => navigate('/artists/wenna-hartigal'))
  await screen.findByRole('heading', { name: 'Wenna Hartigal' })
  await act(async () => {
    answer()
    await eventually(() => expect(server.requests.every(({ status }) => status > 0)).toBe(true))
    await new Promise((resolve) => setTimeout(resolve, 50))
  })
  screen.getByRole('heading', { name: 'Wenna Hartigal' })
  // This artist has only one picture, which isn't enough for a collage.
  expect(collageButton().disabled).toBe(true)
})

test('a failed load and an artist without pictures have their own messages', async () => {
  server.fault('GET /api/artists', { status: 500, times: 1 })
  open('/artists')
  await screen.findByText('Failed to load artists')
  await act(() => navigate('/artists/osric-pellanwey'))
  await screen.findByText('No art available yet')
  server.fault('GET /api/artists/rafe-donnelgan/images', { status: 500 })
  await act(() => navigate('/artists/rafe-donnelgan'))
  await screen.findByText('Failed to load images')
  await screen.findByRole('heading', { name: 'Rafe Donnelgan' })
  expect(screen.queryByText('No art available yet')).toBeNull()
})
