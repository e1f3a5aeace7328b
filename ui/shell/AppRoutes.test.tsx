// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter, useLocation, useNavigate, type InitialEntry } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { AppRoutes } from './AppRoutes'

vi.mock('../tv/HomePrimaryTv', () => ({ HomePrimaryTv: () => 'Home' }))
vi.mock('../scenes/composer/SceneComposer', () => ({ SceneComposer: () => 'Compose a scene' }))
vi.mock('../browse/curated/CollectionsScreen', () => ({
  CollectionsScreen: () => {
    const { state } = useLocation()
    if (state === 'broken') throw new Error("This collection can't be drawn")
    return state as string
  },
}))
afterEach(cleanup)

const Place = () => {
  const navigate = useNavigate()
  return <button onClick={() => void navigate(-1)}>{useLocation().pathname}</button>
}

const open = (...entries: InitialEntry[]) =>
  render(
    <MemoryRouter initialEntries={entries} initialIndex={entries.length - 1}>
      <Place />
      <AppRoutes />
    </MemoryRouter>,
  )

test('an unknown path shows Home and isn’t kept in the history', async () => {
  open('/schedules', '/nowhere')
  expect(await screen.findByText('Home')).toBeTruthy()
  fireEvent.click(screen.getByText('/'))
  expect(await screen.findByText('/schedules')).toBeTruthy()
})

test('a fixed path takes precedence over one with a parameter', async () => {
  open('/scenes/new')
  expect(await screen.findByText('Compose a scene')).toBeTruthy()
})

test('a collection that fails does not keep another one from being shown', async () => {
  const pathname = '/collections'
  open({ pathname, state: 'Holiday' }, { pathname, state: 'broken' })
  expect(await screen.findByText('This screen ran into a problem')).toBeTruthy()
  fireEvent.click(screen.getByText(pathname))
  expect(await screen.findByText('Holiday')).toBeTruthy()
})
