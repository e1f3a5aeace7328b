// @vitest-environment jsdom
import { StrictMode } from 'react'
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { StoreProvider } from 'easy-peasy'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Artwork } from '../../../../shared/artwork'
import { createFakeBridge, type FakeAnswers } from '../../../../shared/bridge/fake'
import { libraryIsAway } from '../../../../shared/bridge/library'
import type { UploadResult } from '../../../../shared/bridge/sending'
import type { TvConnectionStatus } from '../../../../shared/bridge/tv'
import { codedError } from '../../../../shared/errorCodes'
import { buildCollageRecipe } from '../../../../shared/collageLayouts'
import { createDefaultMatSettings } from '../../../../shared/frameMatting'
import { installBridge } from '../../../bridge'
import { downloadTracker } from '../../../window/clients/downloadTracker'
import type { WindowTv } from '../../../window/savedTvs'
import { appStore } from '../../../window/store/appStore'
import { fitToAdjustment } from '../adjustment'
import { readingTimes } from '../../sending/singleSend'
import { CropAdjustModal, type CropAdjustModalProps } from './CropAdjustModal'

const hall: WindowTv = { ip: '10.0.0.1', deviceKey: 'h', name: 'Hall', orientation: 'landscape' }
const attic: WindowTv = { ip: '10.0.0.2', deviceKey: 'a', name: 'Attic', orientation: 'landscape' }
const hills: Artwork = { id: 7, source: 'met', urls: { full: 'https://art.example/7.jpg', regular: 'r.jpg' } }

/** An image element that loads immediately, with the aspect ratio of a photo. */
class LoadedImage {
  naturalWidth = 1500
  naturalHeight = 1000
  onload: (() => void) | null = null
  set src(_: string) {
    queueMicrotask(() => this.onload?.())
  }
}

let told: string[]

beforeEach(() => {
  localStorage.clear()
  Object.assign(readingTimes, { finishing: 0, beforeQuestion: 0, withoutQuestion: 0 })
  vi.stubGlobal('Image', LoadedImage)
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  told = []
  vi.spyOn(toast, 'error').mockImplementation((text) => String(told.push(text as string)))
  vi.spyOn(downloadTracker, 'storeDownload').mockResolvedValue(true)
  appStore.getActions().tvManagement.setSelectedTVs([hall, attic])
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** Throws the error of a TV that is off. */
const unreachable = () => {
  throw codedError('TV_UNREACHABLE', 'TV is not reachable')
}

/** A fake host. `files` contains the temp files that aren't deleted yet. */
function installHost({
  image,
  collections,
  reach = () => {},
}: Pick<FakeAnswers, 'image' | 'collections'> & { reach?: () => void } = {}) {
  const files = new Set<string>()
  const make = (name: string) => {
    files.add(name)
    return name
  }
  const from = (name: string) => (source: string) => {
    files.delete(source)
    return make(name)
  }
  const mat = { presets: [], defaultPresetId: null, alwaysApply: false, lastUsedSettings: null }
  const fake = createFakeBridge({
    settings: { get: () => ({ mat }) as never, updateMatPreferences: () => ({ mat }) as never },
    tvConnection: {
      // The window shows the TV `hall`, even while pictures are sent to another TV.
      getStatus: () => ({ state: 'authorized', ip: hall.ip }) as TvConnectionStatus,
      reach,
    },
    image: {
      downloadOriginal: () => make('download'),
      getDimensions: () => ({ width: 6000, height: 4000 }),
      crop: from('crop'),
      resize: from('resize'),
      renderForFrame: from('render'),
      upload: () => ({ success: true, skippedDuplicate: false, image_hash: 'a' }) as UploadResult,
      ...image,
    },
    file: { deleteTemp: (path) => files.delete(path) },
    collections: { saveToDownloads: () => ({ savedPath: '/library/1.jpg' }) as never, ...collections },
  })
  installBridge(fake.bridge)
  const uploads = () => fake.callsTo('image.upload').map(([, tv]) => (tv as WindowTv).name)
  return { ...fake, files, uploads }
}

function open(props: Partial<CropAdjustModalProps>) {
  const onComplete = vi.fn<NonNullable<CropAdjustModalProps['onComplete']>>()
  const dialog = (more: Partial<CropAdjustModalProps> = {}) => (
    <StrictMode>
      <StoreProvider store={appStore}>
        <CropAdjustModal isOpen image={hills} onClose={() => {}} {...{ onComplete, ...props, ...more }} />
      </StoreProvider>
    </StrictMode>
  )
  const { rerender } = render(dialog())
  return { onComplete, change: (more: Partial<CropAdjustModalProps>) => rerender(dialog(more)) }
}

const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }))

test('a picture goes to the chosen TV, also if the window shows another one', async () => {
  const host = installHost()
  const { onComplete } = open({ tv: attic })
  await press('Send to TV')
  await waitFor(() => expect(onComplete).toHaveBeenCalledOnce())
  expect(host.uploads()).toEqual(['Attic'])
})

