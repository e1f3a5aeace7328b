// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import { StoreProvider } from 'easy-peasy'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { Artwork } from '../../../shared/artwork'
import { createFakeBridge, type FakeAnswers } from '../../../shared/bridge/fake'
import type { UploadResult } from '../../../shared/bridge/sending'
import type { AppSettings } from '../../../shared/bridge/settings'
import type { TvConnectionStatus } from '../../../shared/bridge/tv'
import { codedError } from '../../../shared/errorCodes'
import {
  buildArtworkRecipe,
  buildArtworkVariantKey,
  createDefaultMatSettings,
} from '../../../shared/frameMatting'
import { installTestBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../appStore'
import { isAnyTvArtChangeUnderWay } from '../../tv/tvArtChangeUnderWay'
import { SendCardsCorner } from './cards/SendCardsCorner'
import { deliver } from './deliver'
import { readingTimes } from './showDeliveryResult'
import { TvSelectModal } from './TvSelectModal'
import { useDeliverAndHideCardOnLeave } from './useDeliverAndHideCardOnLeave'

const hall: WindowTv = { ip: '10.0.0.1', name: 'Hall', orientation: 'landscape' }
const attic: WindowTv = { ip: '10.0.0.2', name: 'Attic', orientation: 'portrait' }
const hills = artworkFromRecord({
  id: 7,
  source: 'met',
  urls: { full: 'https://art.example/7.jpg', thumb: 'https://art.example/t.jpg' },
})

/** A fake host. The names of its files show how the files were made. */
function installHost({
  image,
  reach = () => {},
  selectImage = () => null,
  settings,
}: {
  image?: FakeAnswers['image']
  reach?: () => void | Promise<void>
  selectImage?: () => null | Promise<null>
  settings?: FakeAnswers['settings']
} = {}) {
  const sent: UploadResult = {
    success: true,
    content_id: 'MY_F0001',
    category_id: 'MY-C0002',
    version: '2026:01:02 03:04:05',
    skippedDuplicate: false,
    image_hash: 'a',
  }
  const deleted: string[] = []
  const fake = createFakeBridge({
    tvConnection: {
      // The connected TV is always `hall`. So a test notices if a picture for `attic` is sent to the connected TV
      // instead.
      getStatus: () => ({ state: 'authorized', ip: hall.ip }) as TvConnectionStatus,
      reach,
    },
    settings,
    image: {
      downloadOriginal: () => '/tmp/download.jpg',
      frameForPanel: (_path, _recipe, { orientationMode }) => {
        const size = orientationMode === 'portrait' ? '2160x3840' : '3840x2160'
        return { path: `/tmp/${size}.jpg`, cropPct: null }
      },
      fitToTv: (path, { recipe }, orientation) =>
        recipe ? path : `/tmp/${orientation === 'portrait' ? '2160x3840' : '3840x2160'}.jpg`,
      upload: () => sent,
      ...image,
    },
    file: {
      copyToTemp: () => '/tmp/copy.jpg',
      deleteTemp: (path) => deleted.push(path) > 0,
    },
    tvArt: { selectImage },
  })
  installTestBridge(fake.bridge)
  return { ...fake, sent, deleted }
}

function openWindow(tvs = [hall, attic]) {
  appStore.getActions().tvManagement.setSelectedTVs(tvs)
  const wrapper = ({ children }: { children?: React.ReactNode }) => (
    <StoreProvider store={appStore}>
      {children}
      <SendCardsCorner />
    </StoreProvider>
  )
  const { result, unmount } = renderHook(() => useDeliverAndHideCardOnLeave(), { wrapper })
  const send = (image: Artwork, tv = hall) => result.current({ pictures: [{ image }], tv, isSendOnly: true })
  return { unmount, send }
}

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))
const uploadedTo = (host: ReturnType<typeof installHost>) =>
  host.callsTo('image.upload').map(([path, tv]) => [path, (tv as WindowTv).ip])

const said = vi.spyOn(toast, 'error')
const notSent = "Couldn't send the image to your TV. Make sure it's on and connected, then try again."

beforeEach(() => {
  Object.assign(readingTimes, { finishing: 1, beforeQuestion: 1, withoutQuestion: 1 })
})
afterEach(() => {
  cleanup()
  appStore.getActions().imageProgress.reset()
  appStore.getActions().showOnTvPrompt.hide()
  localStorage.clear()
})

