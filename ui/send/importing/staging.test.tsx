// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { StoreProvider } from 'easy-peasy'
import { useState, type ComponentType, type ReactNode } from 'react'
import toast from 'react-hot-toast'
import { Link, MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge, type FakeBridge } from '../../../shared/bridge/fake'
import type { TvConnectionState, TvConnectionStatus } from '../../../shared/bridge/tv'
import { installTestBridge } from '../../bridge'
import type { UserCollection } from '../../collections/userCollection'
import { loadableAddress } from '../../parts/loadableAddress'
import { PlaceProvider } from '../../window/history/navigation'
import { appStore } from '../../appStore'
import type { Destination } from '../sending/delivery'
import { ImageStaging, type ImageStagingProps } from './ImageStaging'
import { importSettings } from './importSettings'
import { PhotoImport } from './PhotoImport'
import { fittingPhotosSummary, type PhotoReview } from './photoSizeCheck'
import { pickPhotos } from './pickPhotos'
import { SaveOrSendPictureDialog } from './SaveOrSendPictureDialog'
import { toStagedFile, type StagedFile } from './stagedFiles'
import { testCollection } from '../../collections/testCollection'

const hall = { ip: '10.0.0.1', deviceKey: 'h', name: 'Hall', orientation: 'landscape' as const }
const attic = { ip: '10.0.0.2', deviceKey: 'a', name: 'Attic', orientation: 'portrait' as const }
const sizes: Record<string, { width: number; height: number }> = {
  '/sea.jpg': { width: 6000, height: 4000 },
  '/scan.jpg': { width: 900, height: 600 },
  '/half.jpg': { width: 6000, height: 4000 },
  // Large enough for a landscape TV, but not for a portrait one.
  '/message.jpg': { width: 2048, height: 1536 },
}
const photos = ['/sea.jpg', '/scan.jpg', '/torn.jpg'].map((path) => toStagedFile(path))
const trips = testCollection({ id: 'c1', name: 'Trips', emoji: '🧳', type: 'remote' })

let told: string[]
let poolState: TvConnectionState
let reach: () => unknown
/** Called before the fake host measures a photo. A test uses it to delay the measuring. */
let beforeMeasuring: () => unknown
let fake: FakeBridge

