// @vitest-environment jsdom
import { StrictMode } from 'react'
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { StoreProvider } from 'easy-peasy'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { artworkFromRecord } from '../../../../shared/artwork/artworkRecords'
import type { Artwork } from '../../../../shared/artwork'
import { createFakeBridge, type FakeAnswers } from '../../../../shared/bridge/fake'
import type { UploadResult } from '../../../../shared/bridge/sending'
import type { TvConnectionStatus } from '../../../../shared/bridge/tv'
import { codedError } from '../../../../shared/errorCodes'
import { buildCollageRecipe } from '../../../../shared/collageLayouts'
import { createDefaultMatSettings } from '../../../../shared/frameMatting'
import { installTestBridge } from '../../../bridge'
import { downloadTracker } from '../../../window/clients/downloadTracker'
import type { WindowTv } from '../../../window/savedTvs'
import { appStore } from '../../../appStore'
import { fitToAdjustment } from '../../importing/importFraming'
import { deliver } from '../../sending/deliver'
import { readingTimes } from '../../sending/showDeliveryResult'
import { FULL_CROP } from '../cropShapes'
import {
  CropAdjustModal,
  type CropAdjustModalProps,
  type CropOnlyProps,
  type CropAndSendProps,
} from './CropAdjustModal'

const hall: WindowTv = { ip: '10.0.0.1', deviceKey: 'h', name: 'Hall', orientation: 'landscape' }
const attic: WindowTv = { ip: '10.0.0.2', deviceKey: 'a', name: 'Attic', orientation: 'landscape' }
const hills = artworkFromRecord({
  id: 7,
  source: 'met',
  urls: { full: 'https://art.example/7.jpg', regular: 'r.jpg' },
})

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
  told = []
  vi.spyOn(toast, 'error').mockImplementation((text) => String(told.push(text as string)))
  vi.spyOn(downloadTracker, 'reportSavedOrSent').mockResolvedValue(true)
  appStore.getActions().tvManagement.setSelectedTVs([hall, attic])
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** Replaces a request to a TV that is off: throws the error that the host would return. */
const unreachable = () => {
  throw codedError('TV_UNREACHABLE', 'TV is not reachable')
}

/** A fake host. `files` contains the temp files that aren't deleted yet. */
function installHost({
  image,
  collections,
  reach = () => {},
}: Pick<FakeAnswers, 'image' | 'collections'> & { reach?: () => void | Promise<void> } = {}) {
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
    settings: {
      get: () => ({ mat, tv: { selectedTVs: appStore.getState().tvManagement.selectedTVs } }) as never,
      updateMatPreferences: () => ({ mat }) as never,
    },
    tvConnection: {
      // The connected TV is always `hall`. So a test notices if a picture for `attic` is sent to the connected TV
      // instead.
      getStatus: () => ({ state: 'authorized', ip: hall.ip }) as TvConnectionStatus,
      reach,
    },
    image: {
      downloadOriginal: () => make('download'),
      getDimensions: () => ({ width: 6000, height: 4000 }),
      frameForPanel: (source) => ({ path: from('framed')(source), cropPct: null }),
      fitToTv: (source) => from('framed')(source),
      upload: () => ({ success: true, skippedDuplicate: false, image_hash: 'a' }) as UploadResult,
      ...image,
    },
    file: { deleteTemp: (path) => files.delete(path) },
    collections: {
      saveToDownloads: () => ({ savedPath: '/library/1.jpg', artifact: {} }) as never,
      ...collections,
    },
  })
  installTestBridge(fake.bridge)
  const uploads = () => fake.callsTo('image.upload').map(([, tv]) => (tv as WindowTv).name)
  return { ...fake, files, uploads }
}

type Props = Partial<Omit<CropAndSendProps, 'onApply'> & CropOnlyProps>

/** Opens the dialog. `onSendOrSave` saves and sends the picture as on a real screen, but leaves the dialog open. */
function open(props: Props) {
  const done = vi.fn()
  const onSendOrSave: CropAndSendProps['onSendOrSave'] = (adjustment, tv) => {
    const pictures = [{ image: props.image ?? hills, framing: adjustment }]
    void deliver({ pictures, tv, isSendOnly: props.tempOnlyTvSend }).then((result) => done(!result?.failure))
  }
  const dialog = (more: Props = {}) => (
    <StrictMode>
      <StoreProvider store={appStore}>
        <CropAdjustModal
          {...({
            isOpen: true,
            image: hills,
            onClose() {},
            onSendOrSave,
            ...props,
            ...more,
          } as CropAdjustModalProps)}
        />
      </StoreProvider>
    </StrictMode>
  )
  const { rerender, unmount } = render(dialog())
  return { done, close: unmount, change: (more: Props) => rerender(dialog(more)) }
}

const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }))

test('a picture goes to the chosen TV, also if the window shows another one', async () => {
  const host = installHost()
  const { done } = open({ tv: attic })
  await press('Send to TV')
  await waitFor(() => expect(done).toHaveBeenCalledOnce())
  expect(host.uploads()).toEqual(['Attic'])
})

test('"Cancel" while the TV connects sends and saves nothing', async () => {
  let connected = () => {}
  const host = installHost({ reach: () => new Promise<void>((resolve) => (connected = resolve)) })
  const { close } = open({ tv: hall, onClose: () => close() })
  await press('Send to TV')
  await screen.findByText('Connecting...')
  await press('Cancel')
  connected()
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect([host.uploads(), host.callsTo('image.downloadOriginal')]).toEqual([[], []])
})

