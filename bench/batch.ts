import { artworkFromRecord } from '../shared/artwork/artworkRecords'
import sharp from 'sharp'
import type { Host } from '../host/host'
import { openOrvella } from '../script/openOrvella'
import type { Artwork } from '../shared/artwork'
import { createBridgeClient } from '../shared/bridge/client'
import type { SavedTv } from '../shared/bridge/settings'
import { renderWork } from '../simulators/art/renderWork'
import { findWork } from '../simulators/art/works'
import { startWebServer } from '../simulators/web/webServer'
import { medianRound, type Comparison } from './compareWithBaseline'
import { saveTvs } from './saveTvs'

const PICTURES = 5
const TURNS = 9
const PANEL = { width: 3840, height: 2160 }

/**
 * Saving and sending five pictures of 24 megapixels. Baseline: only the necessary steps on the host for each picture,
 * one after another: download, fit to the panel, save and send.
 */
export async function measureBatchOfLargePictures(): Promise<Comparison> {
  const orvella = await openOrvella({ tvs: [{ name: 'Salon', person: 'allows', pieces: 0 }] })
  const server = await startPhotoServer(2 * PICTURES * TURNS + 2)
  const { host } = orvella
  try {
    const [tv] = await saveTvs(orvella)
    const deliver = await loadDeliver(host, tv)
    const send = (images: Artwork[]) =>
      deliver({ pictures: images.map((image) => ({ image })), tv, isBatch: true })
    const bare = async (sourceImage: Artwork) => {
      const original = await host.pictures.downloadOriginal(sourceImage.urls!.full!, null)
      const imagePath = await host.pictures.resizeToFillAndDeleteSource(original, PANEL, null)
      await host.library.savePreparedImageToDownloads({ imagePath, sourceImage })
      await host.tvServices.transfers.uploadToTV(imagePath, tv, host.tvConnections.to(tv))
    }

    const works = server.works()
    const take = (count: number) => works.splice(0, count)
    const turns: Comparison[] = []
    await send(take(1))
    for (const work of take(1)) await bare(work)
    for (let turn = 0; turn < TURNS; turn++) {
      const start = performance.now()
      const batch = await send(take(PICTURES))
      if (batch?.uploadCount !== PICTURES) throw new Error('not all pictures have arrived')
      const between = performance.now()
      for (const work of take(PICTURES)) await bare(work)
      turns.push({ ours: between - start, baseline: performance.now() - between })
    }
    return medianRound(turns)
  } finally {
    await server.close()
    await orvella.end()
  }
}

/**
 * Serves photos that differ only in a small mark. They must differ, because Orvella doesn't send the same picture to a
 * TV twice.
 */
export async function startPhotoServer(count: number) {
  const view = sharp(await renderWork(findWork('sea-23')!)).resize(6000, 4000)
  const photo = await view.jpeg({ quality: 92 }).toBuffer()
  const pictures: Buffer[] = []
  for (let i = 0; i < count; i++) {
    const background = { r: (i * 10) % 256, g: 255 - i * 2, b: 90 }
    const mark = { input: { create: { width: 600, height: 600, channels: 3 as const, background } } }
    pictures.push(await sharp(photo).composite([mark]).jpeg({ quality: 92 }).toBuffer())
  }
  const server = await startWebServer(({ path }) => ({ body: pictures[Number(path.slice(1))] }))
  return {
    works: () =>
      pictures.map((_, i) =>
        artworkFromRecord({
          id: `${i}`,
          source: 'bench',
          urls: { full: `${server.origin}/${i}` },
        }),
      ),
    close: () => server.close(),
  }
}

/**
 * Returns the window's function that sends pictures. It runs in this process instead of a browser, and calls
 * the host directly instead of through a web socket.
 */
async function loadDeliver({ handlers }: Host, tv: SavedTv) {
  const stored = new Map<string, string>()
  const localStorage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
    removeItem: (key: string) => void stored.delete(key),
  }
  Object.assign(globalThis, {
    window: globalThis,
    localStorage,
    addEventListener() {},
    removeEventListener() {},
  })
  const { installTestBridge: installBridge } = await import('../ui/bridge')
  const context = { page: null, fromAssistant: false }
  installBridge(
    createBridgeClient(
      {
        ask: async (request, args) =>
          structuredClone(await handlers.call(request, context, structuredClone(args))),
        askBlocking: (request, args) => handlers.callSynchronousOrReturnFailure(request, args),
        tell: () => {},
        listen: () => () => {},
        removeListeners: () => {},
      },
      { flags: { onboardingComplete: true }, isMAS: false, isWindowsStore: false, isStoreBuild: false },
    ),
  )
  // These modules read the bridge while they are loaded, so they can be imported only now.
  const { appStore } = await import('../ui/appStore')
  const { deliver } = await import('../ui/send/sending/deliver')
  appStore.getActions().tvManagement.setSelectedTVs([tv])
  return deliver
}