beforeEach(() => {
  localStorage.clear()
  told = []
  reach = () => {}
  beforeMeasuring = () => {}
  poolState = 'authorized'
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  vi.spyOn(toast, 'error').mockImplementation((text) => String(told.push(text as string)))
  fake = createFakeBridge({
    settings: {
      get: () =>
        ({
          mat: { presets: [] },
          tv: { selectedTVs: appStore.getState().tvManagement.selectedTVs },
        }) as never,
    },
    tvConnection: {
      getStatus: () => ({ state: 'authorized', ip: hall.ip, tvKey: hall.deviceKey }) as TvConnectionStatus,
      async reach() {
        await reach()
      },
    },
    walls: { getStatus: () => [{ tvKey: 'h', state: poolState, orientation: null }] },
    image: {
      async getDimensions(path) {
        await beforeMeasuring()
        const size = sizes[path]
        if (!size) throw new Error('Unreadable')
        return size
      },
      createThumbnail(path) {
        if (path === '/half.jpg') throw new Error('Unreadable')
        return 'aaaa'
      },
      getAutoCropPct: () => ({ xPct: 0, yPct: 0.2, widthPct: 1, heightPct: 0.5 }),
    },
  })
  installTestBridge(fake.bridge)
  const { auth, tvManagement, userCollections } = appStore.getActions()
  auth.setUser({ id: 'u1', email: 'ada@home.example' } as never)
  tvManagement.setSelectedTVs([hall])
  userCollections.resetState()
  userCollections.setHasLoaded(true)
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

function open(
  props: Partial<ImageStagingProps> = {},
  Dialog: ComponentType<ImageStagingProps> = ImageStaging,
) {
  const chosen: (Destination & { files: StagedFile[] })[] = []
  const onSelectAuto = (destination: Destination, files: StagedFile[]) =>
    void chosen.push({ ...destination, files })
  const given = { files: photos, onSelectAuto, onClose() {}, onRemoveFile() {}, onSelectCollage() {} }
  show(<Dialog isOpen {...given} {...props} />)
  return chosen
}

const show = (part: ReactNode) =>
  render(
    <StoreProvider store={appStore}>
      <MemoryRouter>
        <PlaceProvider>{part}</PlaceProvider>
      </MemoryRouter>
    </StoreProvider>,
  )

const press = async (name: string) => {
  const button = await screen.findByRole<HTMLButtonElement>('button', { name })
  await waitFor(() => expect(button.disabled).toBe(false))
  fireEvent.click(button)
}

test('broken and small photos are skipped, but a small one can be included', async () => {
  const chosen = open({ files: [...photos, toStagedFile('/half.jpg')] })
  await screen.findByText('· 3 skipped')
  await press('Include anyway')
  await screen.findByText('· 2 skipped')
  fireEvent.click(screen.getByText('Fill screen'))
  await screen.findAllByLabelText(/^Adjust/)
  await press('Send')
  await waitFor(() => expect(chosen).toMatchObject([{ collection: null, tv: hall }]))
  expect(chosen[0]!.files.map(({ name, adjustment }) => [name, adjustment?.shape])).toEqual([
    ['sea.jpg', 'fill'],
    ['scan.jpg', 'fill'],
  ])
})

test('an import with adjusted photos isn’t closed by accident', async () => {
  const onClose = vi.fn()
  open({ onClose })
  await press('Adjust sea.jpg')
  await press('Done')
  await press('Close')
  expect(onClose).not.toHaveBeenCalled()
  await press('Discard')
  expect(onClose).toHaveBeenCalledOnce()
})

test('nothing is sent while the user is asked whether to discard the adjustments', async () => {
  let connect = () => {}
  reach = () => new Promise<void>((resolve) => (connect = resolve))
  const chosen = open()
  await press('Adjust sea.jpg')
  await press('Done')
  await press('Send')
  await press('Close')
  await screen.findByText('Discard your adjustments?')
  await act(async () => {
    connect()
    await new Promise((resolve) => setTimeout(resolve, 50))
  })
  expect(chosen).toEqual([])
  await press('Cancel')
  await waitFor(() => expect(chosen).toHaveLength(1))
})

test('photos for a TV of unknown orientation are framed once the TV has reported it, and none is left out', async () => {
  const { setSelectedTVs } = appStore.getActions().tvManagement
  setSelectedTVs([{ ...hall, orientation: null }])
  reach = () => act(() => void setSelectedTVs([{ ...hall, orientation: 'portrait' }]))
  const chosen = open({ files: ['/sea.jpg', '/message.jpg'].map((path) => toStagedFile(path)) })
  await press('Send')
  await waitFor(() => expect(chosen).toHaveLength(1))
  expect(chosen[0]).toMatchObject({ tv: { orientation: 'portrait' } })
  const framed = chosen[0]!.files.map(({ name, adjustment }) => [name, adjustment?.orientationMode])
  expect(framed).toEqual([
    ['sea.jpg', 'portrait'],
    ['message.jpg', 'portrait'],
  ])
})

test('photos go to the TV on the screen, also if the window opens another TV in the meantime', async () => {
  appStore.getActions().tvManagement.setSelectedTVs([attic, hall])
  const chosen = open()
  await screen.findByText('Hall')
  act(() => {
    const tv = { state: 'authorized', tv: attic, tvKey: attic.deviceKey } as const
    fake.fire('tvConnection.onConnectionChange', tv)
    appStore.getActions().sendTargetTvKey.set(attic.deviceKey)
  })
  await press('Send')
  await waitFor(() => expect(chosen).toMatchObject([{ tv: hall }]))
  expect(appStore.getState().sendTargetTvKey.value).toBe(hall.deviceKey)
  cleanup()

  // The next import suggests `attic`, the TV of the last send. It isn't connected, and the user chooses `hall` instead.
  appStore.getActions().sendTargetTvKey.set(attic.deviceKey)
  const next = open()
  await press('AtticNot connected')
  await press('HallConnected')
  await waitFor(() => expect(screen.queryByText('Photos you send will go to this TV')).toBeNull())
  await press('Send')
  await waitFor(() => expect(next).toMatchObject([{ tv: hall }]))
  expect(appStore.getState().sendTargetTvKey.value).toBe(hall.deviceKey)
})

test('saving without any collection asks for a new one first, and saves nothing if the user cancels', async () => {
  const save = vi
    .spyOn(appStore.getActions().userCollections, 'saveCollection')
    .mockResolvedValue({ ...trips, type: 'remote' })
  const chosen = open()
  await press('Save')
  await press('Cancel')
  await press('Save')
  fireEvent.change(await screen.findByPlaceholderText('e.g., Nature Landscapes'), {
    target: { value: 'Trips' },
  })
  await press('Create')
  await waitFor(() => expect(chosen).toHaveLength(1))
  expect(save).toHaveBeenCalledOnce()
  expect(chosen[0]).toMatchObject({
    tv: null,
    collection: { id: 'c1', name: 'Trips' },
  })
})

test.each([
  ['photos', ImageStaging],
  ['one picture', SaveOrSendPictureDialog],
])(
  'a collection that can’t contain %s isn’t offered, and a converting one shows a message',
  async (_, Dialog) => {
    const collections: UserCollection[] = [
      { ...trips, id: 'shared', isPublic: true },
      { ...trips, id: 'gone', missingFromAccount: 'deleted' },
      { ...trips, conversionStatus: 'converting' },
    ]
    appStore.getActions().userCollections.setCollections(collections)
    const chosen = open({ preferredCollectionId: 'shared' }, Dialog)
    await press('Save')
    expect(screen.getAllByRole('option')).toHaveLength(1)
    expect([told, chosen]).toEqual([['This collection is still converting. Try again in a moment.'], []])
  },
)

test('a user whose only collection is published learns how to add a picture to it', async () => {
  appStore.getActions().userCollections.setCollections([{ ...trips, isPublic: true }])
  open({}, SaveOrSendPictureDialog)
  await screen.findByText(/Use “Add to Collection”/)
  expect(screen.queryByText('No collections yet.')).toBeNull()
})

test('if the TV can’t be reached, the photos stay on the screen', async () => {
  poolState = 'disconnected'
  reach = () => {
    throw new Error('Asleep')
  }
  const chosen = open()
  await press('Send')
  await waitFor(() => expect(told).toEqual(["Couldn't connect to Hall"]))
  expect(chosen).toEqual([])
  await press('Send')
})

test('if the user closes the dialog for one picture while the TV connects, Orvella stops connecting it', async () => {
  reach = () => new Promise(() => {})
  const props = { tv: hall, tempOnlyTvSend: true, onSelectAuto() {} }
  function Screen() {
    const [isOpen, setOpen] = useState(true)
    return <SaveOrSendPictureDialog {...props} isOpen={isOpen} onClose={() => setOpen(false)} />
  }
  show(<Screen />)
  await press('Upload to TV')
  await waitFor(() => expect(fake.callsTo('tvConnection.reach')).toHaveLength(1))
  await press('Close')
  await waitFor(() => expect(fake.callsTo('tvConnection.stopWaiting')).toHaveLength(1))
})

test('collections on this computer can be chosen while the account can’t be reached', async () => {
  const { userCollections } = appStore.getActions()
  act(() => {
    userCollections.setCollections([trips])
    userCollections.setHasLoaded(false)
    userCollections.setLastLoadFailureAt(Date.now())
  })
  const chosen = open()
  await press('Save')
  expect(chosen).toMatchObject([{ collection: { id: 'c1' } }])
})

test('while the account is slow, photos can be sent if the collection of the last import is on this computer', async () => {
  const { userCollections } = appStore.getActions()
  const others = { ...trips, id: 'c0', name: 'Others' }
  const isOff = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name }).disabled
  act(() => {
    userCollections.setHasLoaded(false)
    userCollections.setLastLoadFailureAt(null)
    userCollections.setLoading(true)
    userCollections.setCollections([others])
  })
  importSettings.saveCollectionId('c1')
  const chosen = open()
  await waitFor(() => expect(isOff('Polyptych')).toBe(false))
  expect(isOff('Send')).toBe(true)
  act(() => userCollections.setCollections([others, trips]))
  await press('Send')
  await waitFor(() => expect(chosen).toMatchObject([{ tv: hall, collection: { id: 'c1' } }]))
})