test.each([
  ['automatically', true],
  ['in the crop dialog', false],
])(
  'a collage from another computer is made from its recipe, and not from its small preview: %s',
  async (_, isAutomatic) => {
    const recipe = buildCollageRecipe({ cells: [{ image: hills }] })
    const image = { ...hills, source: 'collage', recipe, variantKey: 'orvella:1' }
    const made = vi.fn(() => 'collage')
    const host = installHost({ image: { renderCollageRecipe: made } })
    if (isAutomatic) {
      await deliver({ pictures: [{ image, framing: 'automatic' }], tv: hall, isSendOnly: true })
      // An unchanged collage keeps its record, so that Orvella later recognises it on the TV.
      expect(host.callsTo('image.upload')).toMatchObject([['framed', hall, image, {}]])
    } else {
      const { done } = open({ image, tv: hall, tempOnlyTvSend: true })
      await press('Send to TV')
      await waitFor(() => expect(done).toHaveBeenCalledOnce())
    }
    expect(made).toHaveBeenCalledOnce()
    expect(host.callsTo('image.downloadOriginal')).toEqual([])
  },
)

test('if the TV goes off, a send without saving shows a message, leaves no temp file, and can be repeated', async () => {
  const sent = { success: true, skippedDuplicate: false, image_hash: 'a' } as UploadResult
  const host = installHost({ image: { upload: () => (told.length === 0 ? unreachable() : sent) } })
  const { done } = open({ tv: hall, tempOnlyTvSend: true })
  await press('Send to TV')
  await waitFor(() => expect(told).toEqual(["Couldn't connect to Hall"]))
  await waitFor(() => expect([...host.files]).toEqual([]))

  await press('Send to TV')
  await waitFor(() => expect(done).toHaveBeenCalledTimes(2))
  expect(host.uploads()).toEqual(['Hall', 'Hall'])
  expect([told.length, host.callsTo('collections.saveToDownloads')]).toEqual([1, []])
})

test('a picture for a new TV gets the orientation that the TV reports after connecting', async () => {
  const { setSelectedTVs } = appStore.getActions().tvManagement
  const fresh: WindowTv = { ...attic, orientation: null }
  setSelectedTVs([hall, fresh])
  const host = installHost({
    reach: () => void setSelectedTVs([hall, { ...fresh, orientation: 'portrait' }]),
  })
  const { done } = open({ tv: fresh })
  await press('Whole')
  await press('Send to TV')
  await waitFor(() => expect(done).toHaveBeenCalledOnce())
  const { topPct, leftPct } = createDefaultMatSettings('portrait')
  expect(host.callsTo('image.frameForPanel')).toMatchObject([
    ['download', { orientationMode: 'portrait', mat: { topPct, leftPct } }, { orientationMode: 'portrait' }],
  ])
})

test('if the TV reports its orientation while the user is editing, the mat adapts and all choices stay', async () => {
  installHost()
  const onApply = vi.fn<CropOnlyProps['onApply']>()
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

test('a saved crop marks the artwork as saved, and a saved picture in a mat doesn’t', async () => {
  const host = installHost()
  const lake = { ...hills, id: 9, original: { source: 'met', id: '9' } }
  const known = () => appStore.getState().downloadedImages.images
  const saved = () =>
    (host.callsTo('collections.saveToDownloads').at(-1) as [{ sourceImage: Artwork }])[0].sourceImage
  const { done } = open({ image: lake })
  await press('Whole')
  await press('Save')
  await waitFor(() => expect(done).toHaveBeenCalledTimes(1))
  const matted = saved()
  expect(matted.processingMode).toBe('custom-mat')
  expect(known()).toContain(`variant:${matted.variantKey}:met:9`)
  expect(known()).not.toContain('met:9')
  const [kept] = host.callsTo('settings.updateMatPreferences')[0]!
  expect(kept).toMatchObject({ lastUsedSettings: { type: 'bevel' } })

  cleanup()
  const cropped = open({ image: lake })
  await press('Save')
  await waitFor(() => expect(cropped.done).toHaveBeenCalledTimes(1))
  expect(saved()).toMatchObject({ processingMode: 'crop', defaultFraming: true })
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

const insideMat = { xPct: 0.2, yPct: 0.1, widthPct: 0.6, heightPct: 0.8 }

test.each([
  ['without the mat for a TV that hangs the other way', 'portrait', insideMat],
  ['as it was saved for other TVs, until a new mat replaces the old one', 'landscape', FULL_CROP],
] as const)('a photo that was saved in a mat is opened %s', async (_, forcedOrientation, available) => {
  installHost()
  const urls = { regular: 'local-file://%2Flibrary%2F1.jpg' }
  const image = {
    ...artworkFromRecord({ id: 12, isLocal: true, localPath: '/library/1.jpg', urls }),
    pictureArea: insideMat,
  }
  const onApply = vi.fn<CropOnlyProps['onApply']>()
  open({ image, forcedOrientation, onApply })
  const crop = async () => {
    await press('Done')
    return onApply.mock.lastCall![0].cropPct!
  }
  const expectToFillScreen = () =>
    waitFor(async () => {
      const { widthPct, heightPct } = await crop()
      expect(Math.max(widthPct / available.widthPct, heightPct / available.heightPct)).toBeCloseTo(1)
    })
  await expectToFillScreen()
  await press('Whole')
  expect(await crop()).toEqual(insideMat)
  await press('Fill')
  await expectToFillScreen()
})
