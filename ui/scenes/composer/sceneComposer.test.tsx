// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import toast from 'react-hot-toast'
import { Route, Routes } from 'react-router'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Scene, SceneItem, SceneTvArt } from '../../../shared/bridge/scenesAndWalls'
import { Toaster } from '../../parts/Toaster'
import { openTestWindow } from '../../testWindow'
import { SceneArtPicker } from './SceneArtPicker'
import { SceneComposer } from './SceneComposer'
import type { ComposerTv } from './sceneForm'

afterEach(() => {
  cleanup()
  toast.remove()
})
globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
}
globalThis.matchMedia ??= () => ({ matches: true }) as MediaQueryList
for (const side of ['clientWidth', 'clientHeight']) {
  Object.defineProperty(HTMLElement.prototype, side, { configurable: true, value: 1000 })
}

const tvKeys = ['Hall', 'Den']
const item: Partial<SceneItem> = { tvKey: 'Hall', tvName: 'Hall', contentId: 'MY_F1' }
const scene = { id: 'one', name: 'Evening', emoji: null, color: null, items: [item] } as Scene

function open(at: string, list: () => Scene[]) {
  return openTestWindow(
    <>
      <Routes>
        <Route path="/scenes/new" element={<SceneComposer />} />
        <Route path="/scenes/:sceneId/edit" element={<SceneComposer />} />
        <Route path="*" element="Elsewhere" />
      </Routes>
      <Toaster />
    </>,
    {
      at,
      bridge: {
        scenes: { list, save: (request) => ({ ...scene, ...request }) as Scene },
        walls: {
          getStatus: () =>
            tvKeys.map((tvKey) => ({ tvKey, state: 'authorized' as const, orientation: null })),
          getCurrentArt: () => ({
            contentId: 'MY_F1',
            version: null,
            categoryId: null,
            thumbnail: 'data:,x',
            artMode: 'on',
          }),
        },
      },
      prepare: ({ getActions }) =>
        getActions().tvManagement.setSelectedTVs(
          tvKeys.map((name, index) => ({ ip: `10.0.0.${index}`, deviceKey: name, name })),
        ),
    },
  )
}

test('only TVs that are online are added to a scene with what they show', async () => {
  const { fire } = open('/scenes/new', () => [])
  await screen.findByRole('button', { name: 'Add Den with what it shows now' })
  act(() => fire('walls.onTvState', { tvKey: 'Den', state: 'disconnected' }))
  await screen.findByRole('button', { name: 'Choose art for Den' })
  fireEvent.click(screen.getByRole('button', { name: 'Add all TVs' }))
  expect(screen.getByRole('button', { name: /^Create/ }).textContent).toBe('Create · 1 TV')
})

test('all TVs are asked for their orientation, because they may have been turned since it was saved', async () => {
  const { callsTo } = open('/scenes/new', () => [])
  await screen.findByRole('button', { name: 'Add all TVs' })
  expect(callsTo('walls.updateOrientations')).toEqual([[tvKeys]])
})

test('if the scenes can not be read, the editor says so and keeps the changes', async () => {
  let isReadable = false
  const read = () => {
    if (!isReadable) throw new Error('The disk is full.')
    return [scene]
  }
  const { fire, callsTo } = open('/scenes/one/edit', read)
  await screen.findByText("Couldn't read your scenes: The disk is full.")
  const readAgain = () => act(async () => fire('scenes.onChanged', {}))
  isReadable = true
  await readAgain()
  const name = await screen.findByDisplayValue('Evening')
  fireEvent.change(name, { target: { value: 'Late evening' } })
  isReadable = false
  await readAgain()
  expect(screen.getByLabelText('Scene name')).toHaveProperty('value', 'Late evening')
  fireEvent.click(screen.getByRole('button', { name: /^Save/ }))
  await screen.findByText('Elsewhere')
  expect(callsTo('scenes.save')).toMatchObject([[{ id: 'one', name: 'Late evening' }]])
})

test('the zoom buttons of the art picker change the size of its pictures', async () => {
  const [tv] = tvKeys.map((tvKey) => ({ tvKey, name: tvKey }) as ComposerTv)
  const art = { current: null, items: [{ contentId: 'MY_F1', title: 'Sea' }] } as unknown as SceneTvArt
  openTestWindow(
    <SceneArtPicker connected tv={tv!} onChoosePiece={() => {}} onChooseArt={() => {}} onClose={() => {}} />,
    { bridge: { scenes: { tvLibrary: () => art, tvThumbnail: () => null } } },
  )
  await screen.findByRole('button', { name: 'Sea' })
  const columns = () => document.querySelector<HTMLElement>('[data-zoom-grid]')!.style.gridTemplateColumns
  expect(columns()).toContain('repeat(3,')
  fireEvent.click(screen.getByRole('button', { name: 'Larger thumbnails' }))
  expect(columns()).toContain('repeat(2,')
})

test('the art picker loads the thumbnails of visible pieces first, because large TVs need minutes for all', async () => {
  const items = Array.from({ length: 500 }, (_, place) => ({
    contentId: `MY_F${place}`,
    title: `Sea ${place}`,
  }))
  const waiting = new Map<string, () => void>()
  const tvThumbnail = (_tv: string, contentId: string) =>
    new Promise<null>((resolve) => waiting.set(contentId, () => resolve(null)))
  openTestWindow(
    <SceneArtPicker
      connected
      tv={{ tvKey: 'Hall', name: 'Hall' } as ComposerTv}
      onChoosePiece={() => {}}
      onChooseArt={() => {}}
      onClose={() => {}}
    />,
    { bridge: { scenes: { tvLibrary: () => ({ current: null, items }) as never, tvThumbnail } } },
  )
  await screen.findByRole('button', { name: 'Sea 499' })
  await waitFor(() => expect(waiting.size).toBe(4))
  const place = vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect')
  onTestFinished(() => place.mockRestore())
  place.mockReturnValue({ top: -20_000, height: 90_000, left: 0, width: 1000 } as DOMRect)
  fireEvent.scroll(window)
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Sea 499' })).toBeNull())
  for (const answer of waiting.values()) answer()
  await waitFor(() => expect(waiting.size).toBe(8))
  const visible = screen
    .getAllByRole('button', { name: /^Sea/ })
    .map((tile) => tile.getAttribute('aria-label'))
  const asked = [...waiting.keys()].slice(4).map((contentId) => contentId.replace('MY_F', 'Sea '))
  expect(visible).toEqual(expect.arrayContaining(asked))
})
