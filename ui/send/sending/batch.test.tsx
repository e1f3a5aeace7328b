// @vitest-environment jsdom
import { act, cleanup, render, renderHook, screen, waitFor } from '@testing-library/react'
import { StoreProvider } from 'easy-peasy'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import { createFakeBridge, type FakeAnswers } from '../../../shared/bridge/fake'
import type { ArtworkRecipe } from '../../../shared/bridge/pictures'
import type { TvConnectionStatus } from '../../../shared/bridge/tv'
import { installBridge } from '../../bridge'
import { createTestLibrary } from '../../collections/store/testLibrary'
import type { WindowTv } from '../../window/savedTvs'
import { appStore } from '../../window/store/appStore'
import { batchReadingTimes, runBatch } from './runBatch'
import { SendCards } from './SendCards'
import { readingTimes } from './singleSend'
import { useSingleSend } from './useSingleSend'

const hall: WindowTv = { ip: '10.0.0.1', name: 'Hall', orientation: 'portrait' }
const salon: WindowTv = { ip: '10.0.0.2', name: 'Salon' }

const works = (count: number): Artwork[] =>
  Array.from({ length: count }, (_, n) => ({
    id: `${n}`,
    source: 'met',
    title: `Work ${n}`,
    urls: { full: `https://art.example/${n}.jpg` },
  }))

/** A host whose TVs can go away, and whose pictures are named after what has been done to them. */
function installHost({ on = salon, image }: { on?: WindowTv | null; image?: FakeAnswers['image'] } = {}) {
  const status = { state: on ? 'authorized' : 'disconnected', ip: on?.ip ?? null } as TvConnectionStatus
  const host = { gone: false }
  const files = new Set<string>()
  const make = (path: string) => {
    files.add(path)
    return path
  }
  const fake = createFakeBridge({
    tvConnection: {
      getStatus: () => ({ ...status }),
      connect: (tv) => {
        if (host.gone) throw new Error('TV is not reachable')
        Object.assign(status, { ip: tv.ip, state: 'authorized' })
        return { success: true }
      },
    },
    image: {
      downloadOriginal: (url) => make(`/tmp/${url.split('/').pop()}`),
      resize(path, { width, height }) {
        files.delete(path)
        return make(`${path} ${width}x${height}`)
      },
      getDimensions: () => ({ width: 3840, height: 2160 }),
      upload: () => {
        if (!host.gone) return { success: true, skippedDuplicate: false } as never
        status.state = 'disconnected'
        throw new Error('Upload timeout')
      },
      ...image,
    },
    file: {
      copyToTemp: (path) => make(`/tmp/copy of ${path}`),
      deleteTemp: (path) => files.delete(path),
    },
    collections: {
      ...createTestLibrary().answers,
      saveToDownloads: (file) => ({ savedPath: `/library/${file?.imagePath.slice(5)}` }) as never,
    },
  })
  installBridge(fake.bridge)
  const sent = () =>
    fake.callsTo('image.upload').map(([path, tv]) => `${(tv as WindowTv).name}: ${(path as string).slice(5)}`)
  const saved = () => fake.callsTo('collections.saveToDownloads').length
  return { ...fake, host, files, sent, saved }
}

const said: string[] = []
beforeEach(() => {
  Object.assign(readingTimes, { finishing: 1, beforeQuestion: 1, withoutQuestion: 1 })
  Object.assign(batchReadingTimes, { done: 20, failed: 20 })
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  said.length = 0
  const note = (text: unknown) => String(said.push(text as string))
  vi.spyOn(toast, 'success').mockImplementation(note)
  vi.spyOn(toast, 'error').mockImplementation(note)
  appStore.getActions().tvManagement.setSelectedTVs([salon, hall])
  localStorage.setItem('sendTargetTvIp', JSON.stringify(hall.ip))
})
afterEach(async () => {
  await waitFor(() => expect(appStore.getState().imageProgress.mode).toBeNull())
  cleanup()
  localStorage.clear()
  vi.restoreAllMocks()
})

test('a batch goes to the chosen TV in its shape, tells of a failed picture, and leaves no file behind', async () => {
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
      <SendCards />
    </StoreProvider>,
  )
  await act(() => runBatch({ images: works(3), sendToTv: true }))
  expect(screen.getByText('3 of 3')).toBeTruthy()
  expect(host.sent()).toEqual(['Hall: download 2160x3840', 'Hall: download 2160x3840'])
  expect(said).toEqual(['2 images sent to Hall', "1 of 3 images couldn't be sent to Hall"])
  await waitFor(() => expect([...host.files]).toEqual([]))
})

test('once its TV has gone, a batch saves the rest without trying to connect again and again', async () => {
  const host = installHost({ on: hall })
  const { subscribe } = appStore
  const stop = subscribe(() => {
    if (appStore.getState().imageProgress.currentImage === 3) host.host.gone = true
  })
  const result = await runBatch({ images: works(6), sendToTv: true })
  stop()
  expect(result).toMatchObject({ successCount: 6, uploadCount: 2 })
  expect([host.sent().length, host.callsTo('tvConnection.connect').length]).toEqual([3, 1])
  expect(said).toEqual(['2 images sent to Hall', "4 of 6 images couldn't be sent to Hall"])
})

