// @vitest-environment jsdom
import { act, cleanup, renderHook, waitFor } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeBridge } from '../../../shared/bridge/fake'
import { installBridge } from '../../bridge'
import { appStore } from '../../window/store/appStore'
import { isConnectionInUse } from '../../tv/connectionInUse'
import { toStagedFile } from './stagedFiles'
import type { StagingChoice } from './stagingChoice'
import { useCropSequence } from './useCropSequence'

const holiday = { id: 'c1', name: 'Holiday', type: 'remote' } as const
const files = ['/a.jpg', '/b.jpg', '/c.jpg'].map((path) => toStagedFile(path))

const matted = { id: 'b', processingMode: 'custom-mat' } as const

let told: string[]
let deleted: string[]
let broken: string[]

beforeEach(() => {
  told = []
  deleted = []
  broken = []
  vi.spyOn(console, 'error').mockImplementation(() => {})
  for (const kind of ['success', 'error', 'loading'] as const)
    vi.spyOn(toast, kind).mockImplementation((text) => String(told.push(text as string)))
  const fake = createFakeBridge({
    image: {
      getDimensions(path) {
        if (broken.includes(path)) throw new Error('Unreadable')
        return { width: 3, height: 2 }
      },
    },
    file: { deleteTemp: (path) => deleted.push(path) > 0 },
  })
  installBridge(fake.bridge)
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

async function begin(choice: Partial<StagingChoice> = {}) {
  const { result } = renderHook(() => useCropSequence())
  const start = (more: Partial<StagingChoice> = {}) =>
    act(async () =>
      result.current.start(
        { tv: null, addToCollection: false, collection: null, files, ...choice, ...more },
        true,
      ),
    )
  await start()
  const complete = (path: string | null) => act(async () => result.current.dialog.onComplete!(path, null))
  return { result, start, complete }
}

test('a photo that can’t be opened is skipped with a message, and the others are saved', async () => {
  broken = ['/b.jpg']
  const { result, complete } = await begin()
  await complete('/library/a.jpg')
  expect(result.current.dialog).toMatchObject({ currentIndex: 2, totalCount: 3, image: { title: 'c.jpg' } })
  await complete('/library/c.jpg')
  expect(told).toEqual(['Unreadable', '2 images saved'])
  expect(result.current.dialog.isOpen).toBe(false)
})

test('at the end, a message tells how many photos couldn’t be sent', async () => {
  broken = ['/b.jpg']
  const { result, complete } = await begin({ tv: { ip: '10.0.0.1', name: 'Hall' } })
  await act(async () => result.current.dialog.onNotSent!())
  await complete('/library/a.jpg')
  await complete('/library/c.jpg')
  expect(told.slice(1)).toEqual(['2 images saved', "2 of 3 images couldn't be sent to Hall"])
})

test.each([
  ['works', null, ['3 images saved to Holiday']],
  ['fails', new Error('Offline'), ['3 images saved', 'Saved images could not be added to Holiday']],
])(
  'if adding the saved photos to their collection %s, a message tells the user',
  async (_, failure, texts) => {
    const add = vi
      .spyOn(appStore.getActions().userCollections, 'addImagesBulkThunk')
      .mockImplementation(() => (failure ? Promise.reject(failure) : Promise.resolve({} as never)))
    const { result, complete } = await begin({ collection: holiday, addToCollection: true })
    await complete('/library/a.jpg')
    await act(async () => result.current.dialog.onSkip!('/library/b.jpg', matted))
    await complete('/library/c.jpg')
    await waitFor(() => expect(told).toEqual(['Adding 3 images to Holiday...', ...texts]))
    const [{ collectionId, imagesArray }] = add.mock.calls[0]!
    expect(imagesArray[1]!.processingMode).toBe('custom-mat')
    expect([collectionId, ...imagesArray.map(({ title, localPath }) => `${title} ${localPath}`)]).toEqual([
      'c1',
      'a.jpg /library/a.jpg',
      'b.jpg /library/b.jpg',
      'c.jpg /library/c.jpg',
    ])
  },
)

test('closing the dialog adds the photos that are already saved to their collection', async () => {
  const add = vi
    .spyOn(appStore.getActions().userCollections, 'addImagesBulkThunk')
    .mockResolvedValue({} as never)
  const { result, complete } = await begin({ collection: holiday, addToCollection: true })
  await complete('/library/a.jpg')
  await act(async () => result.current.dialog.onClose())
  expect(add.mock.calls[0]?.[0].imagesArray).toMatchObject([{ localPath: '/library/a.jpg' }])
  expect(told.at(-1)).toBe('Image saved to Holiday')
})

test('the page can’t be closed before the last photo is in its collection', async () => {
  let goOn = () => {}
  vi.spyOn(appStore.getActions().userCollections, 'addImagesBulkThunk').mockImplementation(
    () => new Promise((resolve) => (goOn = () => resolve({} as never))),
  )
  const mayLeave = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const { complete } = await begin({ collection: holiday, files: files.slice(0, 1) })
  expect(mayLeave()).toBe(false)
  await complete('/library/a.jpg')
  expect(mayLeave()).toBe(false)
  await act(async () => goOn())
  expect(mayLeave()).toBe(true)
})

test('a photo that is finished after its import was closed doesn’t change the next import', async () => {
  const { result, start, complete } = await begin({ tv: { ip: '10.0.0.1' } })
  const late = result.current.dialog.onComplete!
  expect([result.current.isRunning(), isConnectionInUse()]).toEqual([true, true])
  await act(async () => result.current.dialog.onClose())
  expect([result.current.isRunning(), isConnectionInUse(), told]).toEqual([false, false, []])

  await start({ files: files.slice(0, 1) })
  await act(async () => late('/library/a.jpg', null))
  expect(result.current.dialog).toMatchObject({ isOpen: true, currentIndex: 0 })
  await complete('/library/a.jpg')
  expect(told).toEqual(['1 image saved'])
})

test('an import deletes the temp copies of dropped photos, and keeps the user’s own files', async () => {
  const { result } = await begin({ files: [{ ...files[0]!, isCopy: true }, files[1]!] })
  await act(async () => result.current.dialog.onClose())
  expect(deleted).toEqual(['/a.jpg'])
})