test('a picture is fitted to its TV, sent there, and can then be shown', async () => {
  let finish = (_result: UploadResult) => {}
  const host = installHost({ image: { upload: () => new Promise((resolve) => (finish = resolve)) } })
  const { send } = openWindow()
  let sending!: ReturnType<typeof send>
  act(() => void (sending = send(hills, attic)))
  await screen.findByText('Transferring to Attic...')
  expect(screen.getByText('Sending to')).toBeTruthy()
  expect(isAnyTvArtChangeUnderWay()).toBe(true)
  expect(uploadedTo(host)).toEqual([['/tmp/2160x3840.jpg', attic.ip]])

  finish(host.sent)
  await screen.findByRole('button', { name: 'Show on TV' })
  expect(await sending).toMatchObject({ uploadCount: 1, duplicateCount: 0 })
  expect(screen.getByText('Sent to')).toBeTruthy()
  expect(isAnyTvArtChangeUnderWay()).toBe(false)
  expect(host.deleted).toEqual(['/tmp/2160x3840.jpg'])

  press('Show on TV')
  const named = ['MY_F0001', 'MY-C0002', true, host.sent.version]
  await waitFor(() => expect(host.callsTo('tvArt.selectImage')).toMatchObject([[attic, ...named]]))
  await waitFor(() => expect(screen.queryByRole('status')).toBeNull())
})

test.each([
  ['PIECE_GONE', 'That piece is no longer on the TV.', false],
  ['TV_REFUSED', "Couldn't show it on the TV", true],
] as const)('when showing a picture fails with %s, the user reads "%s"', async (code, text, staysOpen) => {
  installHost({
    selectImage: () => {
      throw codedError(code, 'No')
    },
  })
  const { send } = openWindow()
  await act(() => send(hills))
  fireEvent.click(await screen.findByRole('button', { name: 'Show on TV' }))
  await waitFor(() => expect(said).toHaveBeenLastCalledWith(text))
  expect(screen.queryByRole('button', { name: 'Not now' }) !== null).toBe(staysOpen)
})

test('the first picture for a new TV has the orientation that the TV reports after connecting', async () => {
  const fresh = { ip: '10.0.0.3', deviceKey: 'fresh', name: 'Fresh' }
  const tv = { selectedTVs: [hall, fresh] }
  const host = installHost({
    reach: () => void (tv.selectedTVs = [hall, { ...fresh, orientation: 'portrait' } as WindowTv]),
    settings: { get: () => ({ tv }) as AppSettings },
  })
  const { send } = openWindow([hall, fresh])
  await act(() => send(hills, fresh))
  expect(uploadedTo(host)).toEqual([['/tmp/2160x3840.jpg', fresh.ip]])
})

test('nothing is downloaded for a TV that is off', async () => {
  const host = installHost({ reach: () => Promise.reject(new Error('TV is not reachable')) })
  const { send } = openWindow()
  await act(async () => expect(await send(hills, attic)).toBeNull())
  expect(said).toHaveBeenLastCalledWith("Couldn't connect to Attic")
  expect([host.callsTo('image.downloadOriginal'), appStore.getState().imageProgress.mode]).toEqual([[], null])
})

test('while its TV connects, a send can be cancelled on the card', async () => {
  const host = installHost({ reach: () => new Promise(() => {}) })
  const { send } = openWindow()
  said.mockClear()
  let sending!: ReturnType<typeof send>
  act(() => void (sending = send(hills)))
  fireEvent.click(await screen.findByRole('button', { name: 'Cancel' }))
  await act(async () => expect(await sending).toBeNull())
  expect([host.callsTo('image.downloadOriginal'), said.mock.calls]).toEqual([[], []])
  await waitFor(() => expect(screen.queryByRole('status')).toBeNull())
})

