import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { createInProcessPictureWork } from '../host/images/process/pictureWork'
import { showSceneItem, type SceneDependencies } from '../host/scenes/showSceneItem'
import { ArtChoices } from '../host/tv/art/artChoices'
import type { TvConnection } from '../host/tv/connection/tvConnection'
import type { ImageTransferService } from '../host/tv/transfer/imageTransferService'
import { createTestTvServices } from '../host/tv/testTvServices'
import { WallSends } from '../host/walls/wallSends'
import { openOrvella } from '../script/openOrvella'
import type { SceneItem } from '../shared/bridge/scenesAndWalls'
import type { SavedTv, WallPanel } from '../shared/bridge/settings'
import { arrangePanels, panelPixelSize, splitImageAcrossWall } from '../shared/walls/wallGeometry'
import { startHome } from '../simulators/home'
import { createUploads } from './createUploads'
import { compareWithBaseline, type Comparison } from './compareWithBaseline'
import { countRerenderedElements, renderTrackerScript } from './rerenders'

const photo = { width: 6000, height: 4000 }

const wallOf = (tvKeys: string[]): WallPanel[] =>
  arrangePanels(
    tvKeys.map((tvKey) => ({ tvKey, x: 0, y: 0, sizeInches: 55, orientation: 'landscape' })),
    'row',
    5,
  )

/**
 * Sending a photo of 24 megapixels across three TVs. Baseline: only decoding the photo once, and then encoding and
 * sending the three parts in parallel.
 */
export async function measurePhotoAcrossWall(): Promise<Comparison> {
  const folder = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  const home = await startHome({
    tvs: Array.from({ length: 3 }, () => ({ kind: 'frame-2022', person: 'allows', pieces: 0 })),
  })
  try {
    const imagePath = join(folder, 'photo.jpg')
    const grain = { type: 'gaussian', mean: 128, sigma: 30 } as const
    await sharp({ create: { width: 1500, height: 1000, channels: 3, background: '#888', noise: grain } })
      .resize(photo)
      .jpeg({ quality: 90 })
      .toFile(imagePath)

    const link = createTestTvServices(home.lan)
    const { transfers } = link.services
    const tvs = await Promise.all(
      home.tvs.map(async ({ ip }) => ({ tv: { ip }, connection: await link.connection().pair({ ip }) })),
    )
    const panels = wallOf(tvs.map(({ tv }) => tv.ip))
    const sends = createWallSends(folder, transfers, tvs)

    // Each round uses another part of the photo, because Orvella doesn't send the same picture to a TV twice.
    let turn = 0
    const framing = () => ({ zoom: 1.2, cx: 0.5, cy: 0.3 + 0.005 * turn++ })
    return await compareWithBaseline(
      10,
      async () => {
        const results = await sends.sendAndShowOnWall(
          { panels, imagePath, framing: framing() },
          { wakeReason: null },
        )
        if (!results.every(({ success }) => success)) throw new Error('Not every TV has its part')
      },
      async () => {
        const { data, info } = await sharp(imagePath).raw().toBuffer({ resolveWithObject: true })
        const boxes = splitImageAcrossWall(panels, photo.width, photo.height, framing())
        await Promise.all(
          tvs.map(async ({ tv, connection }, index) => {
            const part = join(folder, `${turn}-${index}.jpg`)
            const size = panelPixelSize(panels[index]!)
            await sharp(data, { raw: info })
              .extract(boxes[index]!)
              .resize(size)
              .jpeg({ quality: 92 })
              .toFile(part)
            await transfers.uploadToTV(part, tv, connection)
          }),
        )
      },
    )
  } finally {
    home.stop()
    rmSync(folder, { recursive: true, force: true })
  }
}

/**
 * The host's sending across walls, with its real picture work and uploads. Parts that take no time are replaced by
 * fakes.
 */
