// @vitest-environment jsdom
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { eventually } from '../../../script/eventually'
import type { Artwork } from '../../../shared/artwork'
import { createFakeBridge } from '../../../shared/bridge/fake'
import type { SavedDownload } from '../../../shared/bridge/library'
import type { UploadResult } from '../../../shared/bridge/sending'
import { codedError } from '../../../shared/errorCodes'
import { installTestBridge } from '../../bridge'
import { createTestLibrary } from '../../collections/store/testLibrary'
import { testCollection } from '../../collections/testCollection'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../appStore'
import { fitToAdjustment } from './importFraming'
import { readingTimes } from '../sending/showDeliveryResult'
import type { Destination } from '../sending/delivery'
import { sendOrSaveImportedPhotos } from './sendOrSaveImportedPhotos'
import { toStagedFile, type StagedFile } from './stagedFiles'

const hall: WindowTv = { ip: '10.0.0.1', name: 'Hall', orientation: 'landscape' }
const trips = { id: 'trips', name: 'Trips' }
const files = ['/a.jpg', '/b.jpg', '/c.jpg'].map((path) => ({
  ...toStagedFile(path),
  ...{ width: 6000, height: 4000 },
  adjustment: fitToAdjustment('mat'),
}))

let told: string[]
let library: ReturnType<typeof createTestLibrary>
let deleted: string[]
/**
 * What goes wrong in the fake host: steps that fail once, such as "render /tmp/b.jpg", or "TV is off", which makes
 * every upload fail.
 */
let faults: string[]
/** Called before the fake host saves a photo. A test uses it to delay the saving. */
let onSave: () => unknown
let uploads: string[]
/** The records that were added to the collection. */
let added: Artwork[]

beforeEach(() => {
  Object.assign(readingTimes, { batchDone: 1, batchFailed: () => 1 })
  told = []
  for (const kind of ['success', 'error', 'loading'] as const)
    vi.spyOn(toast, kind).mockImplementation((text) => String(told.push(text as string)))
  library = createTestLibrary()
  ;[deleted, faults, uploads, added] = [[], [], [], []]
  onSave = () => {}
  const work = (name: string, path: string) => {
    const place = faults.indexOf(`${name} ${path}`)
    if (place < 0) return path
    faults.splice(place, 1)
    throw new Error('No luck')
  }
  const fake = createFakeBridge({
    settings: { updateMatPreferences: () => ({}) as never },
    image: {
      getDimensions(path) {
        work('measure', path)
        return path.includes('upright') ? { width: 2160, height: 3840 } : { width: 6000, height: 4000 }
      },
      frameForPanel: (path, _recipe, options) => ({
        path: work('render', path).replace(
          '.jpg',
          options?.orientationMode === 'portrait' ? ' upright.jpg' : '.jpg',
        ),
        cropPct: null,
      }),
      upload(path) {
        uploads.push(path)
        if (faults.includes('TV is off')) throw codedError('TV_UNREACHABLE', 'TV is not reachable')
        work('upload', path)
        return { success: true, skippedDuplicate: false } as UploadResult
      },
    },
    file: { copyToTemp: (path) => work('copy', `/tmp${path}`), deleteTemp: (path) => deleted.push(path) > 0 },
    collections: {
      ...library.answers,
      appendToLocal(request) {
        added.push(...request!.localInputs!)
        work('append', request!.collectionId)
        return library.answers!.appendToLocal!(request)
      },
      async saveToDownloads(file) {
        await onSave()
        work('save', file!.imagePath)
        const savedPath = `/library${file!.imagePath.slice(4)}`
        const photoHash = `hash of ${file!.sourceImage!.title}`
        const artifact = { assetId: savedPath, fileHash: `hash of ${savedPath}`, photoHash }
        return { savedPath, collectionId: 'downloads', artifact } as SavedDownload
      },
    },
  })
  installTestBridge(fake.bridge)
  const { tvManagement, userCollections } = appStore.getActions()
  tvManagement.setSelectedTVs([hall])
  const collection = testCollection({ ...trips, isLocalOnly: true })
  userCollections.setCollections([collection])
})
afterEach(() => void vi.restoreAllMocks())

const run = ({ files: photos = files, ...destination }: Partial<Destination> & { files?: StagedFile[] }) =>
  sendOrSaveImportedPhotos({ tv: null, collection: trips, ...destination }, photos)
const collected = () => library.filesOf('trips').map(({ localPath }) => localPath)
const all = ['/library/a.jpg', '/library/b.jpg', '/library/c.jpg']

