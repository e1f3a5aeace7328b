// @vitest-environment jsdom
import { act, cleanup, render } from '@testing-library/react'
import { StoreProvider } from 'easy-peasy'
import { useLayoutEffect } from 'react'
import toast from 'react-hot-toast'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { artworkFromRecord } from '../../shared/artwork/artworkRecords'
import { eventually } from '../../script/eventually'
import { createFakeBridge, type FakeBridge } from '../../shared/bridge/fake'
import type { SavedDownload } from '../../shared/bridge/library'
import { createTestLibrary } from '../collections/store/testLibrary'
import { testCollection } from '../collections/testCollection'
import { fitToAdjustment } from '../send/importing/importFraming'
import type { CropAdjustModalProps, CropAndSendProps } from '../send/framing/editor/CropAdjustModal'
import type { SaveOrSendPictureProps } from '../send/importing/useSaveAndSendChoice'
import { installTestBridge } from '../bridge'
import { readingTimes } from '../send/sending/showDeliveryResult'
import { PlaceProvider } from '../window/history/navigation'
import type { WindowTv } from '../window/savedTvs'
import { appStore } from '../appStore'
import { useSaveOrSendPicture } from './useSaveOrSendPicture'

/**
 * The latest props of the two dialogs, which are replaced by fakes. When a dialog is removed, its `isOpen` becomes
 * false.
 */
let chooser: SaveOrSendPictureProps
let editor: Omit<CropAndSendProps, 'image'> & Pick<CropAdjustModalProps, 'isOpen' | 'image'>
vi.mock('../send/importing/SaveOrSendPictureDialog', () => ({
  SaveOrSendPictureDialog(props: SaveOrSendPictureProps) {
    useLayoutEffect(() => {
      chooser = props
      return () => void (chooser = { ...props, isOpen: false })
    })
    return null
  },
}))
vi.mock('../send/framing/editor/CropAdjustModal', () => ({
  CropAdjustModal(props: typeof editor) {
    useLayoutEffect(() => {
      editor = props
      return () => void (editor = { ...props, isOpen: false })
    })
    return null
  },
}))

const work = (id: string) =>
  artworkFromRecord({
    id,
    source: 'met',
    title: id,
    urls: { full: `https://a/${id}.jpg` },
  })
const [sea, hills] = [work('sea'), work('hills')]
const hall: WindowTv = { ip: '10.0.0.1', name: 'Hall', orientation: 'landscape' }
const attic: WindowTv = { ip: '10.0.0.2', name: 'Attic', orientation: 'portrait' }

let actions: ReturnType<typeof useSaveOrSendPicture>
let library: ReturnType<typeof createTestLibrary>
let host: FakeBridge
/** Each function finishes one of the uploads that have begun. */
let arrivals: Array<() => void>
/** Makes the latest upload fail. */
let refuse: () => void