function createWallSends(
  folder: string,
  transfers: ImageTransferService,
  tvs: readonly { tv: { ip: string }; connection: TvConnection }[],
): WallSends {
  const images = createInProcessPictureWork()
  return new WallSends({
    pool: {
      getConnectionIfReady: (tvKey: string) => tvs.find(({ tv }) => tv.ip === tvKey) ?? null,
      reach: async () => {},
    },
    artChoices: new ArtChoices(),
    images,
    uploads: createUploads({
      folder,
      images,
      transfers,
      connectionTo: (ip) => tvs.find(({ tv }) => tv.ip === ip)!.connection,
    }),
    multiTvDiagnostics: { recordSend() {} },
    tempFolder: folder,
    onProgress() {},
  })
}

/**
 * Showing a scene on six slow TVs that already have all of the scene's pieces. Baseline: showing a scene on one of
 * these TVs.
 */
export async function measureSceneOfSixTvs(): Promise<Comparison> {
  const answers = { get_content_list: { delayMs: 200 }, select_image: { delayMs: 100 } }
  const home = await startHome({
    tvs: Array.from({ length: 6 }, () => ({ person: 'allows', pieces: 200, answers })),
  })
  try {
    const link = createTestTvServices(home.lan)
    const connections = await Promise.all(home.tvs.map(({ ip }) => link.connection().pair({ ip })))
    const items = home.tvs.map(({ ip, gallery }): SceneItem => ({
      tvKey: ip,
      tvName: null,
      contentId: gallery.pieces[0]!.contentId,
      categoryId: null,
      thumb: null,
      thumbUrl: null,
      source: null,
    }))
    const show = async (items: SceneItem[]) => {
      const dependencies = {
        reach: async () => {},
        claim: () => true,
        mayShowNow: async () => true,
        getConnection: (ip) => ({
          connection: connections[home.tvs.findIndex((tv) => tv.ip === ip)]!,
          tv: { ip },
        }),
        storePieceId: async () => {},
        onProgress() {},
      } as Partial<SceneDependencies> as SceneDependencies
      const results = await Promise.all(items.map((item) => showSceneItem(item, dependencies)))
      if (!results.every(({ success }) => success)) throw new Error('Not every TV shows its piece')
    }
    return await compareWithBaseline(
      20,
      () => show(items),
      () => show(items.slice(0, 1)),
    )
  } finally {
    home.stop()
  }
}

/**
 * Drags one of six TVs on a wall's screen in ten steps, and counts the TVs that are rendered again in each step.
 * Baseline: only the dragged TV in each step.
 */
export async function countRerenderedTvsWhileDragging(): Promise<Comparison> {
  const orvella = await openOrvella({ tvs: Array.from({ length: 6 }, () => ({ person: 'allows' })) })
  const { page, home, host } = orvella
  try {
    await page.addInitScript(renderTrackerScript)
    const selectedTVs = home.tvs.map(({ ip, name }) => ({ ip, name, deviceKey: ip }) as SavedTv)
    await host.settings.updateTvPreferences({ selectedTVs })
    const panels = wallOf(selectedTVs.map(({ ip }) => ip))
    await host.settings.replaceWalls([{ id: 'wall', name: 'Six', gapCm: 5, bezel: 'gray', panels }])
    await page.reload()
    await page.getByRole('link', { name: 'Six' }).click()
    await page.getByRole('button', { name: 'Edit wall' }).click()
    const tv = page.getByRole('button', { name: home.tvs[2]!.name, exact: true })
    await tv.waitFor()
    // Waits until the thumbnails and the states of the connections have arrived.
    await page.waitForTimeout(3000)

    const { x, y } = (await tv.boundingBox())!
    await page.mouse.move(x + 20, y + 20)
    await page.mouse.down()
    await page.mouse.move(x + 20, y + 30)
    let rerendered = 0
    for (let step = 1; step <= 10; step++) {
      rerendered += await countRerenderedElements(page, '[data-wall-tv]', () =>
        page.mouse.move(x + 20, y + 30 + 8 * step),
      )
    }
    await page.mouse.up()
    return { ours: rerendered, baseline: 10 }
  } finally {
    await orvella.end()
  }
}
