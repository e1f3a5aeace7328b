// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import toast from 'react-hot-toast'
import { Route, Routes } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import type { Scene, SceneItem, SceneShowResult } from '../../shared/bridge/scenesAndWalls'
import type { PooledTvArt } from '../../shared/bridge/tv'
import { Toaster } from '../parts/Toaster'
import { openTestWindow } from '../testWindow'
import { countTvsShowing, sceneTvStatusLabel } from './sceneTvStatus'
import { SceneDetail } from './SceneDetail'
import { ScenesScreen } from './ScenesScreen'

afterEach(() => {
  cleanup()
  toast.remove()
  vi.useRealTimers()
})
globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
}
// The library for toasts calls this to find out whether the user prefers reduced motion.
globalThis.matchMedia ??= () => ({ matches: true }) as MediaQueryList

const version = '2030:01:01 10:00:00'
const item = (tvKey: string, contentId: string | null): SceneItem => ({
  tvKey,
  tvName: tvKey,
  contentId,
  categoryId: null,
  thumb: null,
  thumbUrl: null,
  source: null,
})
const sceneOf = (...items: SceneItem[]): Scene => ({
  id: 'one',
  name: 'Evening',
  wallId: null,
  emoji: null,
  color: null,
  createdAt: '',
  updatedAt: '',
  shownAt: null,
  items,
})

/** Opens the scenes screen with two TVs that are online. Both show the piece MY_F1. */
async function openScenes(
  scenes: Scene | Scene[],
  results: SceneShowResult[] | Error | (() => Promise<SceneShowResult[]>) = [],
) {
  const list = [scenes].flat()
  const art: PooledTvArt = { contentId: 'MY_F1', version, categoryId: null, thumbnail: 'x', artMode: 'on' }
  const window = openTestWindow(
    <>
      <Routes>
        <Route path="/scenes" element={<ScenesScreen />} />
        <Route path="/scenes/:sceneId" element={<SceneDetail />} />
        <Route path="*" element="Elsewhere" />
      </Routes>
      <Toaster />
    </>,
    {
      at: '/scenes',
      bridge: {
        scenes: {
          list: () => list,
          show: () => {
            if (results instanceof Error) throw results
            return typeof results === 'function' ? (results() as never) : results
          },
          rename: () => null,
          delete: () => {
            throw new Error('No')
          },
        },
        walls: {
          getStatus: () =>
            ['hall', 'den'].map((tvKey) => ({ tvKey, state: 'authorized' as const, orientation: null })),
          getCurrentArt: () => art,
        },
      },
      prepare: ({ getActions }) =>
        getActions().tvManagement.setSelectedTVs([{ ip: '10.0.0.1', deviceKey: 'hall', name: 'Hall' }]),
    },
  )
  await act(() => Promise.resolve())
  await screen.findByText(list[0]!.name)
  return window
}

test.each<[string, (string | null)[]]>([
  ['Showing now', ['MY_F1', 'MY_F1']],
  ['1 of 2 showing', ['MY_F1', null]],
  ['2 TVs', ['MY_F2', null]],
  ['1 TV', [null]],
])('the card of a scene says "%s" if its pieces are %j', async (badge, pieces) => {
  await openScenes(sceneOf(...pieces.map((id, index) => item(index ? 'den' : 'hall', id))))
  await screen.findByText(badge)
})

test("a scene isn't showing if its TV has given the id of its deleted piece to another picture", async () => {
  const deleted = { ...item('den', 'MY_F1'), version: '2029:01:01 10:00:00' }
  await openScenes(sceneOf({ ...item('hall', 'MY_F1'), version }, deleted))
  await screen.findByText('1 of 2 showing')
})

const off: SceneShowResult = { tvKey: 'hall', success: false, error: 'Not connected' }
const up: SceneShowResult = { tvKey: 'den', success: true }
const replaced: SceneShowResult = { ...up, skipped: true }
const again: SceneShowResult = { ...up, reuploaded: true, firstSend: false }
test.each<[string, SceneShowResult[] | Error]>([
  ['Showing Evening', []],
  ['Showing Evening', [up, { ...again, firstSend: true }]],
  ['Showing Evening. One TV had deleted the art, so it was sent again.', [up, again]],
  ['Showing Evening. 2 TVs had deleted the art, so it was sent again.', [again, again]],
  ["Couldn't show Evening: Not connected", [off]],
  [
    "Couldn't show Evening: The TV didn't take the picture.",
    [{ ...off, error: 'Transfer to 10.0.0.1:4000 failed: connect ECONNREFUSED' }],
  ],
  ['Evening is up, except on Hall, TV: Not connected', [off, up, { ...off, tvKey: 'gone' }]],
  ['Evening is up, except on TV: Removed from Orvella', [up, { ...off, tvKey: 'gone' }]],
  ['Showing Evening', [up, replaced]],
  ['That scene is gone.', new Error('That scene is gone.')],
])('after a scene was shown, the user reads "%s"', async (text, results) => {
  const { callsTo } = await openScenes(sceneOf(item('hall', 'MY_F1')), results)
  const card = screen.getByRole('button', { name: 'Show Evening' })
  fireEvent.click(card)
  fireEvent.click(card)
  await screen.findByText(text)
  expect(callsTo('scenes.show')).toEqual([['one']])
})

