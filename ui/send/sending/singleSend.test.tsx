// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import { StoreProvider } from 'easy-peasy'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import { createFakeBridge, type FakeAnswers } from '../../../shared/bridge/fake'
import type { UploadResult } from '../../../shared/bridge/sending'
import type { TvConnectionStatus } from '../../../shared/bridge/tv'
import { installBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../window/store/appStore'
import { isConnectionInUse } from '../../tv/connectionInUse'
import { SendCards } from './SendCards'
import { readingTimes } from './singleSend'
import { TvSelectModal } from './TvSelectModal'
import { useSingleSend } from './useSingleSend'

const hall: WindowTv = { ip: '10.0.0.1', name: 'Hall' }
const attic: WindowTv = { ip: '10.0.0.2', name: 'Attic', orientation: 'portrait' }
const hills: Artwork = {
  id: 7,
  source: 'met',
  urls: { full: 'https://art.example/7.jpg', thumb: 'https://art.example/t.jpg' },
}

/** A host whose connection is on one TV, moves when it is told to, and gives files numbers. */
function installHost({
  on = hall,
  image,
  refuses,
  selectImage = () => null,
}: {
  on?: WindowTv
  image?: FakeAnswers['image']
  /** A TV that can't be reached. */
  refuses?: WindowTv
  selectImage?: () => null | Promise<null>
} = {}) {
  const status = { state: 'authorized', ip: on.ip } as TvConnectionStatus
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
      getStatus: () => ({ ...status }),
      connect: (tv) => {
        if (tv.ip === refuses?.ip) throw new Error('TV is not reachable')
        status.ip = tv.ip
        return { success: true }
      },
    },
    image: {
      downloadOriginal: () => '/tmp/download.jpg',
      resize: (_path, { width, height }) => `/tmp/${width}x${height}.jpg`,
      upload: () => sent,
      ...image,
    },
    file: {
      copyToTemp: () => '/tmp/copy.jpg',
      deleteTemp: (path) => deleted.push(path) > 0,
    },
    tvArt: { selectImage },
  })
  installBridge(fake.bridge)
  return { ...fake, status, sent, deleted }
}

function openWindow(tvs = [hall, attic]) {
  appStore.getActions().tvManagement.setSelectedTVs(tvs)
  const wrapper = ({ children }: { children?: React.ReactNode }) => (
    <StoreProvider store={appStore}>
      {children}
      <SendCards />
    </StoreProvider>
  )
  const { result, unmount } = renderHook(() => useSingleSend(), { wrapper })
  const send = (image: Artwork, to: readonly WindowTv[] = tvs) =>
    result.current.sendImageToTV({ image, orientationMode: 'landscape', tvs: to })
  return { hook: result, unmount, send }
}

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))
const uploadedTo = (host: ReturnType<typeof installHost>) =>
  host.callsTo('image.upload').map(([path, tv]) => [path, (tv as WindowTv).ip])

const said = vi.spyOn(toast, 'error')

beforeEach(() => {
  Object.assign(readingTimes, { finishing: 1, beforeQuestion: 1, withoutQuestion: 1 })
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  cleanup()
  appStore.getActions().imageProgress.reset()
  appStore.getActions().imageSelectionPrompt.hide()
  localStorage.clear()
})

test('a picture is shaped for the connected TV and sent there, and can be shown at once', async () => {
  localStorage.setItem('sendTargetTvIp', JSON.stringify(hall.ip))
  let finish = (_result: UploadResult) => {}
  const host = installHost({
    on: attic,
    image: { upload: () => new Promise((resolve) => (finish = resolve)) },
  })
  const { hook, send } = openWindow()
  let sending!: ReturnType<typeof send>
  act(() => void (sending = send(hills)))
  await screen.findByText('Transferring to Attic...')
  expect(screen.getByText('Sending to')).toBeTruthy()
  expect([hook.current.isSending, isConnectionInUse()]).toEqual([true, true])
  expect(uploadedTo(host)).toEqual([['/tmp/2160x3840.jpg', attic.ip]])

  finish(host.sent)
  await screen.findByRole('button', { name: 'Show on TV' })
  expect(await sending).toMatchObject({ uploadedCount: 1, duplicateCount: 0 })
  expect(screen.getByText('Sent to')).toBeTruthy()
  expect([hook.current.isSending, isConnectionInUse()]).toEqual([false, false])
  expect(host.deleted).toEqual(['/tmp/2160x3840.jpg'])

  const named = ['MY_F0001', 'MY-C0002', true, host.sent.version]
  // An automation has taken the connection elsewhere meanwhile.
  host.status.ip = hall.ip
  press('Show on TV')
  await waitFor(() => expect(host.callsTo('tvArt.selectImage')).toEqual([named]))
  expect(host.status.ip).toBe(attic.ip)
  await waitFor(() => expect(screen.queryByRole('status')).toBeNull())
})

test.each([
  ['That piece is no longer on the TV.', 'That piece is no longer on the TV.', false],
  ['TV error code: -7', "Couldn't show it on the TV", true],
])('when the TV answers "%s", the user reads "%s"', async (failure, text, staysOpen) => {
  installHost({
    selectImage: () => {
      throw new Error(failure)
    },
  })
  const { send } = openWindow([hall])
  await act(() => send(hills))
  fireEvent.click(await screen.findByRole('button', { name: 'Show on TV' }))
  await waitFor(() => expect(said).toHaveBeenLastCalledWith(text))
  expect(screen.queryByRole('button', { name: 'Not now' }) !== null).toBe(staysOpen)
})

