// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { StoreProvider } from 'easy-peasy'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { Artwork } from '../../../shared/artwork'
import { createFakeBridge, type FakeAnswers } from '../../../shared/bridge/fake'
import { LIBRARY_AWAY_MESSAGE, type SavedDownload } from '../../../shared/bridge/library'
import type { ArtworkRecipe } from '../../../shared/bridge/pictures'
import type { TvConnectionStatus } from '../../../shared/bridge/tv'
import { codedError } from '../../../shared/errorCodes'
import {
  buildArtworkRecipe,
  buildArtworkVariantKey,
  createDefaultMatSettings,
} from '../../../shared/frameMatting'
import { installTestBridge } from '../../bridge'
import { createTestLibrary } from '../../collections/store/testLibrary'
import { testCollection } from '../../collections/testCollection'
import { userCollectionsApi } from '../../collections/userCollectionsApi'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../appStore'
import { FULL_CROP } from '../framing/cropShapes'
import { fitToAdjustment } from '../importing/importFraming'
import { deliver } from './deliver'
import type { Delivery } from './delivery'
import { readingTimes } from './showDeliveryResult'
import { SendCardsCorner } from './cards/SendCardsCorner'

const hall: WindowTv = { ip: '10.0.0.1', name: 'Hall', orientation: 'portrait' }
const salon: WindowTv = { ip: '10.0.0.2', name: 'Salon', orientation: 'landscape' }

const works = (count: number): Artwork[] =>
  Array.from({ length: count }, (_, n) =>
    artworkFromRecord({
      id: `${n}`,
      source: 'met',
      title: `Work ${n}`,
      urls: { full: `https://art.example/${n}.jpg` },
    }),
  )

const deliverBatch = ({ images, ...rest }: Omit<Delivery, 'pictures'> & { images: Artwork[] }) =>
  deliver({ ...rest, pictures: images.map((image) => ({ image })), isBatch: true })

/**
 * A fake host. While `host.gone` is true, its TVs can't be reached. A file's name says how the file was made, such as
 * "/tmp/1.jpg 3840x2160" for a resized download.
 */
function installHost({
  image,
  saveToDownloads = (file) => {
    const savedPath = `/library/${file?.imagePath.slice(5)}`
    return { savedPath, collectionId: 'system-downloads', artifact: { assetId: savedPath } } as SavedDownload
  },
}: Pick<FakeAnswers, 'image'> & Pick<NonNullable<FakeAnswers['collections']>, 'saveToDownloads'> = {}) {
  const host = { gone: false }
  const refuseIfGone = () => {
    if (host.gone) throw codedError('TV_UNREACHABLE', 'TV is not reachable')
  }
  const files = new Set<string>()
  const make = (path: string) => {
    files.add(path)
    return path
  }
  const fake = createFakeBridge({
    tvConnection: {
      // The connected TV is always `salon`. So a test notices if pictures for `hall` are sent to the connected TV
      // instead.
      getStatus: () => ({ state: 'authorized', ip: salon.ip }) as TvConnectionStatus,
      reach: refuseIfGone,
    },
    image: {
      downloadOriginal: (url) => make(`/tmp/${url.split('/').pop()}`),
      frameForPanel(path, _recipe, { orientationMode }) {
        files.delete(path)
        const size = orientationMode === 'portrait' ? '2160x3840' : '3840x2160'
        return { path: make(`${path} ${size}`), cropPct: null }
      },
      fitToTv(path, { assetId }, orientation) {
        if (assetId) return path
        files.delete(path)
        return make(`${path} ${orientation === 'portrait' ? '2160x3840' : '3840x2160'}`)
      },
      getDimensions: () => ({ width: 3840, height: 2160 }),
      upload: () => {
        refuseIfGone()
        return { success: true, skippedDuplicate: false } as never
      },
      ...image,
    },
    file: {
      copyToTemp: (path) => make(`/tmp/copy of ${path}`),
      deleteTemp: (path) => files.delete(path),
    },
    collections: {
      ...createTestLibrary().answers,
      saveToDownloads,
    },
  })
  installTestBridge(fake.bridge)
  const sent = () =>
    fake.callsTo('image.upload').map(([path, tv]) => `${(tv as WindowTv).name}: ${(path as string).slice(5)}`)
  const saved = () => fake.callsTo('collections.saveToDownloads').length
  return { ...fake, host, files, sent, saved }
}