test('a failed send deletes its temp files and shows a message', async () => {
  const fails = () => Promise.reject(new Error('Disk full'))
  const unresized = installHost({ image: { fitToTv: fails } })
  const { send } = openWindow([hall])
  const fail = async (...given: Parameters<typeof send>) => {
    said.mockClear()
    await act(async () => expect(await send(...given)).toMatchObject({ uploadCount: 0 }))
    expect(said.mock.calls).toEqual([[notSent]])
  }
  await fail({ original: null, localPath: '/a.jpg' })
  // The host deletes its temp file itself if `fitToTv` fails.
  expect(unresized.deleted).toEqual([])

  const unsent = installHost({ image: { upload: fails } })
  await fail(hills)
  expect(unsent.deleted).toEqual(['/tmp/3840x2160.jpg'])
  expect(appStore.getState().imageProgress.mode).toBeNull()
  expect(isAnyTvArtChangeUnderWay()).toBe(false)
})

test.each([
  [
    new Error('Upload failed'),
    "Couldn't send the image to Attic. Make sure it's on and connected, then try again.",
  ],
  [codedError('UPLOAD_REFUSED', "The TV didn't take it. Is it full?"), "Attic didn't take it. Is it full?"],
])(
  'of two pictures that are sent at once, the message about "%s" says which TV has failed',
  async (error, text) => {
    let finish = (_result: UploadResult) => {}
    const toHall = new Promise<UploadResult>((resolve) => (finish = resolve))
    const host = installHost({
      image: { upload: (_path, tv) => (tv.ip === hall.ip ? toHall : Promise.reject(error)) },
    })
    const { send } = openWindow()
    said.mockClear()
    await act(async () => {
      const sending = send(hills)
      await send(hills, attic)
      finish(host.sent)
      await sending
    })
    expect(said.mock.calls).toEqual([[text]])
  },
)

test('a temp file is deleted only after the card that shows it has closed', async () => {
  const host = installHost()
  host.sent.skippedDuplicate = true
  const { send } = openWindow()
  await act(() => send(artworkFromRecord({ id: 7, urls: { full: 'https://art.example/7.jpg' } })))
  expect(screen.getByText('Already on')).toBeTruthy()
  expect(screen.getByText("It was already in the TV's library, so nothing new was sent.")).toBeTruthy()
  expect(host.deleted).toEqual([])
  press('Not now')
  await waitFor(() => expect(host.deleted).toEqual(['/tmp/3840x2160.jpg']))
})

test('Escape or a click outside closes the question, but not while the TV is being asked', async () => {
  let refuse = (_error: Error) => {}
  const host = installHost({ selectImage: () => new Promise((_resolve, reject) => (refuse = reject)) })
  const { send } = openWindow()
  await act(() => send(hills))
  press('Show on TV')
  await screen.findByRole('button', { name: 'Showing…' })
  fireEvent.keyDown(document.body, { key: 'Escape' })
  fireEvent.pointerDown(document.body)
  await waitFor(() => expect(host.callsTo('tvArt.selectImage')).toHaveLength(1))
  refuse(new Error('TV returned an error'))
  await screen.findByRole('button', { name: 'Show on TV' })
  fireEvent.pointerDown(screen.getByText('Sent to'))
  expect(screen.getByRole('button', { name: 'Show on TV' })).toBeTruthy()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Show on TV' })).toBeNull())
})

test('leaving a screen removes the progress card of its own send, and no other', async () => {
  let finish = (_result: UploadResult) => {}
  const host = installHost({ image: { upload: () => new Promise((resolve) => (finish = resolve)) } })
  const [sender, other] = [openWindow(), openWindow()]
  act(() => void sender.send(hills))
  await screen.findAllByText('Transferring to Hall...')
  other.unmount()
  expect(appStore.getState().imageProgress.mode).toBe('single-send')
  sender.unmount()
  expect(appStore.getState().imageProgress.mode).toBeNull()
  finish(host.sent)
  await waitFor(() => expect(appStore.getState().showOnTvPrompt.visible).toBe(true))
})

test('if the chosen TV is off, a message names it and another TV can be chosen', async () => {
  const live = { tvKey: `manual:${attic.ip}`, state: 'authorized', orientation: null } as const
  installTestBridge(createFakeBridge({ walls: { getStatus: () => [live] } }).bridge)
  openWindow()
  const connect = vi.fn(async (tv: WindowTv) => {
    if (tv.ip === hall.ip) throw new Error('TV is not reachable')
  })
  render(
    <StoreProvider store={appStore}>
      <TvSelectModal
        isOpen
        message="Which one?"
        connect={connect}
        onConnected={() => {}}
        onClose={() => {}}
      />
    </StoreProvider>,
  )
  await screen.findByText('Connected')
  press(/^Hall/)
  await waitFor(() => expect(said).toHaveBeenLastCalledWith("Couldn't connect to Hall"))
  press(/^Attic/)
  expect(connect.mock.calls.map(([tv]) => tv.ip)).toEqual([hall.ip, attic.ip])
})