test('the page stays until a batch is done', async () => {
  let goOn = () => {}
  const waits = new Promise<void>((resolve) => (goOn = resolve))
  installHost({
    image: { upload: () => waits.then(() => ({ success: true, skippedDuplicate: false }) as never) },
  })
  const mayLeave = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const batch = runBatch({ images: works(2), sendToTv: true })
  await waitFor(() => expect(mayLeave()).toBe(false))
  goOn()
  await batch
  expect(mayLeave()).toBe(true)
})

test('what is only saved goes to a connected TV as well, but never connects one', async () => {
  const connected = installHost({ on: salon })
  await runBatch({ images: works(1) })
  expect(connected.sent()).toEqual(['Salon: 0.jpg 3840x2160'])

  const host = installHost({ on: salon })
  host.host.gone = true
  await runBatch({ images: works(3) })
  expect([host.saved(), host.sent().length, host.callsTo('tvConnection.connect')]).toEqual([3, 1, []])
  expect(said).toEqual(['1 image saved', '3 images saved'])
})

test('nothing that arrives is a failure, on the card too', async () => {
  installHost({ image: { downloadOriginal: () => Promise.reject(new Error('No way')) } })
  await runBatch({ images: works(2) })
  expect(appStore.getState().imageProgress).toMatchObject({ isProcessing: false, error: 'No way' })
  expect(said).toEqual(["2 of 2 images couldn't be saved"])
})

test("a catalogue picture goes without its earlier mat; the library's own file goes as it is", async () => {
  const host = installHost()
  const recipe = { mat: { enabled: true } } as ArtworkRecipe
  const [framed] = works(1).map((work) => ({ ...work, recipe, variantKey: 'orvella:1' }))
  const file = { assetId: '7', isLocal: true, isManagedLocalAsset: true, localPath: '/library/7.jpg' }
  const result = await runBatch({ images: [framed!, { ...file, recipe, variantKey: 'orvella:2' }] })
  expect(result!.savedImages.map(({ recipe, variantKey }) => [recipe, variantKey])).toEqual([
    [null, null],
    [recipe, 'orvella:2'],
  ])
  expect(host.sent()).toEqual(['Salon: 0.jpg 3840x2160', 'Salon: copy of /library/7.jpg'])
})

test('a file in a mat goes whole to a TV that hangs the other way; any other one is fitted anew', async () => {
  const host = installHost({ on: hall })
  const file = (name: string, processingMode: Artwork['processingMode']) =>
    ({ assetId: name, isLocal: true, isManagedLocalAsset: true, localPath: `/${name}.jpg`, processingMode }) // prettier-ignore
  await runBatch({ images: [file('mat', 'custom-mat'), file('crop', 'crop')], sendToTv: true })
  expect(host.sent()).toEqual(['Hall: copy of /mat.jpg', 'Hall: copy of /crop.jpg 2160x3840'])
})

test('a picture that is sent beside a batch leaves it the card, and a second batch waits', async () => {
  let goOn = () => {}
  const host = installHost({
    on: hall,
    image: {
      upload: (path) =>
        new Promise((resolve) => {
          const done = () => resolve({ success: true, content_id: 'MY_F1', skippedDuplicate: false } as never)
          if (path.includes('/0.jpg')) goOn = done
          else done()
        }),
    },
  })
  const wrapper = ({ children }: { children?: React.ReactNode }) => (
    <StoreProvider store={appStore}>{children}</StoreProvider>
  )
  const { result: single } = renderHook(() => useSingleSend(), { wrapper })
  const [own, other, next] = works(3) as [Artwork, Artwork, Artwork]
  const first = runBatch({ images: [own], sendToTv: true })
  await waitFor(() => expect(host.sent()).toHaveLength(1))
  const framed = { ...other, variantKey: 'orvella:1', recipe: { mat: { enabled: true } } as ArtworkRecipe }
  const beside = single.current.sendImageToTV({ image: framed, orientationMode: 'landscape', tvs: [hall] })
  const second = runBatch({ images: [next] })
  await waitFor(() => expect(host.callsTo('image.resize')).toHaveLength(2))
  expect(appStore.getState().imageProgress).toMatchObject({ mode: 'batch', currentStep: 'Sending to TV...' })
  goOn()
  expect((await first)?.uploadCount).toBe(1)
  expect((await beside).uploads[0].announcedOnCard).toBe(false)
  expect(appStore.getState().imageSelectionPrompt.visible).toBe(false)
  // It went plain as well.
  expect(host.callsTo('image.upload')[1]![2]).not.toHaveProperty('variantKey')
  expect((await second)?.successCount).toBe(1)
})