const said: string[] = []
beforeEach(() => {
  Object.assign(readingTimes, { finishing: 1, beforeQuestion: 1, withoutQuestion: 1 })
  Object.assign(readingTimes, { batchDone: 20, batchFailed: () => 20 })
  said.length = 0
  const note = (text: unknown) => String(said.push(text as string))
  vi.spyOn(toast, 'success').mockImplementation(note)
  vi.spyOn(toast, 'error').mockImplementation(note)
  appStore.getActions().tvManagement.setSelectedTVs([salon, hall])
})
afterEach(async () => {
  await waitFor(() => expect(appStore.getState().imageProgress.mode).toBeNull())
  cleanup()
  localStorage.clear()
  vi.restoreAllMocks()
})

test('a batch goes to the chosen TV in its orientation, reports a failed picture, and leaves no temp file', async () => {
  const host = installHost({
    image: {
      downloadOriginal: (url) => {
        if (url.endsWith('1.jpg')) throw new Error('Request failed with status code 404')
        return '/tmp/download'
      },
    },
  })
  render(
    <StoreProvider store={appStore}>
      <SendCardsCorner />
    </StoreProvider>,
  )
  await act(() => deliverBatch({ images: works(3), tv: hall }))
  expect(screen.getByRole('status').textContent).toBe('2 of 3 sent toHall1 image failed')
  expect(host.sent()).toEqual(['Hall: download 2160x3840', 'Hall: download 2160x3840'])
  expect(said).toEqual(['2 images sent to Hall', "1 of 3 images couldn't be sent to Hall"])
  await waitFor(() => expect([...host.files]).toEqual([]))
})

test('"Cancel" ends a batch after the current picture, and the card counts the pictures that have arrived', async () => {
  let uploads = 0
  const host = installHost({
    image: {
      upload() {
        // The button must show this word. With only an X, it would look as if it hid the card.
        if (++uploads === 2) fireEvent.click(screen.getByText('Cancel'))
        return { success: true, skippedDuplicate: false } as never
      },
    },
  })
  render(
    <StoreProvider store={appStore}>
      <SendCardsCorner />
    </StoreProvider>,
  )
  await act(() => deliverBatch({ images: works(5), tv: hall, canCancel: true }))
  expect(screen.getByRole('status').textContent).toBe('Sent toHall2 of 2')
  expect([host.sent().length, said]).toEqual([2, ['2 images sent to Hall']])
  await waitFor(() => expect([...host.files]).toEqual([]))
})

test('while a picture of a batch is sent, the file of the next one is made, but no further ones', async () => {
  const framedBeforeUpload: number[] = []
  const host = installHost({
    image: {
      async upload() {
        await new Promise((resolve) => setTimeout(resolve, 20))
        framedBeforeUpload.push(host.callsTo('image.fitToTv').length)
        return { success: true, skippedDuplicate: false } as never
      },
    },
  })
  await deliverBatch({ images: works(4), tv: hall })
  expect(framedBeforeUpload).toEqual([2, 3, 4, 4])
  expect(host.sent().map((line) => line[6])).toEqual(['0', '1', '2', '3'])
})

test('a picture that can’t be downloaded while the last one is sent is downloaded again afterwards', async () => {
  let isOnline = false
  installHost({
    image: {
      downloadOriginal(url) {
        if (url.endsWith('1.jpg') && !isOnline) throw new Error('No network')
        return `/tmp/${url.split('/').pop()}`
      },
      upload() {
        isOnline = true
        return { success: true, skippedDuplicate: false } as never
      },
    },
  })
  expect(await deliverBatch({ images: works(2), tv: hall })).toMatchObject({ uploadCount: 2 })
})

test('if the TV goes off during a batch, the other pictures are only saved, without more attempts to connect', async () => {
  const host = installHost()
  const { subscribe } = appStore
  const stop = subscribe(() => {
    if (appStore.getState().imageProgress.currentImage === 3) host.host.gone = true
  })
  const result = await deliverBatch({ images: works(6), tv: hall })
  stop()
  expect(result).toMatchObject({ successCount: 6, uploadCount: 2 })
  expect([host.sent().length, host.callsTo('tvConnection.reach').length]).toEqual([3, 1])
  expect(said).toEqual(['2 images sent to Hall', "4 of 6 images couldn't be sent to Hall"])
})

