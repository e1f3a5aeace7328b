// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import toast from 'react-hot-toast'
import { Link, Route, Routes, useNavigate } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { artworkFromRecord } from '../../../../shared/artwork/artworkRecords'
import type { FakeAnswers } from '../../../../shared/bridge/fake'
import type { CollageRenderOptions } from '../../../../shared/bridge/pictures'
import type { UploadResult } from '../../../../shared/bridge/sending'
import type { TvConnectionStatus } from '../../../../shared/bridge/tv'
import type { WindowTv } from '../../../window/savedTvs'
import { openTestWindow } from '../../../testWindow'
import { readingTimes } from '../../sending/showDeliveryResult'
import { SendToProvider } from '../../sendTo/SendToProvider'
import { CollageEditor } from '../CollageEditor'
import { initialCollageEditorState, type CollageEntryState } from '../state/initialCollageEditorState'
import { testCollection } from '../../../collections/testCollection'
import { collageRecipeAndKey, createCollageArtwork } from './renderCollage'

const hall: WindowTv = { ip: '10.0.0.1', name: 'Hall', orientation: 'portrait' }
const salon: WindowTv = { ip: '10.0.0.2', name: 'Salon', orientation: 'landscape' }
const size = { width: 4000, height: 3000 }
const own = artworkFromRecord({ id: 'file:/a.jpg', title: 'a.jpg', isLocal: true, localPath: '/a.jpg' })
const boats = artworkFromRecord({
  id: 'boats',
  source: 'wikimedia',
  title: 'Boats',
  urls: { full: 'https://upload.wikimedia.org/boats.jpg' },
})

const trips = testCollection({
  ...{ id: 'trips', name: 'Trips', emoji: '🌊', type: 'local', isLocalOnly: true },
  ...{ remoteImages: [], localArtifacts: [] },
})

interface Answers {
  image?: FakeAnswers['image']
  appendToLocal?: NonNullable<FakeAnswers['collections']>['appendToLocal']
  tvTracking?: FakeAnswers['tvTracking']
  tvs?: WindowTv[]
}

const GoBack = () => {
  const navigate = useNavigate()
  return <button onClick={() => void navigate(-1)}>Go back</button>
}

/**
 * Opens the collage editor with a fake host. `state` is what another screen passes to the editor. The returned
 * `files` contains the temp files that aren't deleted yet.
 */
function open(state: CollageEntryState, { image, appendToLocal, tvTracking, tvs = [salon] }: Answers = {}) {
  const files = new Set<string>()
  const make = (path: string) => {
    files.add(path)
    return path
  }
  const window = openTestWindow(
    <SendToProvider>
      <Link to="/collections">Collections</Link>
      <GoBack />
      <Routes>
        <Route path="/collage" element={<CollageEditor />} />
        <Route path="*" element="Another screen" />
      </Routes>
    </SendToProvider>,
    {
      at: { pathname: '/collage', state },
      prepare(store) {
        const { auth, tvManagement, userCollections } = store.getActions()
        tvManagement.setSelectedTVs(tvs)
        auth.setUser({ id: 'u1' } as never)
        userCollections.setCollections([trips])
        userCollections.setHasLoaded(true)
      },
      bridge: {
        tvConnection: {
          // The connected TV is always `salon`. So a test notices if a collage for `hall` is sent to the connected TV
          // instead.
          getStatus: () => ({ state: 'authorized', ip: salon.ip }) as TvConnectionStatus,
          reach: () => {},
        },
        walls: { getStatus: () => [] },
        tvTracking,
        collections: { getDesktopStates: () => ({}), appendToLocal },
        file: {
          copyToTemp: async (path) => {
            await new Promise((resolve) => setTimeout(resolve, 10))
            return make(`/tmp${path}`)
          },
          deleteTemp: (path) => files.delete(path),
        },
        image: {
          getDimensions: () => size,
          downloadOriginal: () => make('/tmp/download'),
          renderCollage(options) {
            for (const cell of options.cells ?? []) files.delete(cell?.imagePath ?? '')
            return make('/tmp/collage.jpg')
          },
          upload: () => ({ success: true, skippedDuplicate: false }) as UploadResult,
          ...image,
        },
      },
    },
  )
  return { ...window, files }
}

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