test.each([
  [['ready'], 'Already fits the screen'],
  [['ready', 'ready'], 'All fit the screen'],
  [['ready', 'needs_crop'], '1 already fit the screen'],
  [['needs_crop'], null],
])('the header for photos with the reviews %s says: %s', (reviews, text) => {
  expect(fittingPhotosSummary(reviews.map((status) => ({ status }) as PhotoReview))).toBe(text)
})

test('an import whose user has to sign in first goes on when the user leaves the sign-in screen', async () => {
  const { auth, userCollections } = appStore.getActions()
  auth.setUser(null)
  show(
    <>
      <PhotoImport />
      <Link to="/">Leave</Link>
    </>,
  )
  const leave = () => fireEvent.click(screen.getByText('Leave'))
  await act(async () => userCollections.requestPhotoImport({ files: photos }))
  await press('Include anyway')
  await screen.findByText('· 1 skipped')
  await press('Sign in to continue')
  expect(screen.queryByRole('dialog')).toBeNull()
  leave()
  await screen.findByText('· 1 skipped')
  await press('Sign in to continue')
  act(() => void auth.setUser({ id: 'u1', email: 'ada@home.example' } as never))
  leave()
  await screen.findByText('· 1 skipped')
  await press('Save')
})

test('an import that began on the sign-in screen opens again as soon as the user has signed in', async () => {
  const { auth, userCollections } = appStore.getActions()
  auth.setUser(null)
  show(
    <>
      <PhotoImport />
      <Link to="/auth">Account</Link>
    </>,
  )
  fireEvent.click(screen.getByText('Account'))
  await act(async () => userCollections.requestPhotoImport({ files: photos }))
  await press('Sign in to continue')
  expect(screen.queryByRole('dialog')).toBeNull()
  act(() => void auth.setUser({ id: 'u1', email: 'ada@home.example' } as never))
  await screen.findByText('· 2 skipped')
})