test.each([
  ['the rest is saved', 2, "Couldn't connect to Hall. Saving the rest."],
  ['no picture is left', 3, "Couldn't connect to Hall"],
])('if the TV goes off during a batch, the card says so; %s', async (_, offAt, heading) => {
  const { host } = installHost()
  const headings = new Set<string | null>()
  const stop = appStore.subscribe(() => {
    const { currentImage, isProcessing, heading } = appStore.getState().imageProgress
    if (currentImage === offAt) host.gone = true
    if (isProcessing) headings.add(heading)
  })
  await deliverBatch({ images: works(3), tv: hall })
  stop()
  expect([...headings]).toEqual([null, heading])
})

test('the page can’t be closed before a batch has ended; if it ends all the same, the host tells the user', async () => {
  let goOn = () => {}
  const waits = new Promise<void>((resolve) => (goOn = resolve))
  const { callsTo } = installHost({
    image: { upload: () => waits.then(() => ({ success: true, skippedDuplicate: false }) as never) },
  })
  const mayLeave = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const batch = deliverBatch({ images: works(2), tv: hall })
  await waitFor(() => expect(mayLeave()).toBe(false))
  const text = 'Sending images to Hall was interrupted. Send them again to add the missing ones.'
  await waitFor(() => expect(callsTo('window.tellIfPageEnds')).toEqual([[text, true]]))
  goOn()
  await batch
  expect(mayLeave()).toBe(true)
  expect(callsTo('window.tellIfPageEnds').at(-1)).toEqual([text, false])
})

test('a download sends nothing, also while a TV is connected', async () => {
  const host = installHost()
  await deliverBatch({ images: works(3), tv: null })
  expect([host.saved(), host.sent(), host.callsTo('tvConnection.reach')]).toEqual([3, [], []])
  expect(said).toEqual(['3 images saved'])
})

test('a batch for a TV that is off shows one message, and downloads nothing', async () => {
  const host = installHost()
  host.host.gone = true
  expect(await deliverBatch({ images: works(3), tv: hall })).toBeNull()
  expect([said, host.callsTo('image.downloadOriginal')]).toEqual([["Couldn't connect to Hall"], []])
})

test.each([
  ['all copies if the user keeps local copies', true, null, 3],
  ['only the picture that couldn’t be sent, if the user keeps no copies', false, null, 1],
  ['all copies if the collection couldn’t take them', false, { id: 'none', name: 'Trips' }, 3],
])('a sent batch leaves %s', async (_, keepsCopies, collection, left) => {
  appStore.getActions().saveLocallyEnabled.set(keepsCopies)
  const host = installHost({
    image: {
      upload(path) {
        if (path.includes('1.jpg')) throw new Error('The TV said no')
        return { success: true, skippedDuplicate: false } as never
      },
    },
  })
  await deliverBatch({ images: works(3), tv: hall, collection })
  const removed = host.callsTo('collections.removeLocalArtifact').flatMap(([, ...assetIds]) => assetIds)
  expect(host.saved() - removed.length).toBe(left)
  // The window requests each upload only once, and lets the host make the second attempt.
  expect(host.callsTo('image.upload').map(([, , , options]) => options)).toMatchObject(
    Array(3).fill({ attempts: 2 }),
  )
  appStore.getActions().saveLocallyEnabled.set(true)
})

test('the account gets the catalogue pictures that are saved together, so that other devices have them too', async () => {
  const host = installHost()
  const answer = { added: 2, duplicates: 0, errors: 0 }
  const add = vi.spyOn(userCollectionsApi, 'addImagesToCollectionBulk').mockResolvedValue(answer)
  const sofa = testCollection({ id: 'sofa', name: 'Sofa', userId: 'ada' })
  appStore.getActions().userCollections.setCollections([sofa])
  // The collection had another name when the user chose it. The message has the current one.
  await deliverBatch({ images: works(2), tv: null, collection: { ...sofa, name: 'Couch' } })
  const added = add.mock.calls.flatMap(([id, images]) => images.map((image) => [id, image.source, image.id]))
  expect(added).toEqual([
    ['sofa', 'met', '0'],
    ['sofa', 'met', '1'],
  ])
  expect([said, host.callsTo('collections.appendToLocal')]).toEqual([['2 images saved to Sofa'], []])
})