test.each<[string, string[], Partial<Destination>, string[], string[]]>([
  ['is saved', [], {}, ['3 images saved to Trips'], all],
  ['is sent', [], { tv: hall }, ['3 images sent to Hall'], all],
  [
    'has a photo that the TV doesn’t take',
    ['upload /tmp/b.jpg'],
    { tv: hall },
    ['2 images sent to Hall', "1 of 3 images couldn't be sent to Hall"],
    all,
  ],
  [
    'has a photo that can’t be opened',
    // The copying must fail twice: the first attempt is made while the previous photo is saved, and is repeated
    // afterwards.
    ['copy /tmp/b.jpg', 'copy /tmp/b.jpg'],
    {},
    ['2 images saved to Trips', "1 of 3 images couldn't be saved"],
    ['/library/a.jpg', '/library/c.jpg'],
  ],
  [
    'begins when the TV goes off',
    ['TV is off'],
    { tv: hall },
    ['3 images saved to Trips', "3 of 3 images couldn't be sent to Hall"],
    all,
  ],
  [
    'is on a memory card that was pulled out',
    files.map(({ path }) => `copy /tmp${path}`),
    { tv: hall },
    ["3 of 3 images couldn't be sent to Hall"],
    [],
  ],
  [
    'can be neither saved nor sent',
    ['TV is off', 'save /tmp/a.jpg', 'save /tmp/b.jpg', 'save /tmp/c.jpg'],
    { tv: hall },
    ["3 of 3 images couldn't be sent to Hall"],
    [],
  ],
  [
    'can’t be saved and gets only one photo to the TV',
    ['save /tmp/a.jpg', 'save /tmp/b.jpg', 'save /tmp/c.jpg', 'upload /tmp/b.jpg'],
    { tv: hall, collection: null },
    [
      '2 images sent to Hall',
      "1 of 3 images couldn't be sent to Hall",
      "Sent images couldn't be saved on this computer.",
    ],
    [],
  ],
])('if an import %s, the messages tell what became of each photo', async (_, wrong, choice, texts, paths) => {
  faults = wrong
  await run(choice)
  expect(told).toEqual(texts)
  expect(collected()).toEqual(paths)
  if (wrong[0] === 'TV is off') expect(uploads).toHaveLength(1)
})

test('photos that are imported again for another TV are in their collection once, unless a file is lost', async () => {
  await run({ tv: hall, files: files.slice(0, 2) })
  await run({ tv: { ...hall, ip: '10.0.0.2', name: 'Attic' } })
  expect(collected()).toEqual(all)

  const stairs: WindowTv = { ip: '10.0.0.3', name: 'Stairs', orientation: 'portrait' }
  appStore.getActions().tvManagement.setSelectedTVs([hall, stairs])
  await run({ tv: stairs })
  expect(uploads.slice(-3)).toEqual(['/tmp/a upright.jpg', '/tmp/b upright.jpg', '/tmp/c upright.jpg'])
  expect(collected()).toEqual(all)

  // Makes the saved file of one photo unreadable, as if it were lost. This needs two faults, because the file is
  // measured before and after the collections are reloaded.
  faults = ['measure /library/b.jpg', 'measure /library/b.jpg']
  await run({})
  expect(collected()).toEqual([...all, '/library/b.jpg'])
})

test('the card doesn’t say that the user’s own photos are downloaded', async () => {
  const steps: string[] = []
  // Waits until the card of the previous test has disappeared.
  await eventually(() => expect(appStore.getState().imageProgress.mode).toBeNull())
  const stop = appStore.subscribe(() => {
    const { currentStep } = appStore.getState().imageProgress
    if (currentStep && currentStep !== steps.at(-1)) steps.push(currentStep)
  })
  await run({ tv: hall, files: files.slice(0, 2) })
  stop()
  const each = ['Preparing...', 'Saving...']
  expect(steps).toEqual(['Starting...', ...each, ...each])
})

test('the record of a photo in a mat says where the photo lies, and not how the user’s own file was framed', async () => {
  await run({})
  const { xPct, widthPct } = added[0]!.pictureArea!
  expect(xPct * 2 + widthPct).toBeCloseTo(1)
  expect(added[0]).toMatchObject({ title: 'a.jpg', processingMode: 'custom-mat', recipe: null })
})

test('a photo is in its collection as soon as it is saved, while the next one is still being prepared', async () => {
  let saves = 0
  onSave = () => ++saves === 2 && eventually(() => expect(collected()).toEqual(['/library/a.jpg']))
  await run({ tv: hall })
  expect([saves, collected()]).toEqual([3, all])
})

test('if the collection can’t take the photos, they are only said to be saved', async () => {
  faults = ['append trips']
  await run({})
  expect(told).toEqual(['Saved images could not be added to Trips', '3 images saved'])
})

test('after "Cancel", the photo that is being saved is still added to the collection, and the page can be closed', async () => {
  const mayLeave = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  let goOn = () => {}
  onSave = () => new Promise<void>((resolve) => (goOn = resolve))
  const running = run({ files: [...files, { ...files[0]!, path: '/drop.jpg', isCopy: true }] })
  await eventually(() => expect(appStore.getState().imageProgress.currentStep).toBe('Saving...'))
  expect(mayLeave()).toBe(false)
  appStore.getState().imageProgress.onCancel!()
  goOn()
  await running
  expect([told, collected()]).toEqual([['1 image saved to Trips'], ['/library/a.jpg']])
  expect(deleted).toContain('/drop.jpg')
  expect(deleted).not.toContain('/a.jpg')
  expect(mayLeave()).toBe(true)
})
