// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { FakeAnswers } from '../../../shared/bridge/fake'
import { LIBRARY_AWAY_MESSAGE } from '../../../shared/bridge/library'
import type { UploadResult } from '../../../shared/bridge/sending'
import type { TvConnectionStatus } from '../../../shared/bridge/tv'
import type { UserCollection } from '../userCollection'
import { userCollectionsApi } from '../userCollectionsApi'
import { readingTimes } from '../../send/sending/showDeliveryResult'
import { SendToProvider } from '../../send/sendTo/SendToProvider'
import type { WindowTv } from '../../window/savedTvs'
import { useStoreState } from '../../appStore'
import { openTestWindow } from '../../testWindow'
import { UserCollectionScreen } from './UserCollectionScreen'
import { testCollection } from '../testCollection'

/**
 * The two TVs differ in orientation, so a test can tell from the size of an uploaded picture which
 * TV it was made for.
 */
const salon: WindowTv = { ip: '10.0.0.1', deviceKey: 's', name: 'Salon', orientation: 'landscape' }
const hallway: WindowTv = { ip: '10.0.0.2', deviceKey: 'h', name: 'Hallway', orientation: 'portrait' }
/**
 * Has no `assetId`. Tests about missing files or removal add one, since `missingFiles` refers to
 * photos by that id.
 */
const photo = artworkFromRecord({
  id: 'sea',
  title: 'Sea',
  localPath: '/sea.jpg',
})
const holiday = testCollection({
  ...{ id: 'c', name: 'Holiday', type: 'local', isLocalOnly: true },
  ...{ remoteImages: [], localArtifacts: [photo] },
})
/**
 * Has no pictures at all, so opening it shows the empty state, which reads the collection from the
 * account again. Tests that need pictures add them.
 */
const onAccount: UserCollection = {
  ...holiday,
  type: 'remote',
  isLocalOnly: false,
  userId: 'u',
  localArtifacts: [],
}

beforeEach(() => {
  // Changes the shared object in place, so that the code that imported it sees the short times too
  // and tests needn't sit through the pauses.
  Object.assign(readingTimes, { finishing: 1, beforeQuestion: 1, withoutQuestion: 1 })
  // jsdom has no ResizeObserver. This one never reports a size; it only lets components that
  // create one render.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

/** Opens the screen with the given TV as the connected one. */
function open(connected: WindowTv | null, bridge: FakeAnswers = {}, collection = holiday) {
  // `connect` below replaces this value and `getStatus` reads it at each call. After a test picks
  // Hallway, the status therefore names Hallway, as it would with a real connection.
  let tv = connected
  const Opened = () => {
    // Read from the store rather than passed in directly, so that the screen renders again when an
    // action changes the collection.
    const latest = useStoreState((state) => state.userCollections.collections[0])
    return <UserCollectionScreen collection={latest!} />
  }
  // The test's own `bridge` is spread over the defaults one group at a time. A test that gives
  // `collections` replaces that whole group, which is why several of them repeat
  // `getTvSyncStatus`.
  return openTestWindow(
    <SendToProvider>
      <Opened />
    </SendToProvider>,
    {
      bridge: {
        tvConnection: {
          // The IP doubles as the `tvKey` here, so the sync test can compare the key it finds with
          // `hallway.ip`. Without a TV, all three fields are undefined.
          getStatus: () =>
            ({
              state: tv ? 'authorized' : 'disconnected',
              ip: tv?.ip,
              tvKey: tv?.ip,
              tvName: tv?.name,
            }) as TvConnectionStatus,
          reach: () => {},
          connect(next) {
            tv = next as WindowTv
            return { success: true }
          },
        },
        walls: { getStatus: () => [] },
        collections: { getTvSyncStatus: () => null },
        tvTracking: { getStatuses: () => [], getSourcePresence: () => [] },
        file: { copyToTemp: () => '/tmp/copy.jpg', deleteTemp: () => true },
        image: {
          getDimensions: () => ({ width: 3840, height: 2160 }),
          // The path of the result carries its size: portrait gives 2160x3840, anything else
          // 3840x2160. The path that reaches `upload` thus reveals the orientation that was used.
          frameForPanel: (_path, _recipe, { orientationMode }) => {
            const size = orientationMode === 'portrait' ? '2160x3840' : '3840x2160'
            return { path: `/tmp/${size}.jpg`, cropPct: null }
          },
          fitToTv: (_path, _picture, orientation) =>
            `/tmp/${orientation === 'portrait' ? '2160x3840' : '3840x2160'}.jpg`,
          upload: () => ({ success: true, skippedDuplicate: false }) as UploadResult,
        },
        ...bridge,
      },
      prepare(store) {
        // Selecting both TVs gives the user a choice between them. `setHasLoaded(true)` makes the
        // collections count as loaded; the test about syncing too early sets it back to false.
        store.getActions().tvManagement.setSelectedTVs([salon, hallway])
        store.getActions().userCollections.setCollections([collection])
        store.getActions().userCollections.setHasLoaded(true)
      },
    },
  )
}

/**
 * Waits for the button to appear, and fails if several match. A step where two buttons share a
 * name has to look them up itself.
 */
const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }))
const tile = () => screen.getByRole('button', { name: 'Sea' })

