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

/** What the two dialogs on the road were given last. */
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

test('a picture on its way keeps its own collection, and closes no dialog of another', async () => {
  const { callsTo } = open()
  adjust(sea, 'Shore')
  const seaOnItsWay = editor
  act(() => editor.onClose())
  adjust(hills, 'Land')
  // A TV that answers late brings another picture, which waits.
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

test('a picture that was made again in the same way is in its collection once', async () => {
  const { callsTo } = open()
  for (const variantKey of ['cropped', 'matted']) {
    adjust(sea, 'Shore')
    act(() => editor.onComplete?.('/sea.jpg', { ...sea, variantKey }))
  }
  await eventually(() => expect(toast.success).toHaveBeenCalledTimes(2))
  const kept = callsTo('collections.appendToLocal').map(([request]) => request)
  expect(kept).toMatchObject([{ localInputs: [{ variantKey: 'matted' }] }])
})
