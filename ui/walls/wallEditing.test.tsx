// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import { Route, Routes } from 'react-router'
import { afterEach, expect, test } from 'vitest'
import type { AppSettings, Wall, WallPanel } from '../../shared/bridge/settings'
import { openTestWindow } from '../testWindow'
import { WallScreen } from './WallScreen'

afterEach(cleanup)
globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
}

const panel = (tvKey: string, x: number): WallPanel => ({
  tvKey,
  x,
  y: 0,
  sizeInches: 65,
  orientation: 'landscape',
})
const stairs: Wall = {
  id: 'stairs/1',
  name: 'Stairs',
  gapCm: 5,
  bezel: 'gray',
  panels: [panel('hall', 0), panel('gone', 148.9)],
}
const loft: Wall = { ...stairs, id: 'loft', name: 'Loft', panels: [panel('attic', 0)] }
const tvs = [
  { ip: '10.0.0.1', deviceKey: 'hall', name: 'Hall' },
  { ip: '10.0.0.2', deviceKey: 'attic', name: 'Attic' },
  { ip: '10.0.0.3', deviceKey: 'den', name: 'Den', modelName: 'QE43LS03', orientation: 'portrait' as const },
]

async function edit(wall: Wall = stairs, place = 'edit') {
  const { store, callsTo, ...window } = openTestWindow(
    <Routes>
      <Route path="/walls/:wallId/*" element={<WallScreen />} />
      <Route path="/" element="Home" />
    </Routes>,
    {
      at: `/walls/${encodeURIComponent(wall.id)}/${place}`,
      bridge: {
        settings: {
          get: () => ({ walls: [wall, loft] }) as AppSettings,
          replaceWalls: (walls = []) => ({ walls }) as AppSettings,
        },
        walls: { getStatus: () => [], retryOffline: () => {} },
      },
      prepare: ({ getActions }) => getActions().tvManagement.setSelectedTVs(tvs),
    },
  )
  expect(screen.getByText('Loading…')).toBeTruthy()
  await act(() => store.getActions().walls.load())
  const stored = () => store.getState().walls.items[0]!
  const saves = () => callsTo('settings.replaceWalls').length
  return { ...window, store, stored, saves }
}

const gap = () => screen.getByRole('spinbutton', { name: 'Gap between screens' })

test('a new TV is placed beside the others, and a TV of another wall can not be added', async () => {
  const { stored } = await edit()
  expect(screen.getByRole('switch', { name: 'Attic on this wall' })).toHaveProperty('disabled', true)
  expect(screen.getByText('On Loft')).toBeTruthy()
  fireEvent.click(screen.getByRole('switch', { name: 'Den on this wall' }))
  expect(stored().panels[2]).toMatchObject({ tvKey: 'den', sizeInches: 43, orientation: 'portrait', y: 0 })
  expect(stored().panels[2]!.x).toBeCloseTo(148.9 + 143.9 + 5, 1)

  fireEvent.click(screen.getByRole('button', { name: 'Remove' }))
  fireEvent.click(screen.getByRole('switch', { name: 'Hall on this wall' }))
  expect(stored().panels.map(({ tvKey }) => tvKey)).toEqual(['den'])
  expect(screen.getByRole('button', { name: 'Grid' })).toHaveProperty('disabled', true)
})

test.each([
  ['2', 5],
  ['250', 100],
  ['', 5],
  ['12.5', 12.5],
])(
  'typing the gap "%s" results in %s cm, which is saved when the field loses the focus',
  async (typed, cm) => {
    const { stored, saves } = await edit({ ...stairs, gapCm: 20 })
    fireEvent.change(gap(), { target: { value: typed } })
    expect([gap(), saves()]).toMatchObject([{ value: typed }, 0])
    fireEvent.blur(gap())
    expect([stored().gapCm, saves(), gap()]).toMatchObject([cm, 1, { value: String(cm) }])
    expect(stored().panels[1]!.x).toBeCloseTo(143.9 + cm, 1)
  },
)

test('a name that is being typed is kept when the host sends a changed wall', async () => {
  const { store, stored } = await edit()
  const name = screen.getByRole('textbox', { name: 'Wall name' })
  fireEvent.change(name, { target: { value: ' Steps ' } })
  act(() => store.getActions().walls.setItems([{ ...stairs, bezel: 'teak' }, loft]))
  expect(name).toHaveProperty('value', ' Steps ')
  fireEvent.blur(name)
  expect(stored()).toMatchObject({ name: 'Steps', bezel: 'teak' })
  fireEvent.change(name, { target: { value: ' ' } })
  fireEvent.blur(name)
  expect(stored().name).toBe('Wall')
})

test('TVs whose bezels would overlap are moved apart', async () => {
  const { stored, saves } = await edit({ ...stairs, panels: [panel('hall', 0), panel('gone', 100)] })
  expect(stored().panels[1]!.x).toBe(148.9)
  expect(saves()).toBe(1)
})

test('a wall is renamed and deleted', async () => {
  const { stored, place } = await edit(stairs, '')
  fireEvent.click(screen.getByRole('button', { name: 'Rename wall' }))
  const name = screen.getByRole('textbox', { name: 'Wall name' })
  fireEvent.change(name, { target: { value: 'Steps' } })
  fireEvent.keyDown(name, { key: 'Enter' })
  expect(stored().name).toBe('Steps')

  fireEvent.click(screen.getByRole('button', { name: 'Edit wall' }))
  fireEvent.click(screen.getByRole('button', { name: 'Delete Steps' }))
  fireEvent.click(screen.getByRole('button', { name: 'Delete' }))
  await waitFor(() => expect(place().path).toBe('/'))
  expect(stored().id).toBe('loft')
})