const said: string[] = []
beforeEach(() => {
  Object.assign(readingTimes, { finishing: 1, beforeQuestion: 1, withoutQuestion: 1 })
  said.length = 0
  vi.spyOn(toast, 'error').mockImplementation((text) => String(said.push(text as string)))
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
  localStorage.clear()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('a collage is sent to the chosen TV in its orientation, and leaves no temp files', async () => {
  const { callsTo, files, place } = open({ images: [own, boats] }, { tvs: [hall, salon] })
  press('Send to TV')
  fireEvent.click(await screen.findByRole('button', { name: /^Hall/ }))
  await waitFor(() => expect(place().path).toBe('/'))
  expect(callsTo('image.downloadOriginal')).toEqual([
    ['https://api.orvella.example/api/image-proxy?url=https%3A%2F%2Fupload.wikimedia.org%2Fboats.jpg'],
  ])
  expect(callsTo('image.renderCollage')).toMatchObject([[{ orientationMode: 'portrait' }, null]])
  const [[file, tv, artwork] = [], ...others] = callsTo('image.upload')
  expect([file, (tv as WindowTv).ip, others]).toEqual(['/tmp/collage.jpg', hall.ip, []])
  expect(artwork).toMatchObject({ title: 'Two Up collage', source: 'collage', processingMode: 'collage' })
  // The collage contains a photo from this computer, so other devices can't render it. Therefore, its record has no
  // catalogue id.
  expect(artwork).not.toHaveProperty('remoteImageId')
  await waitFor(() => expect([...files]).toEqual([]))
})

test('a spread photo is copied once, and each opening shows another part of it', async () => {
  const { callsTo } = open({ images: [own], spread: true })
  await screen.findByText('1', { selector: '[data-tooltip-content*="across every slot"]' })
  press('Send to TV')
  await screen.findByText('Preparing image 1 of 1...')
  await waitFor(() => expect(callsTo('image.upload')).toHaveLength(1))
  const [[options]] = callsTo('image.renderCollage') as [[CollageRenderOptions]]
  expect(new Set(options.cells!.map((cell) => cell!.imagePath)).size).toBe(1)
  expect(new Set(options.cells!.map((cell) => cell!.cropData!.x)).size).toBe(3)
})

test('if a photo can’t be downloaded, the message names it, no temp files stay, and another attempt works', async () => {
  let isBroken = true
  const { callsTo, files, place } = open(
    { images: [own, boats] },
    {
      image: {
        downloadOriginal: () => {
          if (isBroken) throw new Error('Request failed with status code 404')
          return '/tmp/download'
        },
      },
    },
  )
  press('Send to TV')
  await waitFor(() => expect(said).toEqual(["“Boats” couldn't be downloaded. Try again."]))
  await waitFor(() => expect([...files]).toEqual([]))
  expect([place().path, callsTo('image.renderCollage')]).toEqual(['/collage', []])
  isBroken = false
  await screen.findByRole('button', { name: 'Send to TV' })
  press('Send to TV')
  await waitFor(() => expect(callsTo('image.upload')).toHaveLength(1))
})

test('if the user opens another screen during a send, it stays open afterwards', async () => {
  let finish = () => {}
  const upload = () =>
    new Promise<UploadResult>((resolve) => (finish = () => resolve({ success: true } as UploadResult)))
  const { callsTo, files, place } = open({ images: [own, boats] }, { image: { upload } })
  press('Send to TV')
  await waitFor(() => expect(callsTo('image.upload')).toHaveLength(1))
  fireEvent.click(screen.getByText('Collections'))
  await act(async () => finish())
  await waitFor(() => expect([...files]).toEqual([]))
  expect(place().path).toBe('/collections')
})

test.each([
  ['keeps its orientation', [salon, hall], 'portrait'],
  ['is adapted if no TV hangs in its orientation any more', [salon], 'landscape'],
])('a saved portrait collage %s when it is edited', async (_, tvs, orientationMode) => {
  const { collage } = initialCollageEditorState({ images: [own, boats] }, 'portrait')
  const { recipe } = collageRecipeAndKey(collage, 'portrait')
  const image = createCollageArtwork(collage, 'portrait')
  const edit = { recipe, collectionId: trips.id, image }
  const { callsTo } = open({ edit }, { tvs })
  press('Save Changes')
  await waitFor(() => expect(callsTo('image.renderCollage')).toMatchObject([[{ orientationMode }, null]]))
})

test('an unfinished layout is kept while other screens are open and after a send, until the user cancels it', async () => {
  const { callsTo } = open({ images: [own, boats] })
  const gap = () => screen.getByRole<HTMLInputElement>('slider', { name: 'Between Photos' })
  const first = gap().value
  fireEvent.change(gap(), { target: { value: '11' } })
  fireEvent.click(screen.getByText('Collections'))
  press('Go back')
  expect(gap().value).toBe('11')

  press('Send to TV')
  await waitFor(() => expect(callsTo('image.upload')).toHaveLength(1))
  await screen.findByText('Another screen')
  press('Go back')
  expect(gap().value).toBe('11')

  press('Cancel')
  press('Go back')
  expect(gap().value).toBe(first)
})

test('without a saved TV, sending shows a message and renders nothing', async () => {
  const { callsTo } = open({ images: [own, boats] }, { tvs: [] })
  press('Send to TV')
  await waitFor(() => expect(said).toEqual(['No TVs saved. Add a TV in Settings first.']))
  expect(callsTo('image.renderCollage')).toEqual([])
})

test('the file of a collage is kept until the collection has it, also if the user closes the dialog earlier', async () => {
  let finish = () => {}
  const appendToLocal = () => new Promise<never>((resolve) => (finish = () => resolve({} as never)))
  const { callsTo, files, place } = open({ images: [own, boats] }, { appendToLocal })
  press('Save to Collection')
  fireEvent.click(await screen.findByRole('button', { name: /Trips/ }))
  await waitFor(() => expect(callsTo('collections.appendToLocal')).toHaveLength(1))
  press('Close')
  await act(() => new Promise((resolve) => setTimeout(resolve, 50)))
  expect([...files]).toEqual(['/tmp/collage.jpg'])
  const isBusy = () => callsTo('window.setBusy').at(-1)
  expect(isBusy()).toEqual([true])
  finish()
  await waitFor(() => expect([...files]).toEqual([]))
  expect(isBusy()).toEqual([false])
  // The editor stays open, because the user has closed the dialog and may be editing the collage again.
  expect(place().path).toBe('/collage')
})

test('if the user changes the collage after clicking "Send", the TV gets the changed collage', async () => {
  let answer = () => {}
  const getSourcePresence = () => new Promise<[]>((resolve) => (answer = () => resolve([])))
  const { callsTo } = open({ images: [own, boats] }, { tvTracking: { getSourcePresence } })
  press('Send to TV')
  fireEvent.change(screen.getByRole('slider', { name: 'Between Photos' }), { target: { value: '11' } })
  await act(async () => answer())
  await waitFor(() => expect(callsTo('image.renderCollage')).toHaveLength(1))
  expect(callsTo('image.renderCollage')).toMatchObject([[{ collage: { gutterPct: 11 } }, null]])
})