// Each row is one way to start sending the same photo. The steps after that, from the choice of
// the TV to the upload, are shared by all four.
test.each<[string, () => unknown]>([
  ['tile', () => press('Send to…')],
  ['menu', () => fireEvent.contextMenu(tile())],
  [
    'preview',
    async () => {
      await press('Preview')
      // With the preview open, two buttons have this name. The first belongs to the tile behind
      // it, so the second one is taken.
      const [, inPreview] = await screen.findAllByRole('button', { name: 'Send to…' })
      fireEvent.click(inPreview!)
    },
  ],
  [
    'selection',
    async () => {
      fireEvent.click(tile())
      await press('1 Selected')
      fireEvent.click(await screen.findByRole('menuitem', { name: 'Send to…' }))
    },
  ],
])(
  'a photo that is sent from its %s goes to the chosen TV, cropped to that TV’s orientation',
  async (_, send) => {
    // Salon is connected but Hallway gets picked later, so the test would fail if the photo simply
    // went to the connected TV. The faked context menu answers 'send-to' at once, which only the
    // 'menu' row needs.
    const { callsTo } = open(salon, { contextMenu: { show: () => 'send-to' } })
    await send()
    await press(/^Hallway/)
    await waitFor(() => expect(callsTo('image.upload')).toHaveLength(1))
    // The outer array demands exactly one upload. The two empty objects accept whatever properties
    // the last arguments have.
    expect(callsTo('image.upload')).toMatchObject([['/tmp/2160x3840.jpg', { name: 'Hallway' }, {}, {}]])
  },
)

test('an empty collection shows what another device has added since, as soon as it is opened', async () => {
  const row = { id: 'row', image_id: '42', image_source: 'met' }
  vi.spyOn(userCollectionsApi, 'getCollectionImages').mockResolvedValue({
    rows: [row],
    isComplete: true,
  } as never)
  // The collection starts empty, so the screen shows `NoImages`, whose hook asks the account for
  // the pictures. The one row in the answer must then end up in the store as one remote image.
  const { store } = open(null, {}, onAccount)
  await waitFor(() => expect(store.getState().userCollections.collections[0]?.remoteImages).toHaveLength(1))
})

test.each<[string, () => Promise<never>, () => Promise<unknown>]>([
  [
    'hasn’t answered yet',
    () => new Promise(() => {}),
    () => screen.findByRole('status', { name: 'Loading images' }),
  ],
  [
    'can’t be reached',
    () => Promise.reject(new Error('offline')),
    () => screen.findByText("Couldn't load this collection's images"),
  ],
])(
  'a collection that another device may have filled isn’t called empty while the account %s',
  async (_, read, seeReason) => {
    vi.spyOn(userCollectionsApi, 'getCollectionImages').mockImplementation(read)
    open(null, {}, onAccount)
    // Must come before the check below. Without waiting for the spinner or the error, the check
    // could pass merely because nothing had been rendered yet.
    await seeReason()
    expect(screen.queryByText('No images in this collection yet')).toBeNull()
  },
)