test.each([
  ['automatically', true],
  ['in the crop dialog', false],
])(
  'a collage from another computer is made from its recipe, and not from its small preview: %s',
  async (_, autoCrop) => {
    const recipe = buildCollageRecipe({ cells: [{ image: hills }] })
    const image = { ...hills, source: 'collage', recipe, variantKey: 'orvella:1' }
    const made = vi.fn(() => 'collage')
    const host = installHost({ image: { renderCollageRecipe: made } })
    const { onComplete } = open({ image, autoCrop, tv: hall, tempOnlyTvSend: true })
    if (!autoCrop) await press('Send to TV')
    await waitFor(() => expect(onComplete).toHaveBeenCalledOnce())
    expect(made).toHaveBeenCalledOnce()
    expect(host.callsTo('image.downloadOriginal')).toEqual([])
    // An unchanged collage keeps its record, so that Orvella later recognises it on the TV.
    if (autoCrop) expect(host.callsTo('image.upload')).toMatchObject([['resize', hall, image]])
  },
)

test('if the TV goes off, a send without saving shows a message, leaves no temp file, and can be repeated', async () => {
  const sent = { success: true, skippedDuplicate: false, image_hash: 'a' } as UploadResult
  const host = installHost({ image: { upload: () => (told.length === 0 ? unreachable() : sent) } })
  const { onComplete } = open({ tv: hall, tempOnlyTvSend: true })
  await press('Send to TV')
  await waitFor(() => expect(told).toEqual(["Couldn't connect to Hall"]))
  await waitFor(() => expect([...host.files]).toEqual([]))
  expect(onComplete).not.toHaveBeenCalled()

  await press('Send to TV')
  await waitFor(() => expect(onComplete).toHaveBeenCalledWith(null, null))
  expect(host.uploads()).toEqual(['Hall', 'Hall'])
  expect(host.callsTo('collections.saveToDownloads')).toEqual([])
})

test('a picture for a new TV gets the orientation that the TV reports after connecting', async () => {
  const { setSelectedTVs } = appStore.getActions().tvManagement
  const fresh: WindowTv = { ...attic, orientation: null }
  setSelectedTVs([hall, fresh])
  const host = installHost({
    reach: () => void setSelectedTVs([hall, { ...fresh, orientation: 'portrait' }]),
  })
  const { onComplete } = open({ tv: fresh })
  await press('Whole')
  await press('Send to TV')
  await waitFor(() => expect(onComplete).toHaveBeenCalledOnce())
  const { topPct, leftPct } = createDefaultMatSettings('portrait')
  expect(host.callsTo('image.renderForFrame')).toMatchObject([
    ['download', { orientationMode: 'portrait', mat: { topPct, leftPct } }],
  ])
})

test('if the TV reports its orientation while the user is editing, the mat adapts and all choices stay', async () => {
  installHost()
  const onApply = vi.fn<NonNullable<CropAdjustModalProps['onApply']>>()
  const { change } = open({
    onApply,
    initialAdjustment: fitToAdjustment('blur', null, createDefaultMatSettings()),
    forcedOrientation: 'landscape',
  })
  await press('Square')
  change({ forcedOrientation: 'portrait' })
  await press('Done')
  const { topPct, leftPct } = createDefaultMatSettings('portrait')
  expect(onApply.mock.calls).toMatchObject([
    [{ shape: '1:1', orientationMode: 'portrait', matSettings: { topPct, leftPct } }, { matForAll: false }],
  ])
})

test('repeating a failed send saves a second copy only if the user has changed the picture', async () => {
  let hasPower = false
  const host = installHost({
    image: {
      upload: () => {
        if (!hasPower) throw new Error('No power')
        return { success: true, skippedDuplicate: false, image_hash: 'a' } as UploadResult
      },
    },
  })
  const saves = () => host.callsTo('collections.saveToDownloads').length
  const onSkip = vi.fn()
  const { onComplete } = open({ tv: hall, totalCount: 2, onSkip })
  await press('Send to TV')
  await waitFor(() => expect(told).toHaveLength(1))
  await press('Send to TV')
  await waitFor(() => expect(told).toHaveLength(2))
  expect(saves()).toBe(1)
  await press('Skip')
  expect(onSkip).toHaveBeenCalledWith('/library/1.jpg', expect.objectContaining({ processingMode: 'crop' }))

  hasPower = true
  await press('Square')
  await press('Send to TV')
  await waitFor(() => expect(onComplete).toHaveBeenCalledWith('/library/1.jpg', expect.anything()))
  expect(saves()).toBe(2)
})