test('if the account refuses a picture of a batch, the user reads it, and the copies on this computer stay', async () => {
  appStore.getActions().saveLocallyEnabled.set(false)
  const host = installHost()
  const answer = { added: 1, duplicates: 0, errors: 1 }
  vi.spyOn(userCollectionsApi, 'addImagesToCollectionBulk').mockResolvedValue(answer)
  const sofa = testCollection({ id: 'sofa', name: 'Sofa', userId: 'ada' })
  appStore.getActions().userCollections.setCollections([sofa])
  await deliverBatch({ images: works(2), tv: hall, collection: sofa })
  appStore.getActions().saveLocallyEnabled.set(true)
  expect(said).toEqual(['Saved images could not be added to Sofa', '2 images sent to Hall'])
  expect(host.callsTo('collections.removeLocalArtifact')).toEqual([])
})

test('a batch is also sent while the library’s drive is disconnected, with a message that nothing was saved', async () => {
  const host = installHost({
    saveToDownloads: () => Promise.reject(codedError('LIBRARY_AWAY', LIBRARY_AWAY_MESSAGE)),
  })
  await deliverBatch({ images: works(2), tv: hall })
  expect(host.sent()).toHaveLength(2)
  expect(said).toEqual(['2 images sent to Hall', LIBRARY_AWAY_MESSAGE])
})

test('the card shows an error if every picture of a batch has failed', async () => {
  installHost({ image: { downloadOriginal: () => Promise.reject(new Error('No way')) } })
  await deliverBatch({ images: works(2), tv: null })
  expect(appStore.getState().imageProgress).toMatchObject({ isProcessing: false, error: 'No way' })
  expect(said).toEqual(["2 of 2 images couldn't be saved"])
})

test('several pictures that were framed on another computer keep their mat and crop, and library files stay unchanged', async () => {
  const host = installHost()
  const recipe = buildArtworkRecipe({
    matSettings: { ...createDefaultMatSettings('landscape'), enabled: true },
    cropSelection: { xPct: 0.1, yPct: 0, widthPct: 0.4, heightPct: 0.9 },
  })
  const variantKey = buildArtworkVariantKey(recipe)
  const [framed, plain] = works(2) as [Artwork, Artwork]
  const file = { assetId: '7', localPath: '/library/7.jpg' }
  const result = await deliverBatch({
    images: [{ ...framed, recipe, variantKey }, plain, { original: null, ...file, recipe, variantKey }],
    tv: salon,
  })
  expect(host.callsTo('image.frameForPanel').map(([, recipe]) => recipe)).toEqual([recipe])
  // The same key lets a sync recognise the piece on the TV.
  expect(result!.savedImages.map(({ recipe, variantKey }) => [recipe, variantKey])).toEqual([
    [recipe, variantKey],
    [null, null],
    [recipe, variantKey],
  ])
  expect(host.sent()).toEqual([
    'Salon: 0.jpg 3840x2160',
    'Salon: 1.jpg 3840x2160',
    'Salon: copy of /library/7.jpg',
  ])
})

test('the record of a picture that is saved in a mat says where the picture lies in it', async () => {
  installHost({ image: { getDimensions: () => ({ width: 3000, height: 3000 }) } })
  const pictures = works(1).map((image) => ({ image, framing: fitToAdjustment('mat') }))
  const { pictureArea } = (await deliver({ pictures, tv: null }))!.savedImages[0]!
  expect((pictureArea!.widthPct * 3840) / (pictureArea!.heightPct * 2160)).toBeCloseTo(1)
})

