// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import toast from 'react-hot-toast'
import { Route, Routes, useNavigate, type NavigateOptions } from 'react-router'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Artwork } from '../../shared/artwork'
import type { SceneOrRecentSend, WallSendRequest, WallSendResult } from '../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../shared/bridge/settings'
import { buildArtworkRecipe } from '../../shared/frameMatting'
import { Toaster } from '../parts/Toaster'
import { openTestWindow } from '../testWindow'
import { WallScreen } from './WallScreen'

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

const tvKeys = ['Left', 'Right']
const panels = tvKeys.map((tvKey, place) => {
  return { tvKey, x: place * 150, y: 0, sizeInches: 55, orientation: 'landscape' } as const
})
const wall: Wall = { id: 'wall', name: 'Hall', gapCm: 5, bezel: 'gray', panels }
const scene = {
  id: 'scene',
  wallId: 'wall',
  name: 'Evening',
  saved: true,
  goesWithWall: true,
  tvs: [] as object[],
}
const isThere = (name: string) => screen.queryAllByRole('button', { name }).length > 0

const artwork = (title: string) => ({ id: title, localPath: `/${title}.jpg`, title })

/** Ends the download of an address that contains "slow". */
let endSlowDownload = () => {}

let runningDownloads = 0
/** Takes a second. If several downloads share the home's internet connection, each takes longer. */
async function downloadOverSharedConnection(): Promise<string> {
  runningDownloads += 1
  for (let leftMs = 1000; leftMs > 0; leftMs -= 100 / runningDownloads) {
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  runningDownloads -= 1
  return '/temp/found.jpg'
}

/** Opens a wall of two TVs, with two pictures in its tray. */
async function openTray() {
  const shown = { contentId: '1', thumbnail: 'data:,sent' }
  let endSend: ((results: WallSendResult[]) => void) | null = null
  let go: ReturnType<typeof useNavigate> = () => {}
  const Go = () => {
    go = useNavigate()
    return null
  }
  const sendImages = ['One', 'Two'].map(artwork)
  const window = openTestWindow(
    <>
      <Go />
      <Routes>
        <Route path="/walls/:wallId/*" element={<WallScreen />} />
      </Routes>
      <Toaster />
    </>,
    {
      at: { pathname: '/walls/wall', state: { sendImages } },
      bridge: {
        file: {
          copyToTemp: (path) => (path === '/Slow.jpg' ? new Promise(() => {}) : `/temp${path}`) as string,
          deleteTemp: () => true,
        },
        image: {
          getDimensions: (path) =>
            path.includes('Upright') ? { width: 2160, height: 3840 } : { width: 1600, height: 900 },
          downloadOriginal: (url) =>
            (url.includes('slow')
              ? new Promise((resolve) => (endSlowDownload = () => resolve('/temp/late.jpg')))
              : url.includes('Large')
                ? downloadOverSharedConnection()
                : '/temp/found.jpg') as string,
        },
        settings: { replaceWalls: (walls) => ({ walls }) as never },
        walls: {
          send: () => new Promise<WallSendResult[]>((resolve) => (endSend = resolve)) as never,
          listSetups: () =>
            [scene, { ...scene, id: 'b' }, { ...scene, id: 'c', goesWithWall: false }] as SceneOrRecentSend[],
          saveCurrent: (_, name) => ({ setup: { name }, missing: 0, renamedFrom: 'Evening' }) as never,
          retryOffline: () => {},
          getStatus: () => tvKeys.map((tvKey) => ({ tvKey, state: 'authorized', orientation: null })),
          getCurrentArt: () => ({ ...shown, version: null, categoryId: null, artMode: 'on' }),
        },
      },
      prepare: ({ getActions }) => {
        getActions().tvManagement.setSelectedTVs(
          tvKeys.map((name, index) => ({ ip: `10.0.0.${index}`, deviceKey: name, name })),
        )
        getActions().walls.setItems([wall])
      },
    },
  )
  await screen.findByRole('button', { name: 'One' })
  return {
    ...window,
    /** The piece that all TVs show. Sent pictures get the id "1". */
    shown,
    go: (to: string, options?: NavigateOptions) => act(async () => void (await go(to, options))),
    /** Waits until a send has begun, and ends it. */
    endSend: async (...tvKeys: string[]) => {
      await waitFor(() => expect(endSend).toBeTruthy())
      act(() => endSend!(tvKeys.map((tvKey) => ({ tvKey, success: true, contentId: '1', categoryId: null }))))
      endSend = null
    },
  }
}

/** Gives a picture of the tray to a TV by keyboard. */
function give(picture: string, tv: string) {
  fireEvent.click(screen.getAllByRole('button', { name: picture })[0]!)
  fireEvent.keyDown(screen.getByRole('button', { name: tv }), { key: 'Enter' })
}

test('the art that was chosen for a TV is removed when the TV is taken off the wall', async () => {
  const { go, store } = await openTray()
  give('One', 'Right')
  fireEvent.click(screen.getByRole('button', { name: 'Right' }))
  await screen.findByRole('button', { name: 'Done' })
  await go('/walls/wall/edit')
  act(() => void store.getActions().walls.save([{ ...wall, panels: panels.slice(0, 1) }]))
  await go('/walls/wall')
  expect(isThere('Send')).toBe(true)
  expect(screen.getByRole('button', { name: 'Left' }).closest('[data-faded]')).toBeNull()
})

test('a wall’s last TV gets the whole picture, and a wall without TVs offers no send', async () => {
  const { go, store, callsTo, endSend } = await openTray()
  const keepOnly = (...tvKeys: string[]) =>
    act(() =>
      store
        .getActions()
        .tvManagement.setSelectedTVs(tvKeys.map((deviceKey) => ({ ip: '10.0.0.1', deviceKey }))),
    )
  keepOnly('Right')
  fireEvent.click(screen.getByRole('button', { name: 'Clear all art' }))
  await go('/walls/wall', { state: { sendImages: [artwork('Three')] } })
  fireEvent.click(await screen.findByRole('button', { name: 'Send to 1 TV' }))
  const assignments = [{ tvKey: 'Right', artwork: { title: 'Three' } }]
  await waitFor(() => expect(callsTo('walls.send')).toMatchObject([[{ assignments }]]))
  await endSend('Right')
  await waitFor(() => expect(isThere('Three')).toBe(false))

  await go('/walls/wall', { state: { sendImages: [artwork('Four')] } })
  await screen.findByRole('button', { name: 'Send to 1 TV' })
  keepOnly('Elsewhere')
  await screen.findByText("This wall's TVs were removed from Orvella.")
  expect(screen.queryByRole('button', { name: /^Send/ })).toBeNull()
})

test.each([
  ['another picture', 'Two', ['Two'], 'Send to 1 TV'],
  ['the same picture', 'One', ['One', 'Two'], 'Send to 1 TV'],
])('after a send, %s stays that was given to another TV during it', async (_, picture, left, label) => {
  const { endSend } = await openTray()
  give('One', 'Left')
  fireEvent.click(await screen.findByRole('button', { name: 'Send to 1 TV' }))
  give(picture, 'Right')
  await screen.findByRole('button', { name: 'Send to 2 TVs' })
  await endSend('Left')
  await screen.findByRole('button', { name: label })
  expect(['One', 'Two'].filter(isThere)).toEqual(left)
  fireEvent.click(screen.getByRole('button', { name: label }))
  await endSend('Right')
  await waitFor(() => expect(['One', 'Two'].filter(isThere)).toEqual([]))
})

test('art that was given to a TV is still there after a look at another screen, and more art joins it', async () => {
  const { go } = await openTray()
  give('One', 'Left')
  await go('/elsewhere')
  expect(isThere('Send to 1 TV')).toBe(false)
  await go('/walls/wall', { state: { sendImages: [artwork('Three')] } })
  await screen.findByRole('button', { name: 'Three' })
  expect(['One', 'Two', 'Send to 1 TV'].filter(isThere)).toHaveLength(3)
})

test('while more art is loaded, the earlier art can’t be sent by mistake', async () => {
  const { go } = await openTray()
  give('One', 'Left')
  await go('/walls/wall', { state: { sendImages: [artwork('Slow')] } })
  await screen.findByRole('list', { name: 'Preparing art' })
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Send to 1 TV' }).disabled).toBe(true)
})

test('a picture that was cropped on another computer is sent whole, and is recorded like that', async () => {
  const { go, callsTo, endSend } = await openTray()
  const recipe = buildArtworkRecipe({ orientationMode: 'landscape', cropSelection: { xPct: 0, yPct: 0, widthPct: 0.5, heightPct: 0.5 } }) // prettier-ignore
  const found = {
    id: 7,
    source: 'met',
    title: 'Hills',
    urls: { full: 'https://museum.example/7.jpg' },
    recipe,
  }
  await go('/walls/wall', { state: { sendImages: [found] } })
  await screen.findByRole('button', { name: 'Hills' })
  give('Hills', 'Left')
  fireEvent.click(await screen.findByRole('button', { name: 'Send to 1 TV' }))
  await waitFor(() => expect(callsTo('walls.send')).toHaveLength(1))
  const [{ assignments }] = callsTo('walls.send')[0] as [WallSendRequest]
  expect(assignments!.map(({ artwork }) => [artwork?.title, artwork?.recipe])).toEqual([['Hills', undefined]])
  await endSend('Left')
})

/** A painting that a collection has as a file, cropped for one TV. */
const savedPainting = (title: string, recipe?: Artwork['recipe']) => ({
  ...artwork(title),
  original: { source: 'met', id: title },
  recipe,
  originalRemoteEntry: { urls: { full: `https://museum.example/${title}.jpg` } },
})

test('of several paintings that are added together, those cropped for an upright TV are sent whole to others', async () => {
  const { go, callsTo, endSend } = await openTray()
  fireEvent.click(screen.getByRole('button', { name: 'Clear all art' }))
  const sendImages = ['Upright', 'Wide'].map((title) => savedPainting(title))
  await go('/walls/wall', { state: { sendImages } })
  await screen.findByRole('button', { name: 'Upright' })
  give('Upright', 'Left')
  give('Wide', 'Right')
  fireEvent.click(screen.getByRole('button', { name: 'Send to 2 TVs' }))
  await waitFor(() => expect(callsTo('walls.send')).toHaveLength(1))
  const [{ assignments }] = callsTo('walls.send')[0] as [WallSendRequest]
  expect(assignments!.map(({ imagePath }) => imagePath)).toEqual(['/temp/found.jpg', '/temp/Wide.jpg'])
  await endSend('Left', 'Right')
})

test('many paintings that are added together all arrive whole, although each takes a second to download', async () => {
  const { go, callsTo, endSend } = await openTray()
  fireEvent.click(screen.getByRole('button', { name: 'Clear all art' }))
  vi.useFakeTimers({ shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  const titles = Array.from({ length: 15 }, (_, index) => `Large Upright ${index}`)
  await go('/walls/wall', { state: { sendImages: titles.map((title) => savedPainting(title)) } })
  await act(() => vi.advanceTimersByTimeAsync(20_000))
  for (const title of titles) give(title, 'Left')
  fireEvent.click(screen.getByRole('button', { name: /^Send 15 pieces/ }))
  await waitFor(() => expect(callsTo('walls.send')).toHaveLength(1))
  const [{ assignments }] = callsTo('walls.send')[0] as [WallSendRequest]
  expect(new Set(assignments!.map(({ imagePath }) => imagePath))).toEqual(new Set(['/temp/found.jpg']))
  await endSend('Left')
})

test.each([
  { crop: 'the automatic crop', title: 'Hills', yPct: 0.125, part: 'whole', sent: '/temp/found.jpg' },
  { crop: "the user's crop", title: 'Hills', yPct: 0, part: 'as it is', sent: '/temp/Hills.jpg' },
  { crop: "the user's upright crop", title: 'Upright', yPct: 0, part: 'as it is', sent: '/temp/Upright.jpg' },
])('a painting that was saved with $crop for a TV spans the wall $part', async ({ title, yPct, sent }) => {
  const { go, callsTo, endSend } = await openTray()
  fireEvent.click(screen.getByRole('button', { name: 'Clear all art' }))
  const cropSelection = { xPct: 0, yPct, widthPct: 1, heightPct: 0.75 }
  const saved = savedPainting(title, buildArtworkRecipe({ orientationMode: 'landscape', cropSelection }))
  await go('/walls/wall', { state: { sendImages: [saved] } })
  const send = await screen.findByRole('button', { name: 'Send to Wall' })
  const previews = [...screen.getByRole('button', { name: 'Left' }).querySelectorAll('img')]
  expect(previews.map(({ src }) => decodeURIComponent(src).includes(sent))).toEqual([true, true])
  fireEvent.click(send)
  await waitFor(() => expect(callsTo('walls.send')).toHaveLength(1))
  expect(callsTo('walls.send')[0]).toMatchObject([{ mode: 'split', imagePath: sent }])
  await endSend('Left', 'Right')
  await waitFor(() => expect(callsTo('file.deleteTemp')).toContainEqual([sent]))
})

test('if a museum answers too slowly, the wall gets the saved file of its painting', async () => {
  const { go, callsTo, endSend } = await openTray()
  fireEvent.click(screen.getByRole('button', { name: 'Clear all art' }))
  const saved = {
    ...artwork('Hills'),
    original: { source: 'met', id: '7' },
    originalRemoteEntry: { urls: { full: 'https://slow.example/7.jpg' } },
  }
  vi.useFakeTimers({ shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  await go('/walls/wall', { state: { sendImages: [saved] } })
  await waitFor(() => expect(callsTo('image.downloadOriginal')).toHaveLength(1))
  await act(() => vi.advanceTimersByTimeAsync(10_000))
  fireEvent.click(await screen.findByRole('button', { name: 'Send to Wall' }))
  await waitFor(() => expect(callsTo('walls.send')).toMatchObject([[{ imagePath: '/temp/Hills.jpg' }]]))
  await endSend('Left', 'Right')
  endSlowDownload()
  await waitFor(() => expect(callsTo('file.deleteTemp')).toContainEqual(['/temp/late.jpg']))
})

test('a picture that loads slowly doesn’t replace one that the user has chosen later', async () => {
  const { go } = await openTray()
  fireEvent.click(screen.getByRole('button', { name: 'Clear all art' }))
  const slow = { id: 8, title: 'Slow lake', urls: { full: 'https://slow.example/8.jpg' } }
  for (const picture of [slow, artwork('Three')])
    await go('/walls/wall', { state: { sendImages: [picture] } })
  endSlowDownload()
  await waitFor(() => expect(screen.queryByRole('list', { name: 'Preparing art' })).toBeNull())
  expect(['Slow lake', 'Three'].filter(isThere)).toEqual(['Three'])
})

test('while art is sent to a wall, Orvella asks before it quits', async () => {
  const { callsTo, endSend } = await openTray()
  const isBusy = () => callsTo('window.setBusy').at(-1)
  give('One', 'Left')
  fireEvent.click(await screen.findByRole('button', { name: 'Send to 1 TV' }))
  await waitFor(() => expect(isBusy()).toEqual([true]))
  await endSend('Left')
  await waitFor(() => expect(isBusy()).toEqual([false]))
})

test('a user who returns to the wall during a send sees its progress', async () => {
  const { go, fire, endSend } = await openTray()
  give('One', 'Left')
  fireEvent.click(await screen.findByRole('button', { name: 'Send to 1 TV' }))
  await go('/elsewhere')
  act(() => fire('walls.onSendProgress', { tvKey: 'Left', status: 'sending', index: 0, total: 1 }))
  await go('/walls/wall')
  await screen.findByText('Sending')
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Send to 1 TV' }).disabled).toBe(true)
  await endSend('Left')
  await waitFor(() => expect(screen.queryByText('Sending')).toBeNull())
})

test('after a send, the wall never shows the earlier art of its TVs again', async () => {
  const { shown, fire, endSend } = await openTray()
  Object.assign(shown, { contentId: '0', thumbnail: 'data:,earlier' })
  for (const tvKey of tvKeys) act(() => fire('walls.onArtChanged', { tvKey }))
  fireEvent.click(screen.getByRole('button', { name: 'Remove Two' }))
  fireEvent.click(await screen.findByRole('radio', { name: /^Same on each/ }))
  fireEvent.click(await screen.findByRole('button', { name: 'Send to Wall' }))
  const hasEarlierArt = () => document.querySelector('img[src="data:,earlier"]') !== null
  await endSend(...tvKeys)
  await screen.findByText('Sent to 2 TVs')
  expect(hasEarlierArt()).toBe(false)

  Object.assign(shown, { contentId: '1', thumbnail: 'data:,sent' })
  for (const tvKey of tvKeys) act(() => fire('walls.onArtChanged', { tvKey }))
  await waitFor(() => expect(isThere('One')).toBe(false))
  expect(hasEarlierArt()).toBe(false)
})

test('a picture that the user frames anew while the wall still shows the last send stays in the tray', async () => {
  const { shown, fire, endSend } = await openTray()
  Object.assign(shown, { contentId: '0' })
  for (const tvKey of tvKeys) act(() => fire('walls.onArtChanged', { tvKey }))
  fireEvent.click(screen.getByRole('button', { name: 'Remove Two' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Send to Wall' }))
  await endSend(...tvKeys)
  await screen.findByText('Sent to 2 TVs')
  const zoom = () => screen.getByRole<HTMLInputElement>('slider')
  fireEvent.change(zoom(), { target: { value: '2' } })
  const chosen = zoom().value

  Object.assign(shown, { contentId: '1' })
  for (const tvKey of tvKeys) act(() => fire('walls.onArtChanged', { tvKey }))
  await waitFor(() => expect(screen.queryAllByText('Up next')).toEqual([]))
  expect(zoom().value).toBe(chosen)
})

test('a preview is still marked as not sent when an automation sends art to another TV', async () => {
  const { fire } = await openTray()
  fireEvent.click(screen.getByRole('button', { name: 'Remove Two' }))
  await screen.findByText(/not on your TVs yet/)
  act(() => fire('walls.onSendProgress', { tvKey: 'Bedroom', status: 'done' }))
  screen.getByText(/not on your TVs yet/)
})

test("the mark of an automation's failed send disappears", async () => {
  const { fire } = await openTray()
  act(() => fire('walls.onSendProgress', { tvKey: 'Left', status: 'failed', error: 'Not connected' }))
  await screen.findByText("Couldn't send")
  await waitFor(() => expect(screen.queryByText("Couldn't send")).toBeNull())
})

test('a wall connects only its own TVs, and tells the user what is deleted with it and what was renamed', async () => {
  const { callsTo, go } = await openTray()
  expect(callsTo('walls.retryOffline')).toEqual([[tvKeys, { wakes: false }]])
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Second' } })
  fireEvent.click(screen.getAllByRole('button', { name: 'Save' }).at(-1)!)
  await screen.findByText('Renamed Evening to Second')

  await go('/walls/wall/edit')
  fireEvent.click(await screen.findByRole('button', { name: 'Delete Hall' }))
  await screen.findByText(/This arrangement and its 2 scenes are removed/)
})