test('a picture stays with the TV that it was shaped for', async () => {
  const host = installHost({
    on: attic,
    image: {
      resize: () => {
        host.status.ip = hall.ip
        return '/tmp/upright.jpg'
      },
    },
  })
  const { send } = openWindow()
  await act(() => send(hills))
  expect(uploadedTo(host)).toEqual([['/tmp/upright.jpg', attic.ip]])
})

test('a picture on its way arrives before the connection goes to the next TV', async () => {
  const finished: (() => void)[] = []
  const host = installHost({
    image: { upload: () => new Promise((resolve) => finished.push(() => resolve(host.sent))) },
  })
  const { send } = openWindow()
  const first = send(hills, [hall])
  await waitFor(() => expect(finished).toHaveLength(1))
  const second = send(hills, [attic])
  await waitFor(() => expect(host.callsTo('image.resize')).toHaveLength(2))
  expect(host.status.ip).toBe(hall.ip)

  finished[0]!()
  await waitFor(() => expect(finished).toHaveLength(2))
  expect(host.status.ip).toBe(attic.ip)
  finished[1]!()
  await act(() => Promise.all([first, second]))
  expect(uploadedTo(host).map(([, ip]) => ip)).toEqual([hall.ip, attic.ip])
})

test('what a failed send leaves behind is deleted, and its caller hears why', async () => {
  const fails = () => Promise.reject(new Error('Disk full'))
  const unresized = installHost({ image: { resize: fails } })
  const { hook, send } = openWindow()
  await act(() => expect(send({ isLocal: true, localPath: '/a.jpg' })).rejects.toThrow('Disk full'))
  expect(unresized.deleted).toEqual(['/tmp/copy.jpg'])

  const unsent = installHost({ image: { upload: fails } })
  await act(() => expect(send(hills)).rejects.toThrow('Disk full'))
  expect(unsent.deleted).toEqual(['/tmp/3840x2160.jpg'])
  expect(appStore.getState().imageProgress.mode).toBeNull()
  expect([hook.current.isSending, isConnectionInUse()]).toEqual([false, false])

  await expect(send(hills, [])).rejects.toThrow('No TVs selected')
  await expect(hook.current.sendPreparedImageToTV({ imagePath: '', tvs: [hall] })).rejects.toThrow(
    'No image path available for TV upload',
  )
})

test('a file is kept for as long as a card shows it', async () => {
  const host = installHost()
  host.sent.skippedDuplicate = true
  const { send } = openWindow()
  await act(() => send({ id: 7, urls: { full: 'https://art.example/7.jpg' } }))
  expect(screen.getByText('Already on')).toBeTruthy()
  expect(screen.getByText("It was already in the TV's library, so nothing new was sent.")).toBeTruthy()
  expect(host.deleted).toEqual([])
  press('Not now')
  await waitFor(() => expect(host.deleted).toEqual(['/tmp/3840x2160.jpg']))
})

test('the question goes with Escape or a click elsewhere, but not while the TV is asked', async () => {
  let refuse = (_error: Error) => {}
  installHost({ selectImage: () => new Promise((_resolve, reject) => (refuse = reject)) })
  const { send } = openWindow()
  await act(() => send(hills))
  press('Show on TV')
  await screen.findByRole('button', { name: 'Showing…' })
  fireEvent.keyDown(document.body, { key: 'Escape' })
  fireEvent.pointerDown(document.body)
  refuse(new Error('TV returned an error'))
  await screen.findByRole('button', { name: 'Show on TV' })
  fireEvent.pointerDown(screen.getByText('Sent to'))
  expect(screen.getByRole('button', { name: 'Show on TV' })).toBeTruthy()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Show on TV' })).toBeNull())
})

test('a screen that goes away takes its own card along, and no other', async () => {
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
  await waitFor(() => expect(appStore.getState().imageSelectionPrompt.visible).toBe(true))
})

test('the chosen TV is connected, gets the picture, and is remembered', async () => {
  const host = installHost({ refuses: attic })
  openWindow()
  const [closed, sent] = [vi.fn(), vi.fn()]
  const dialog = (
    <StoreProvider store={appStore}>
      <TvSelectModal isOpen image={hills} onClose={closed} onSendComplete={sent} />
    </StoreProvider>
  )
  render(dialog)
  await screen.findByText('Connected')
  press(/Attic/)
  await waitFor(() =>
    expect(screen.getByRole('button', { name: 'Cancel' })).toHaveProperty('disabled', false),
  )
  expect([closed.mock.calls, uploadedTo(host)]).toEqual([[], []])

  press(/Hall/)
  await waitFor(() => expect(closed).toHaveBeenCalledTimes(1))
  expect(sent).toHaveBeenCalledTimes(1)
  expect(uploadedTo(host)).toEqual([['/tmp/3840x2160.jpg', hall.ip]])
  expect(localStorage.getItem('sendTargetTvIp')).toBe(JSON.stringify(hall.ip))
})

test('without an id there is nothing to show on the TV', async () => {
  const host = installHost()
  delete host.sent.content_id
  const { send } = openWindow()
  await act(() => send(hills))
  const { imageProgress, imageSelectionPrompt } = appStore.getState()
  expect([imageProgress.mode, imageSelectionPrompt.visible]).toEqual([null, false])
})