test('a collection isn’t called empty if its images couldn’t be loaded, and says where files are missing', async () => {
  open(null, {}, { ...onAccount, imagesLoadFailed: true })
  await screen.findByText("Couldn't load this collection's images")
  expect(screen.queryByText('No images in this collection yet')).toBeNull()
  // Removes the first screen. Otherwise the queries below would search both screens at once.
  cleanup()
  const { store } = open(
    null,
    {},
    { ...holiday, localArtifacts: [{ ...photo, assetId: 'a' }], missingFiles: ['a'] },
  )
  // Set after opening, so the notice has to follow a change of the folder and can't rely on the
  // value from the first render.
  act(() => store.getActions().saveFolderPath.set('/Users/ada/Downloads'))
  const notice = await screen.findByText("1 image can't be shown.")
  expect(notice.parentElement?.textContent).toContain('"Collections" in /Users/ada/Downloads')
})

test('while the library’s drive is disconnected, a collection without known photos says so instead of being empty', async () => {
  // The collection passed to `open` has no `isLibraryAway`. The flag arrives only with the
  // bridge's answer, so the message proves that the screen takes over what it reads from the disk.
  const state = { collectionId: 'c', localArtifacts: [], isLibraryAway: true }
  open(
    null,
    { collections: { getDesktopStates: () => ({ c: state }) as never } },
    { ...holiday, localArtifacts: [] },
  )
  await screen.findByText(LIBRARY_AWAY_MESSAGE)
})

test('if a Mac doesn’t let Orvella read the library, the collection says where to allow it', async () => {
  window.hostValues = { platform: 'darwin' } as never
  // `afterEach` undoes only what was set with `vi.stubGlobal`. Without this line, later tests in
  // this file would run as if on a Mac.
  onTestFinished(() => void delete window.hostValues)
  open(null, {}, { ...holiday, localArtifacts: [{ ...photo, assetId: 'a' }], missingFiles: ['a'] })
  await screen.findByText(/Privacy & Security > Files & Folders/)
})

test('a sync asks for a TV when none is connected, and goes to the one that was chosen', async () => {
  // The sync never finishes, so no result can close or change anything while the test looks at the
  // call.
  const { callsTo, fire } = open(null, {
    collections: { getTvSyncStatus: () => null, applyCollectionToConnectedTv: () => new Promise(() => {}) },
  })
  await press('Sync Full Collection')
  await press(/^Hallway/)
  await screen.findByText('Sync to Hallway')
  // Another TV becomes the connected one while the dialog is open.
  act(() => fire('tvConnection.onConnectionChange', { state: 'authorized', tv: salon, tvKey: salon.ip }))
  await press(/^Add to TV/)
  await waitFor(() => expect(callsTo('collections.applyCollectionToConnectedTv')).toHaveLength(1))
  // The key must be Hallway's, although Salon has become the connected TV since. The choice made
  // in the dialog counts, not the connection at the moment of the click.
  expect(callsTo('collections.applyCollectionToConnectedTv')).toMatchObject([[{ tvKey: hallway.ip }]])
})

test('a double-click on "Resume Sync" resumes the sync only once', async () => {
  const { callsTo } = open(salon, {
    collections: {
      // An interrupted sync is one of the two states that make "Resume Sync" appear.
      getTvSyncStatus: () => ({ state: 'interrupted', items: {} }) as never,
      applyCollectionToConnectedTv: () => new Promise(() => {}),
    },
  })
  const button = await screen.findByRole('button', { name: 'Resume Sync' })
  fireEvent.click(button)
  fireEvent.click(button)
  await waitFor(() => expect(callsTo('collections.applyCollectionToConnectedTv')).not.toHaveLength(0))
  // Lets work that is still pending finish. A second call that arrives slightly later would
  // otherwise be missed, and the count of 1 would pass too early.
  await act(async () => {})
  expect(callsTo('collections.applyCollectionToConnectedTv')).toHaveLength(1)
})