beforeEach(() => {
  Object.assign(readingTimes, { finishing: 1, beforeQuestion: 1, withoutQuestion: 1 })
  vi.spyOn(toast, 'success').mockReturnValue('')
  library = createTestLibrary()
  arrivals = []
  const make = (path: string) => path
  host = createFakeBridge({
    settings: { get: () => ({ mat: null }) as never },
    collections: {
      ...library.answers,
      saveToDownloads(file) {
        const savedPath = `/library/${file!.sourceImage!.id}.jpg`
        return { savedPath, collectionId: 'downloads', artifact: { assetId: savedPath } } as SavedDownload
      },
    },
    image: {
      downloadOriginal: make,
      frameForPanel: (path) => ({ path, cropPct: null }),
      fitToTv: (path) => path,
      getDimensions: () => ({ width: 6000, height: 4000 }),
      upload: () =>
        new Promise((resolve, reject) => {
          arrivals.push(() => resolve({ success: true, skippedDuplicate: false } as never))
          refuse = () => reject(new Error('The TV is busy'))
        }),
    },
    file: { copyToTemp: make, deleteTemp: () => true },
  })
  installTestBridge(host.bridge)
  const collections = ['Shore', 'Land'].map((id) =>
    testCollection({ id, name: id, type: 'local', isLocalOnly: true }),
  )
  for (const { id, name } of collections) {
    library.append({ collectionId: id, collectionMeta: { isLocalOnly: true, name } } as never)
  }
  appStore.getActions().userCollections.setCollections(collections)
  const Screen = () => (actions = useSaveOrSendPicture()).dialogs
  render(
    <StoreProvider store={appStore}>
      <MemoryRouter>
        <PlaceProvider>
          <Screen />
        </PlaceProvider>
      </MemoryRouter>
    </StoreProvider>,
  )
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

const into = (id: string, tv: WindowTv | null = null) => {
  return { tv, collection: { id, name: id, type: 'local' as const } }
}
const savedMessages = () => {
  const messages = vi.mocked(toast.success).mock.calls.map(([text]) => String(text))
  return messages.filter((text) => text.startsWith('Image saved')).sort()
}
const filesIn = (id: string) => library.filesOf(id).map(({ sourceImageId }) => sourceImageId)

test('while a picture is uploaded, the next one can be chosen, and each gets into its own collection', async () => {
  await act(async () => actions.send(sea, hall))
  await act(async () => chooser.onSelectAuto(into('Shore', hall), []))
  await eventually(() => expect(arrivals).toHaveLength(1))

  await act(async () => actions.download(hills))
  expect(chooser).toMatchObject({ isOpen: true, onlySaves: true })
  await act(async () => chooser.onSelectManual!(into('Land')))
  expect(editor).toMatchObject({ isOpen: true, image: hills, saveToCollection: true })
  // The dialog for a third picture has to wait until the user has framed the second picture.
  await act(async () => actions.send(sea, attic))
  expect(chooser.isOpen).toBe(false)

  await act(async () => arrivals[0]!())
  await eventually(() => expect(filesIn('Shore')).toEqual(['sea']))
  expect(editor).toMatchObject({ isOpen: true, image: hills })
  await act(async () => editor.onSendOrSave(fitToAdjustment('fill'), null))
  expect([editor.isOpen, chooser.isOpen, chooser.tv]).toEqual([false, true, attic])
  await eventually(() => expect(filesIn('Land')).toEqual(['hills']))
  // Waits for the last messages. Otherwise, the next test could get them.
  await eventually(() => expect(savedMessages()).toEqual(['Image saved to Land', 'Image saved to Shore']))
})

test('a picture that is sent to two TVs is in its collection once, but its other crops are there too', async () => {
  for (const tv of [hall, attic]) {
    await act(async () => actions.send(sea, tv))
    await act(async () => chooser.onSelectAuto(into('Shore', tv), []))
  }
  await eventually(() => expect(arrivals).toHaveLength(2))
  await act(async () => arrivals.forEach((arrive) => arrive()))
  await eventually(() => expect(savedMessages()).toEqual(['Image saved to Shore', 'Image saved to Shore']))
  expect(filesIn('Shore')).toEqual(['sea'])

  await act(async () => actions.download(sea))
  await act(async () => chooser.onSelectManual!(into('Shore')))
  await act(async () => editor.onSendOrSave(fitToAdjustment('blur'), null))
  await eventually(() => expect(filesIn('Shore')).toEqual(['sea', 'sea']))
})

test('the crop of a picture that couldn’t be sent is there when the user tries again, until it arrives', async () => {
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  const crop = fitToAdjustment('blur')
  const order = async (tv: WindowTv) => {
    await act(async () => actions.send(hills, tv))
    await act(async () => chooser.onSelectManual!(into('Land', tv)))
    return editor.initialAdjustment
  }
  expect(await order(hall)).toBeUndefined()
  await act(async () => editor.onSendOrSave(crop, hall))
  await eventually(() => expect(arrivals).toHaveLength(1))
  refuse()
  await eventually(() => expect(told).toHaveBeenCalled())

  expect(await order(attic)).toBeUndefined()
  await act(async () => editor.onClose())
  expect(await order(hall)).toEqual(crop)
  await act(async () => editor.onSendOrSave(crop, hall))
  await eventually(() => expect(arrivals).toHaveLength(2))
  await act(async () => arrivals[1]!())
  // The first attempt has saved the picture too, so there are two messages.
  await eventually(() => expect(toast.success).toHaveBeenCalledTimes(2))
  await act(async () => {})
  expect(await order(hall)).toBeUndefined()
})

test('art from the library is adjusted without its online original, which may be out of reach', async () => {
  const { original, urls } = hills
  const localPath = '/library/1.jpg'
  await act(async () => actions.download({ id: 'file', original, localPath, originalRemoteEntry: { urls } }))
  await act(async () => chooser.onSelectManual!(into('Land')))
  await act(async () => editor.onSendOrSave(fitToAdjustment('mat'), null))
  await eventually(() => expect(filesIn('Land')).toEqual(['hills']))
  expect(host.callsTo('image.downloadOriginal')).toEqual([])
})