test('photos that are dropped during an import join it, and it can’t be sent without them', async () => {
  show(<PhotoImport />)
  const [sea, scan] = photos
  const drop = (...files: typeof photos) =>
    act(async () => appStore.getActions().userCollections.requestPhotoImport({ files }))
  const canSend = () => !screen.getByRole<HTMLButtonElement>('button', { name: 'Send' }).disabled
  await drop(sea!)
  await screen.findByText('1 photo')
  await waitFor(() => expect(canSend()).toBe(true))

  let answer = () => {}
  const answered = new Promise<void>((goOn) => (answer = goOn))
  beforeMeasuring = () => answered
  await drop(sea!, scan!)
  await screen.findByText('2 photos')
  expect(canSend()).toBe(false)
  answer()
  await waitFor(() => expect(canSend()).toBe(true))
})

test('a photo of an open import that was edited and is dropped again is read again', async () => {
  show(<PhotoImport />)
  const path = '/edited.jpg'
  const drop = async (width: number, height: number) => {
    sizes[path] = { width, height }
    const files = [toStagedFile(path)]
    await act(async () => appStore.getActions().userCollections.requestPhotoImport({ files }))
  }
  await drop(900, 600)
  await screen.findByText('Too small · 900×600')
  await drop(600, 900)
  await screen.findByText('Too small · 600×900')
  delete sizes[path]
})

test('a photo that is chosen again is loaded again, because it may have been edited', async () => {
  const { bridge } = createFakeBridge({ file: { selectImages: () => ['/sea.jpg'] } })
  installTestBridge(bridge)
  const choose = async () => loadableAddress((await pickPhotos())[0]!.thumbnail)
  expect(await choose()).not.toBe(await choose())
})
