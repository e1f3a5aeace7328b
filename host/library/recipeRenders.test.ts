import { readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { buildCollageRecipe } from '../../shared/collageLayouts'
import type { CropData, FrameRenderOptions } from '../../shared/frameMatting'
import { buildArtworkRecipe, createDefaultMatSettings } from '../../shared/frameMatting'
import { pictureHosts } from '../../shared/pictureHosts'
import { startWebServer } from '../../simulators/web/server'
import { BLUE, RED, plain } from '../images/testPictures'
import { createTestHost } from '../testHost'

const mat = { ...createDefaultMatSettings(), enabled: true }
const cropPct = { xPct: 0.25, yPct: 0.125, widthPct: 0.5, heightPct: 0.5 }
/** The pixels that `cropPct` selects in a picture of 128 × 80. */
const crop: CropData = { x: 32, y: 10, width: 64, height: 40 }
const panel = { width: 3840, height: 2160 }

const takePhoto = async () =>
  plain(128, 80, RED)
    .composite([{ input: await plain(50, 60, BLUE).png().toBuffer(), left: 50, top: 0 }])
    .jpeg()
    .toBuffer()

function createStudio(accountServer?: string) {
  const host = createTestHost({}, accountServer ? { accountServer } : {})
  const { library, pictures, desktop } = host
  const { temp } = desktop.paths
  return {
    library,
    pictures,
    temp,
    photo: async () => {
      const path = join(temp, 'photo.jpg')
      writeFileSync(path, await takePhoto())
      return path
    },
  }
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
})

describe('A picture rendered from its recipe equals the one that the crop dialog made', () => {
  const framed =
    (options: FrameRenderOptions) =>
    ({ pictures }: ReturnType<typeof createStudio>, photo: string) =>
      pictures.renderForFrame(photo, options)

  test.each([
    ['in a mat', { matSettings: mat }, framed({ mat })],
    ['cropped in a mat', { matSettings: mat, cropSelection: cropPct }, framed({ mat, cropData: crop })],
    [
      'on a blurred background',
      { cropSelection: cropPct, background: 'blur' },
      framed({ cropData: crop, background: 'blur' }),
    ],
    [
      'cropped to fill',
      { cropSelection: cropPct },
      async ({ pictures }: ReturnType<typeof createStudio>, photo: string) =>
        pictures.resizeImage(await pictures.cropImage(photo, crop), panel),
    ],
    [
      'without any change',
      null,
      async ({ pictures }: ReturnType<typeof createStudio>, photo: string) =>
        pictures.resizeImage(photo, panel),
    ],
  ])('%s', async (_how, made, byHand) => {
    const studio = createStudio()
    const { library, pictures: imageProcessor, temp: artifactsDir, photo } = studio
    const first = readFileSync(await byHand(studio, await photo()))
    const again = await library.renderRemoteArtifact({
      downloadedPath: await photo(),
      recipe: made && buildArtworkRecipe(made),
      artifactsDir,
      imageProcessor,
    })
    expect(readFileSync(again).equals(first)).toBe(true)
    expect(readdirSync(artifactsDir)).toHaveLength(2)
  })
})

test('the recipe’s orientation takes precedence over the caller’s, and a failed render leaves no file', async () => {
  const { library, pictures: imageProcessor, temp: artifactsDir, photo } = createStudio()
  const render = async () =>
    library.renderRemoteArtifact({
      downloadedPath: await photo(),
      recipe: buildArtworkRecipe({ orientationMode: 'portrait', cropSelection: cropPct }),
      orientationMode: 'landscape',
      artifactsDir,
      imageProcessor,
    })
  const result = await render()
  expect(await imageProcessor.getImageDimensions(result)).toEqual({ width: 2160, height: 3840 })

  vi.spyOn(imageProcessor, 'resizeImage').mockRejectedValue(new Error('disk full'))
  await expect(render()).rejects.toThrow('disk full')
  expect(readdirSync(artifactsDir).map((name) => join(artifactsDir, name))).toEqual([result])
})

describe('Collages', () => {
  const photoOf = (origin: string, id: string) => ({
    image: { id, source: 'museum', urls: { full: `${origin}/${id}.jpg` } },
    cropPct,
  })

  async function openGallery() {
    const photo = await takePhoto()
    const server = await startWebServer(() => ({ body: photo }))
    onTestFinished(() => server.close())
    return server
  }

  test('a photo in several slots is downloaded once, and an empty slot stays empty', async () => {
    const { origin, requests } = await openGallery()
    const { library, pictures: imageProcessor, temp, photo } = createStudio(origin)
    const behindProxy = `https://upload.${pictureHosts.proxiedDomains[0]}`
    const recipe = buildCollageRecipe({
      collageSettings: { templateId: 'grid-2x2' },
      cells: [photoOf(origin, 'a'), null, photoOf(behindProxy, 'b'), photoOf(origin, 'a')],
    })
    const again = await library.renderCollageFromRecipe({
      recipe,
      tempDir: temp,
      artifactsDir: temp,
      imageProcessor,
    })
    expect(requests.map(({ path }) => path)).toEqual(['/a.jpg', '/api/image-proxy'])
    expect(readdirSync(temp)).toHaveLength(1)

    const cell = { imagePath: await photo(), cropData: crop }
    const first = await imageProcessor.renderCollage({
      collage: recipe.collage,
      cells: [cell, null, cell, cell],
    })
    expect(readFileSync(again).equals(readFileSync(first))).toBe(true)
  })

  test('a collage that can’t be made leaves no file behind', async () => {
    const server = await openGallery()
    const { library, pictures: imageProcessor, temp } = createStudio()
    const render = (cells: Parameters<typeof buildCollageRecipe>[0]['cells']) =>
      library.renderCollageFromRecipe({
        recipe: buildCollageRecipe({ cells }),
        tempDir: temp,
        artifactsDir: temp,
        imageProcessor,
      })
    const a = photoOf(server.origin, 'a')
    const ownPhoto = { image: { isLocal: true, localPath: '/home/me/cat.jpg' } }
    for (const cells of [[a, ownPhoto], []]) {
      await expect(render(cells)).rejects.toThrow(
        'This collage includes photos that only exist on the device that made it.',
      )
    }
    expect(server.requests).toEqual([])

    server.fault('/b.jpg', { status: 500 })
    await expect(render([a, photoOf(server.origin, 'b')])).rejects.toThrow('500')
    expect(readdirSync(temp)).toEqual([])
  })
})
