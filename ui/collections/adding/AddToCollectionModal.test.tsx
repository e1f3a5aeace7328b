// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import type { ConversionRequest } from '../../../shared/bridge/library'
import { artworkFromRecord, type ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import { RequestFailure } from '../../window/requestFailure'
import { openTestWindow } from '../../testWindow'
import { toCollectionImage } from '../records/accountImageRecords'
import type { UserCollection } from '../userCollection'
import { userCollectionsApi } from '../userCollectionsApi'
import { AddToCollectionModal, type AddToCollectionModalProps } from './AddToCollectionModal'
import { toCollectionImageData } from './toCollectionImageData'
import { testCollection } from '../testCollection'

const collection = (id: string, more: Partial<UserCollection> = {}) =>
  testCollection({
    ...{ id, name: id, emoji: '🌊', color: '#4ECDC4', type: 'remote', userId: 'u1' },
    ...{ remoteImages: [], localArtifacts: [], ...more },
  })

const sea = artworkFromRecord({ id: 7, source: 'met', title: 'Sea' })
const photo = artworkFromRecord({ id: 'p', isLocal: true, localPath: '/p.jpg' })

let told: string[]

beforeEach(() => {
  told = []
  const note = (text: unknown) => String(told.push(text as string))
  vi.spyOn(toast, 'success').mockImplementation(note)
  vi.spyOn(toast, 'error').mockImplementation(note)
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

function open(props: Partial<AddToCollectionModalProps>, collections = [collection('Trips')]) {
  const [onClose, onSuccess] = [vi.fn(), vi.fn()]
  const window = openTestWindow(
    <AddToCollectionModal isOpen imageData={sea} {...{ onClose, onSuccess }} {...props} />,
    {
      bridge: {
        collections: {
          getDesktopStates: () => ({}),
          getSummaries: () => [],
          appendToLocal: () => ({ localArtifacts: [] }) as never,
        },
        image: { getDimensions: () => ({ width: 16, height: 9 }) },
      },
      prepare(store) {
        const { auth, userCollections } = store.getActions()
        auth.setUser({ id: 'u1', email: 'ada@home.example' } as never)
        userCollections.setCollections(collections)
        userCollections.setHasLoaded(true)
      },
    },
  )
  return { ...window, onClose, onSuccess }
}
const rows = () => screen.getAllByRole('listitem').map((row) => row.querySelector('button')?.textContent)

const bulk = (added: number, duplicates: number, errors = 0) => ({ added, duplicates, errors })
test.each([
  ['one picture', sea, {}, ['Image added to collection'], { closes: true, succeeds: true }],
  [
    'one picture that the collection already has',
    sea,
    new Error('Image already exists'),
    [],
    { closes: true, succeeds: false },
  ],
  [
    'one picture if the server refuses it',
    sea,
    new Error('Out of space'),
    ['Out of space'],
    { closes: false, succeeds: false },
  ],
  [
    'two pictures, of which the collection has one',
    [sea, sea],
    bulk(1, 1),
    ['1 image added to collection'],
    { closes: true, succeeds: true },
  ],
  [
    'three pictures that the collection already has',
    [sea, sea, sea],
    bulk(0, 3),
    [],
    { closes: true, succeeds: false },
  ],
  [
    'two pictures if the server refuses both',
    [sea, sea],
    bulk(0, 0, 2),
    ['Some images failed to add'],
    { closes: false, succeeds: false },
  ],
  [
    'two pictures if the request fails',
    [sea, sea],
    new Error(''),
    ['Failed to add to collection'],
    { closes: false, succeeds: false },
  ],
])('the user sees the result of adding %s', async (_, imageData, answer, texts, { closes, succeeds }) => {
  const reply = () => (answer instanceof Error ? Promise.reject(answer) : Promise.resolve(answer as never))
  const one = vi.spyOn(userCollectionsApi, 'addImageToCollection').mockImplementation(reply)
  const many = vi.spyOn(userCollectionsApi, 'addImagesToCollectionBulk').mockImplementation(reply)
  const { onClose, onSuccess } = open({ imageData })
  // A double click sends two click events.
  for (const detail of [1, 2]) fireEvent.click(screen.getByText('Trips'), { detail })
  await waitFor(() => expect([...one.mock.results, ...many.mock.results]).toHaveLength(1))
  await waitFor(() => expect(screen.getByText('Trips').closest('button')!.ariaBusy).toBe('false'))
  expect(told).toEqual(texts)
  expect(onClose).toHaveBeenCalledTimes(closes ? 1 : 0)
  expect(onSuccess).toHaveBeenCalledTimes(succeeds ? 1 : 0)
})

test.each([
  ['alone', ['sea'], [], []],
  ['with another one', ['sea', 'hill'], ['hill'], ['1 image added to collection']],
])("a photo that the collection has already isn't added again, %s", async (_, hashes, added, texts) => {
  const photos = hashes.map((fileHash) => ({ ...photo, localPath: `/other/${fileHash}.jpg`, fileHash }))
  const trips = collection('Trips', { localArtifacts: [{ ...photo, fileHash: 'sea' }] })
  const { callsTo, onClose } = open({ imageData: photos }, [trips])
  fireEvent.click(screen.getByText('Trips'))
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  const inputs = callsTo('collections.appendToLocal').flatMap(
    ([request]) => (request as ConversionRequest).localInputs,
  )
  expect(inputs).toMatchObject(added.map((name) => ({ localPath: `/other/${name}.jpg` })))
  expect(told).toEqual(texts)
})

test("a picture that the collection has fitted to a TV's screen isn't added again", async () => {
  const add = vi.spyOn(userCollectionsApi, 'addImageToCollection').mockResolvedValue({} as never)
  const cropPct = { xPct: 0, yPct: 0.1, widthPct: 1, heightPct: 0.8 }
  const fitted = { ...sea, variantKey: 'orvella:1', recipe: { cropPct } as Artwork['recipe'] }
  const { onClose } = open({}, [collection('Trips', { remoteImages: [fitted] })])
  fireEvent.click(screen.getByText('Trips'))
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  expect(add).not.toHaveBeenCalled()
})

test('a collection that another device has deleted is no longer offered', async () => {
  vi.spyOn(userCollectionsApi, 'addImageToCollection').mockRejectedValue(
    new RequestFailure('Not found', 'POST', '/api/user-collections', 404),
  )
  vi.spyOn(userCollectionsApi, 'getUserCollections').mockResolvedValue([])
  const { store } = open({})
  store.getActions().auth.setResolvedSession(true)
  fireEvent.click(screen.getByText('Trips'))
  await waitFor(() => expect(screen.queryByText('Trips')).toBeNull())
})

test('the list marks collections that have the picture, and offers only those to which it can be added', () => {
  const images = [toCollectionImage({ id: 'row', image_id: 7, image_source: 'met' })]
  const collections = [
    collection('Trips', { remoteImages: images }),
    collection('Shared', { isPublic: true }),
    collection('Gone', { missingFromAccount: 'deleted' }),
    collection(' Downloads ', { isSystemCollection: true }),
  ]
  open({}, collections)
  expect(screen.getAllByLabelText('Has it already')).toHaveLength(1)
  expect(rows()).toEqual([
    ...['Create New Collection', expect.stringContaining('Trips')],
    ...[expect.stringContaining('Shared'), expect.stringContaining('Deleted from your account')],
  ])
  cleanup()
  open({ imageData: [photo] }, collections)
  expect(screen.queryByText('Shared')).toBeNull()
  cleanup()
  open({ imageData: [photo] }, [collection('Shared', { isPublic: true })])
  expect(screen.getByText(/can't include your own photos/)).toBeTruthy()
  expect(screen.queryByText('No collections yet')).toBeNull()
  cleanup()
  const onSelectCollection = vi.fn()
  const { callsTo, onClose } = open({ mode: 'select', onSelectCollection }, collections)
  expect(screen.queryByText('Shared')).toBeNull()
  expect(screen.getByText(/^Published collections aren't listed/)).toBeTruthy()
  fireEvent.click(screen.getByText('Trips'))
  expect(onSelectCollection).toHaveBeenCalledWith(collections[0])
  expect(onClose).toHaveBeenCalled()
  expect(callsTo('collections.getDesktopStates')).toEqual([])
})

test('a collection that is created in the dialog comes first, so that the user finds it in a long list', async () => {
  vi.spyOn(userCollectionsApi, 'createCollection').mockResolvedValue({ id: 'new', user_id: 'u1' } as never)
  open({}, [collection('Trips'), collection('Winter')])
  fireEvent.click(screen.getByText('Create New Collection'))
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Grandma' } })
  fireEvent.click(screen.getByRole('button', { name: 'Create' }))
  await waitFor(() => expect(rows()[1]).toContain('Grandma'))
  expect(rows()).toHaveLength(4)
})

test('a user who is signed out is led to the sign-in', () => {
  const { store, place, onClose } = open({})
  act(() => store.getActions().auth.setUser(null))
  expect(screen.getByRole('dialog', { name: 'Sign In Required' })).toBeTruthy()
  fireEvent.click(screen.getByRole('button', { name: 'Sign In' }))
  expect(onClose).toHaveBeenCalled()
  expect(place().path).toBe('/auth')
})

test('a list that couldn’t be loaded isn’t shown as empty', () => {
  const { store } = open({}, [])
  expect(screen.getByText('No collections yet')).toBeTruthy()
  vi.spyOn(userCollectionsApi, 'getUserCollections').mockRejectedValue(new Error('Offline'))
  act(() => {
    const { setHasLoaded, setLastLoadFailureAt } = store.getActions().userCollections
    setLastLoadFailureAt(Date.now())
    setHasLoaded(false)
  })
  expect(screen.getByText("Couldn't load collections. Try again.")).toBeTruthy()
  expect(screen.queryByText('No collections yet')).toBeNull()
})

const copy = {
  isLocal: true,
  localPath: '/c.jpg',
  remoteImageId: '3',
  remoteImageSource: 'wikimedia',
} as const
test.each<[string, ArtworkRecord, Artwork]>([
  [
    'an unchanged copy of a catalogue picture as that picture',
    { ...copy, id: '/c.jpg' },
    {
      id: '3',
      original: { source: 'wikimedia', id: '3' },
      source: 'wikimedia',
      localPath: null,
    },
  ],
  [
    'a cropped copy of a catalogue picture as a file',
    { ...copy, id: '/c.jpg', processingMode: 'crop' },
    {
      id: '/c.jpg',
      localPath: '/c.jpg',
      processingMode: 'crop',
      original: { source: 'wikimedia', id: '3' },
    },
  ],
  [
    'a picture from a list with its own address as the regular size',
    { id: 1, image_id: 9, source_name: 'met', url: 'u', regular_url: 'r', thumb_url: 't' },
    {
      original: { source: 'met', id: '9' },
      id: '9',
      source: 'met',
      urls: { thumb: 't', regular: 'u', full: 'u', raw: null },
    },
  ],
])('a collection stores %s', (_, item, record) => {
  expect(toCollectionImageData(artworkFromRecord(item))).toMatchObject(record)
})

test.each([
  [new RequestFailure('Check your internet connection.', 'POST', '/'), 'Check your internet connection.'],
  [
    new RequestFailure('Request failed with status code 500', 'POST', '/', 500),
    'Failed to create collection',
  ],
])('if a collection can’t be created, the user reads why, if that is known: %s', async (failure, text) => {
  vi.spyOn(userCollectionsApi, 'createCollection').mockRejectedValue(failure)
  vi.spyOn(userCollectionsApi, 'getUserCollections').mockResolvedValue([])
  open({})
  fireEvent.click(screen.getByText('Create New Collection'))
  fireEvent.change(await screen.findByLabelText('Name'), { target: { value: 'Sea' } })
  fireEvent.click(screen.getByRole('button', { name: 'Create' }))
  await waitFor(() => expect(told).toEqual([text]))
})