test('while a TV connects, the dialog says so, and the user can close it or choose another TV', async () => {
  installTestBridge(createFakeBridge({ walls: { getStatus: () => [] } }).bridge)
  openWindow()
  const attempts: Array<{ signal: AbortSignal; end(error?: Error): void }> = []
  const connect = (tv: WindowTv, signal: AbortSignal) =>
    new Promise<string>((resolve, reject) => {
      attempts.push({ signal, end: (error) => (error ? reject(error) : resolve(tv.ip)) })
    })
  const onConnected = vi.fn()
  said.mockClear()
  render(
    <StoreProvider store={appStore}>
      <TvSelectModal
        isOpen
        message="Which one?"
        connect={connect}
        onConnected={onConnected}
        onClose={() => {}}
      />
    </StoreProvider>,
  )
  press(/^Hall/)
  expect(screen.queryByText(/^Connecting/)).toBeNull()
  await screen.findByText('Connecting to Hall...')
  press('Cancel')
  press(/^Hall/)
  press(/^Attic/)
  expect(attempts.map(({ signal }) => signal.aborted)).toEqual([true, true, false])
  await act(async () => {
    attempts[0]!.end()
    attempts[1]!.end(new Error('TV is not reachable'))
  })
  expect([onConnected.mock.calls, said.mock.calls]).toEqual([[], []])
  await act(async () => attempts[2]!.end())
  expect(onConnected.mock.calls).toEqual([[attic.ip]])
})

test('a collage of another computer is sent as it was rendered, so that a sync recognises it on the TV', async () => {
  const host = installHost({
    image: {
      renderCollageRecipe: () => '/tmp/collage.jpg',
      getDimensions: () => ({ width: 3840, height: 2160 }),
    },
  })
  delete host.sent.content_id
  openWindow()
  const collage: Artwork = { original: null, id: '8', recipe: { kind: 'collage', cells: [] } as never }
  for (const framing of ['automatic', 'fitted'] as const) {
    await act(() => deliver({ pictures: [{ image: collage, framing }], tv: hall, isSendOnly: true }))
  }
  expect(uploadedTo(host)).toEqual(Array(2).fill(['/tmp/collage.jpg', hall.ip]))
})

test.each([
  ['in a mat', { matSettings: { ...createDefaultMatSettings('landscape'), enabled: true } }],
  ['without a mat', {}],
  ['with a blurred surround', { background: 'blur' }],
])(
  'a picture that another computer has cropped %s looks the same if it is sent from here',
  async (_, how) => {
    const cropPct = { xPct: 0.1, yPct: 0, widthPct: 0.4, heightPct: 0.9 }
    const recipe = buildArtworkRecipe({ ...how, cropSelection: cropPct })
    const variantKey = buildArtworkVariantKey(recipe)
    const host = installHost()
    // Without an id, no card asks whether to show the picture, so the next test starts without one.
    delete host.sent.content_id
    openWindow()
    const pictures = [{ image: { ...hills, recipe, variantKey }, framing: 'automatic' as const }]
    await act(() => deliver({ pictures, tv: hall, isSendOnly: true }))
    await act(() => deliver({ pictures, tv: attic, isSendOnly: true }))

    const recipes = host.callsTo('image.frameForPanel').map(([, recipe]) => recipe)
    expect(recipes[0]).toEqual(recipe)
    // The same key lets a sync recognise the piece on the TV.
    expect(host.callsTo('image.upload')[0]![2]).toMatchObject({ variantKey })
    // The crop doesn't fit a TV that hangs the other way.
    expect(recipes[1] ?? {}).not.toHaveProperty('cropPct')
  },
)

test('if the TV returns no id for a picture, the window doesn’t offer to show it', async () => {
  const host = installHost()
  delete host.sent.content_id
  const { send } = openWindow()
  await act(() => send(hills))
  const { imageProgress, showOnTvPrompt } = appStore.getState()
  expect([imageProgress.mode, showOnTvPrompt.visible]).toEqual([null, false])
})