test('a collection can’t be synced before its pictures are loaded', async () => {
  // The photo keeps the collection from being empty, so `NoImages` isn't rendered and doesn't
  // start a read of its own that could change the state under test.
  const { store } = open(salon, {}, { ...onAccount, localArtifacts: [photo], imagesLoadFailed: true })
  const { setHasLoaded, setLastLoadFailureAt } = store.getActions().userCollections
  const canSync = () =>
    !screen.getByRole<HTMLButtonElement>('button', { name: 'Sync Full Collection' }).disabled
  await act(async () => setHasLoaded(false))
  expect(canSync()).toBe(false)
  // After a failed load, the button works again: a click says why the collection can't be synced.
  await act(async () => setLastLoadFailureAt(Date.now()))
  expect(canSync()).toBe(true)
})

test('a second click on “Remove”, while the picture is still being removed, doesn’t count it again', async () => {
  const message = vi.spyOn(toast, 'success')
  let finish = () => {}
  // The executor runs immediately, so `finish` is already the real resolver when this line ends.
  // The removal stays pending until the test calls it.
  const removed = new Promise<void>((resolve) => (finish = resolve))
  const { callsTo } = open(
    null,
    {
      contextMenu: { show: () => 'remove' },
      collections: { getTvSyncStatus: () => null, removeLocalArtifact: () => removed as never },
    },
    { ...holiday, localArtifacts: [{ ...photo, assetId: 'sea' }] },
  )
  fireEvent.contextMenu(tile())
  await waitFor(() => expect(callsTo('collections.removeLocalArtifact')).toHaveLength(1))
  fireEvent.contextMenu(tile())
  // Gives the second "Remove" time to get through the menu's asynchronous answer while the first
  // is still pending.
  await act(() => new Promise((resolve) => setTimeout(resolve, 50)))
  finish()
  await waitFor(() => expect(message).toHaveBeenCalled())
  // A second toast would come after the first, so the test waits a little before it compares the
  // complete list of messages.
  await act(() => new Promise((resolve) => setTimeout(resolve, 50)))
  expect(message.mock.calls).toEqual([['Image removed from collection']])
})

test('who shares a collection with own photos learns that the link doesn’t show them', async () => {
  vi.spyOn(userCollectionsApi, 'shareCollection').mockResolvedValue({
    webUrl: 'https://orvella.test/shared/1',
  })
  // Present in both cases, so that the user's own photo is the only difference between them.
  const museumArt = artworkFromRecord({ id: 'lake', original: { source: 'met', id: '42' }, title: 'Lake' })
  const share = async (pictures: Partial<UserCollection>) => {
    open(null, {}, { ...onAccount, remoteImages: [museumArt], ...pictures })
    await press('Actions')
    fireEvent.click(await screen.findByRole('menuitem', { name: 'Share Collection' }))
    // Once the link is visible, the dialog has its final content, and a missing note really means
    // that there is none.
    await screen.findByDisplayValue('https://orvella.test/shared/1')
    return screen.queryByText(/^Your own photos stay on this/)
  }
  expect(await share({ localArtifacts: [photo] })).not.toBeNull()
  cleanup()
  expect(await share({})).toBeNull()
})

test('a photo that an import adds doesn’t move the others while the user moves the pointer', async () => {
  const { store } = open(null)
  const show = (...localArtifacts: Artwork[]) =>
    act(() => store.getActions().userCollections.setCollections([{ ...holiday, localArtifacts }]))
  const lake = { ...photo, id: 'lake', title: 'Lake' }
  // Starts the resting time of 800 ms, during which added pictures are held back.
  fireEvent.pointerMove(tile())
  show(lake, photo)
  expect(screen.queryByRole('button', { name: 'Lake' })).toBeNull()
  // The delay of 800 ms ends within the 1000 ms that `findByRole` waits by default. A much longer
  // delay would need a longer timeout here.
  await screen.findByRole('button', { name: 'Lake' })

  fireEvent.pointerMove(tile())
  // Takes Sea away right after a movement. Only pure additions are delayed, so the list with Lake
  // alone must show at once; a removed photo that stayed visible could still be clicked.
  show(lake)
  expect(screen.queryByRole('button', { name: 'Sea' })).toBeNull()
})
