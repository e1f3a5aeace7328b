// @vitest-environment jsdom
import { act, cleanup } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, expect, test, vi } from 'vitest'
import { eventually } from '../../script/eventually'
import type { Artwork } from '../../shared/artwork'
import type { UserCollection } from '../collections/userCollection'
import { userCollectionsApi } from '../collections/userCollectionsApi'
import type { CropAdjustModalProps } from '../send/framing/crop/CropAdjustModal'
import type { ImageStagingProps } from '../send/importing/ImageStaging'
import { openTestWindow } from '../window/testWindow'
import { useSaveOrSendPicture } from './useSaveOrSendPicture'

/** The latest props of the two dialogs, which are replaced by fakes. */
let chooser: ImageStagingProps
let editor: CropAdjustModalProps
vi.mock('../send/importing/ImageStaging', () => ({
  ImageStaging: (props: ImageStagingProps) => ((chooser = props), null),
}))
vi.mock('../send/framing/crop/CropAdjustModal', () => ({
  CropAdjustModal: (props: CropAdjustModalProps) => ((editor = props), null),
}))
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

const sea: Artwork = { id: 1, source: 'met', title: 'Sea' }
const hills: Artwork = { id: 2, source: 'met', title: 'Hills' }

const hall = { ip: '10.0.0.1', name: 'Hall' }

let road: ReturnType<typeof useSaveOrSendPicture>

function open() {
  vi.spyOn(toast, 'success').mockReturnValue('')
  vi.spyOn(userCollectionsApi, 'addImagesToCollectionBulk').mockResolvedValue({} as never)
  const Road = () => (road = useSaveOrSendPicture()).dialogs
  return openTestWindow(<Road />, {
    bridge: { collections: { appendToLocal: () => ({}) as never, getDesktopStates: () => ({}) } },
    prepare(store) {
      const images = [{ image_id: 1, variantKey: 'cropped' }]
      const collections = ['Shore', 'Land'].map(
        (id) => ({ id, name: id, images }) as unknown as UserCollection,
      )
      store.getActions().userCollections.setCollections(collections)
    },
  })
}

function adjust(image: Artwork, id: string) {
  act(() => road.download(image))
  expect(chooser).toMatchObject({ isOpen: true, onlySaves: true })
  const collection = { id, name: id, type: 'remote' } as const
  act(() => chooser.onSelectManual({ tv: null, addToCollection: true, collection }))
  expect(editor).toMatchObject({ isOpen: true, image, saveToCollection: true })
}

test('a picture that is still being saved keeps its collection, and doesn’t close the dialog of the next one', async () => {
  const { callsTo } = open()
  adjust(sea, 'Shore')
  const seaOnItsWay = editor
  act(() => editor.onClose())
  adjust(hills, 'Land')
  // Meanwhile, the user sends another picture. It has to wait until this dialog is finished.
  act(() => road.send(sea, hall))
  expect(chooser.isOpen).toBe(false)

  act(() => seaOnItsWay.onComplete?.('/sea.jpg', null))
  expect(editor).toMatchObject({ isOpen: true, image: hills })
  act(() => editor.onComplete?.('/hills.jpg', null))
  expect(editor.isOpen).toBe(false)
  expect(chooser).toMatchObject({ isOpen: true, tv: hall })

  await eventually(() => expect(toast.success).toHaveBeenCalledTimes(2))
  const kept = callsTo('collections.appendToLocal').map(([request]) => request)
  expect(kept).toMatchObject([
    { collectionId: 'Shore', localInputs: [{ localPath: '/sea.jpg', remoteImageId: '1' }] },
    { collectionId: 'Land', localInputs: [{ localPath: '/hills.jpg', title: 'Hills' }] },
  ])
})

test('saving the same render twice adds it to the collection only once', async () => {
  const { callsTo } = open()
  for (const variantKey of ['cropped', 'matted']) {
    adjust(sea, 'Shore')
    act(() => editor.onComplete?.('/sea.jpg', { ...sea, variantKey }))
  }
  await eventually(() => expect(toast.success).toHaveBeenCalledTimes(2))
  const kept = callsTo('collections.appendToLocal').map(([request]) => request)
  expect(kept).toMatchObject([{ localInputs: [{ variantKey: 'matted' }] }])
})