test('a saved crop marks the artwork as saved, and a saved picture in a mat doesn’t', async () => {
  const host = installHost()
  const lake = { ...hills, id: 9 }
  const known = () => appStore.getState().downloadImages.images
  const { onComplete } = open({ image: lake })
  await press('Whole')
  await press('Save')
  await waitFor(() => expect(onComplete).toHaveBeenCalledTimes(1))
  const matted = onComplete.mock.calls[0]![1]!
  expect(matted.processingMode).toBe('custom-mat')
  expect(known()).toContain(`variant:${matted.variantKey}:met:9`)
  expect(known()).not.toContain('met:9')
  const [kept] = host.callsTo('settings.updateMatPreferences')[0]!
  expect(kept).toMatchObject({ lastUsedSettings: { type: 'bevel' } })

  cleanup()
  const cropped = open({ image: lake })
  await press('Save')
  await waitFor(() => expect(cropped.onComplete).toHaveBeenCalledTimes(1))
  expect(cropped.onComplete.mock.calls[0]![1]).toMatchObject({ processingMode: 'crop', defaultFraming: true })
  expect(known()).toContain('met:9')
  await waitFor(() => expect([...host.files]).toEqual([]))
})

test('the user’s choices stay if the parent component passes equal but new objects', async () => {
  installHost()
  const onApply = vi.fn()
  const { change } = open({ onApply, initialAdjustment: fitToAdjustment('black') })
  await press('Square')
  change({ image: { ...hills }, initialAdjustment: fitToAdjustment('black') })
  await press('Done')
  expect(onApply).toHaveBeenCalledWith(expect.objectContaining({ shape: '1:1', background: 'black' }), {
    matForAll: false,
  })
})

const staged = { ...hills, adjustment: fitToAdjustment('fill') }

test('an automatic import sends each picture once, and to the TV of the import', async () => {
  const host = installHost()
  const { onComplete } = open({ image: staged, autoCrop: true, tv: attic, totalCount: 2 })
  await waitFor(() => expect(onComplete).toHaveBeenCalledWith('/library/1.jpg', expect.anything()))
  expect(host.uploads()).toEqual(['Attic'])
})

test('a picture that can’t be saved is still sent, with a message about the reason', async () => {
  const host = installHost({
    collections: { saveToDownloads: () => Promise.reject(codedError('LIBRARY_AWAY', libraryIsAway)) },
  })
  const { onComplete } = open({ image: staged, autoCrop: true, tv: hall, totalCount: 2 })
  await waitFor(() => expect(onComplete).toHaveBeenCalledWith(null, expect.anything()))
  expect([host.uploads(), told]).toEqual([['Hall'], [libraryIsAway]])
})

test('a picture of an import that can’t be made shows an error and can be skipped', async () => {
  const host = installHost({ image: { resize: () => Promise.reject(new Error('Disk full')) } })
  const [onSkip, onNotSent] = [vi.fn(), vi.fn()]
  const { onComplete } = open({ image: staged, autoCrop: true, tv: hall, totalCount: 3, onSkip, onNotSent })
  await press('Skip')
  expect(screen.getByText('Failed to process image')).toBeTruthy()
  expect(onSkip).toHaveBeenCalledWith(null, null)
  expect(onNotSent).toHaveBeenCalledOnce()
  expect(onComplete).not.toHaveBeenCalled()
  await waitFor(() => expect([...host.files]).toEqual([]))
})

test.each([
  ['once, the picture is sent again', 1, 0],
  ['twice, the import continues with the next picture', 2, 1],
])('if a send fails %s', async (_, breaks, missing) => {
  const answers = Array.from({ length: breaks }, () => new Error('read ECONNRESET'))
  const upload = () => {
    const failure = answers.shift()
    if (failure) throw failure
    return { success: true, skippedDuplicate: false, image_hash: 'a' } as UploadResult
  }
  const host = installHost({ image: { upload } })
  const onNotSent = vi.fn()
  const { onComplete } = open({ image: staged, autoCrop: true, tv: hall, totalCount: 3, onNotSent })
  await waitFor(() => expect(onComplete).toHaveBeenCalledWith('/library/1.jpg', expect.anything()))
  expect(host.uploads()).toEqual(['Hall', 'Hall'])
  expect(onNotSent).toHaveBeenCalledTimes(missing)
})

test('if the TV goes off during an import, one message appears and the other pictures are only saved', async () => {
  const host = installHost({ image: { upload: unreachable } })
  const onNotSent = vi.fn()
  const pictures = { autoCrop: true, tv: hall, totalCount: 2, onNotSent }
  const { onComplete, change } = open({ ...pictures, image: staged })
  await waitFor(() => expect(onComplete).toHaveBeenCalledTimes(1))
  change({ ...pictures, image: { ...staged, id: 8 }, currentIndex: 1 })
  await waitFor(() => expect(onComplete).toHaveBeenCalledTimes(2))
  expect(told).toEqual(["Couldn't connect to Hall"])
  expect(onNotSent).toHaveBeenCalledTimes(2)
  expect(screen.queryByText(/Sending to/)).toBeNull()
  expect(host.uploads()).toEqual(['Hall'])
  expect(host.callsTo('collections.saveToDownloads')).toHaveLength(2)
})