test('another scene can be shown at once, and only its result is reported', async () => {
  const ends: (() => void)[] = []
  const scene = sceneOf(item('hall', 'MY_F1'))
  const { callsTo } = await openScenes([scene, { ...scene, id: 'two', name: 'Morning' }], () => {
    const result = ends.length === 0 ? replaced : up
    return new Promise((resolve) => ends.push(() => resolve([result])))
  })
  for (const name of ['Evening', 'Morning', 'Morning']) {
    fireEvent.click(screen.getByRole('button', { name: `Show ${name}` }))
  }
  expect(callsTo('scenes.show')).toEqual([['one'], ['two']])
  await act(async () => ends[0]!())
  expect(screen.getByText('Showing…')).toBeTruthy()
  await act(async () => ends[1]!())
  await screen.findByText('Showing Morning')
  expect(screen.queryByText('Showing Evening')).toBeNull()
})

test('a scene that is opened while the TVs switch to it says so, and can’t be shown twice', async () => {
  let end = () => {}
  const results = () => new Promise<SceneShowResult[]>((resolve) => (end = () => resolve([up])))
  const { callsTo } = await openScenes(sceneOf(item('hall', null)), results)
  fireEvent.click(screen.getByRole('button', { name: 'Show Evening' }))
  fireEvent.click(screen.getByRole('button', { name: 'Open Evening' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Showing…' }))
  await act(async () => end())
  await screen.findByRole('button', { name: 'Show on TVs' })
  expect(callsTo('scenes.show')).toHaveLength(1)
})

test('while a scene is being shown, Orvella asks before it quits', async () => {
  let end = () => {}
  const results = () => new Promise<SceneShowResult[]>((resolve) => (end = () => resolve([up])))
  const { callsTo } = await openScenes(sceneOf(item('hall', null)), results)
  fireEvent.click(screen.getByRole('button', { name: 'Show Evening' }))
  expect(callsTo('window.setBusy')).toEqual([[true]])
  await act(async () => end())
  expect(callsTo('window.setBusy')).toEqual([[true], [false]])
})

test('a new name appears at once, and a scene that could not be deleted reappears', async () => {
  const { callsTo } = await openScenes(sceneOf(item('hall', null)))
  const rename = (name: string) => {
    fireEvent.doubleClick(screen.getByText(/Evening|Night/))
    const field = screen.getByLabelText('Scene name')
    fireEvent.change(field, { target: { value: name } })
    fireEvent.keyDown(field, { key: 'Enter' })
  }
  rename(' Night ')
  expect(screen.getByText('Night')).toBeTruthy()
  rename('  ')
  expect(callsTo('scenes.rename')).toEqual([['one', 'Night']])

  fireEvent.click(screen.getByRole('button', { name: 'Delete Night' }))
  fireEvent.click(screen.getByRole('button', { name: 'Delete' }))
  await waitFor(() => expect(callsTo('scenes.delete')).toHaveLength(1))
  await screen.findByText('Evening')
})

const connected = { state: 'authorized', contentId: null } as const
test.each([
  ['Offline', 'a', undefined, undefined],
  ['Sent when first shown', null, connected, undefined],
  ['Showing something else', 'a', connected, undefined],
  ['Showing this', 'a', { ...connected, contentId: 'a' }, undefined],
  ['Art mode off', 'a', { ...connected, contentId: 'a', artMode: 'off' }, undefined],
  ['Sending…', null, connected, { status: 'uploading', firstSend: true }],
  ['Sending again…', 'a', undefined, { status: 'uploading' }],
  ["Didn't work", 'a', connected, { status: 'failed' }],
] as const)('a TV of a scene is described as "%s"', (text, contentId, live, progress) => {
  expect(sceneTvStatusLabel({ contentId }, live, progress)).toBe(text)
})

test.each([
  ['has disconnected', { state: 'disconnected' }],
  ['shows a programme', { state: 'authorized', artMode: 'off' }],
] as const)('a TV that %s does not count as showing the scene', (_, den) => {
  const items = [item('hall', 'a'), item('den', 'b')]
  const live = { hall: { ...connected, contentId: 'a' }, den: { ...den, contentId: 'b' } }
  expect(countTvsShowing(items, live)).toBe(1)
})