test.each([
  ['with other pictures', 'fitted'],
  ['by itself', 'automatic'],
  ['from the crop dialog without a change', fitToAdjustment('fill')],
] as const)(
  'art that was saved in a mat keeps this mat and its place if it is saved %s',
  async (_, framing) => {
    const host = installHost({ image: { getDimensions: () => ({ width: 3840, height: 2160 }) } })
    const [image] = works(1)
    const recipe = { recipeVersion: 1, mat: { enabled: true } } as ArtworkRecipe
    const pictureArea = { xPct: 0.2, yPct: 0.1, widthPct: 0.6, heightPct: 0.8 }
    const file = { ...image!, assetId: 'a', localPath: '/library/1.jpg', recipe, pictureArea }
    const { savedImages } = (await deliver({ pictures: [{ image: file, framing }], tv: null }))!
    expect(savedImages).toMatchObject([{ recipe, pictureArea }])
    expect(host.callsTo('image.frameForPanel')).toEqual([])
  },
)

test.each([
  ['photo', null, 'fitted'],
  ['photo', null, 'automatic'],
  ['museum picture', { source: 'met', id: '1' }, 'fitted'],
] as const)(
  'a %s that was framed for an upright TV stays upright if it is saved elsewhere',
  async (_, original, framing) => {
    const host = installHost({ image: { getDimensions: () => ({ width: 2160, height: 3840 }) } })
    const image: Artwork = { id: 'a', original, assetId: 'a', localPath: '/library/1.jpg', urls: {} }
    await deliver({ pictures: [{ image, framing }], tv: null })
    const [[file]] = host.callsTo('collections.saveToDownloads') as [[{ imagePath: string }]]
    expect(file.imagePath).not.toContain('3840x2160')
  },
)

test('the recipe of art that is framed again from its library file fits the original, which other computers have', async () => {
  installHost()
  const [image] = works(1)
  // The left half of a square original, in a mat.
  const recipe = { recipeVersion: 1, cropPct: { ...FULL_CROP, widthPct: 0.5 } } as ArtworkRecipe
  const pictureArea = { xPct: 0.4, yPct: 0.2, widthPct: 0.2, heightPct: 0.6 }
  const file = { ...image!, localPath: '/library/1.jpg', recipe, pictureArea }
  const upperHalf = { ...pictureArea, heightPct: 0.3 }
  const framing = { ...fitToAdjustment('mat'), cropPct: upperHalf }
  const [saved] = (await deliver({ pictures: [{ image: file, framing }], tv: null }))!.savedImages
  expect((saved!.recipe as ArtworkRecipe).cropPct).toEqual({ ...FULL_CROP, widthPct: 0.5, heightPct: 0.5 })
})

test('a single send doesn’t replace a batch’s card, and only the next batch for the same TV waits', async () => {
  let goOn = () => {}
  const host = installHost({
    image: {
      upload: (path) =>
        new Promise((resolve) => {
          const done = () => resolve({ success: true, content_id: 'MY_F1', skippedDuplicate: false } as never)
          if (path.includes('/0.jpg')) goOn = done
          else done()
        }),
    },
  })
  const [own, other, next] = works(3) as [Artwork, Artwork, Artwork]
  const first = deliverBatch({ images: [own], tv: hall })
  await waitFor(() => expect(host.sent()).toHaveLength(1))
  const beside = deliver({ pictures: [{ image: other }], tv: hall, isSendOnly: true })
  await waitFor(() => expect(host.sent()).toHaveLength(2))
  const card = () => appStore.getState().imageProgress
  expect(card()).toMatchObject({ mode: 'batch', isProcessing: true })

  const second = deliverBatch({ images: [next], tv: hall })
  expect((await deliverBatch({ images: [next], tv: null }))?.successCount).toBe(1)
  expect((await deliverBatch({ images: [next], tv: salon }))?.uploadCount).toBe(1)
  expect(card()).toMatchObject({ mode: 'batch', isProcessing: false })
  await waitFor(() => expect(card()).toMatchObject({ mode: 'batch', isProcessing: true }))
  expect(host.sent()).toHaveLength(3)
  goOn()
  expect((await first)?.uploadCount).toBe(1)
  expect((await beside)?.uploadCount).toBe(1)
  // The batch's card hid the card of the single picture, so a message says that the picture has arrived.
  expect(said).toContain('Sent to Hall')
  expect(appStore.getState().showOnTvPrompt.visible).toBe(false)
  expect((await second)?.uploadCount).toBe(1)
})
