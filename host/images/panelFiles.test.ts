import { readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { Artwork } from '../../shared/artwork'
import { buildCollageRecipe } from '../../shared/collageLayouts'
import type { CropData, FrameRenderOptions } from '../../shared/frameMatting'
import { buildArtworkRecipe, createDefaultMatSettings } from '../../shared/frameMatting'
import { pictureHosts } from '../../shared/pictureUrls/pictureHosts'
import { startWebServer } from '../../simulators/web/webServer'
import { BLUE, RED, plainPicture, readPixels } from './testPictures'
import { createTestHost } from '../testHost'

const mat = { ...createDefaultMatSettings(), enabled: true }
const cropPct = { xPct: 0.25, yPct: 0.125, widthPct: 0.5, heightPct: 0.5 }
/** The pixels that the recipe's `cropPct` selects in a picture of 128 × 80 pixels. */
const crop: CropData = { x: 32, y: 10, width: 64, height: 40 }
const panel = { width: 3840, height: 2160 }

const takePhoto = async () =>
  plainPicture(128, 80, RED)
    .composite([{ input: await plainPicture(50, 60, BLUE).png().toBuffer(), left: 50, top: 0 }])
    .jpeg()
    .toBuffer()

function createStudio(accountServer?: string) {
  const host = createTestHost({}, accountServer ? { accountServer } : {})
  const { panelFiles, pictures, desktop } = host
  const { temp, pictures: folder } = desktop.paths
  return {
    panelFiles,
    pictures,
    temp,
    photo: async () => {
      const path = join(folder, 'photo.jpg')
      writeFileSync(path, await takePhoto())
      return path
    },
  }
}

/** Starts a web server that answers every request with `body`, or with a photo if `body` is missing. */
async function openGallery(body?: string) {
  const photo = await takePhoto()
  const server = await startWebServer(() => ({ body: body ?? photo }))
  onTestFinished(() => server.close())
  return server
}

afterEach(() => {
  vi.restoreAllMocks()
})

describe('A picture rendered from its recipe equals the one that the crop dialog made', () => {
  const framed =
    (options: FrameRenderOptions) =>
    ({ pictures }: ReturnType<typeof createStudio>, photo: string) =>
      pictures.renderForPanelAndDeleteSource(photo, options)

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
        pictures.resizeToFillAndDeleteSource(await pictures.cropAndDeleteSource(photo, crop), panel),
    ],
    [
      'without any change',
      null,
      async ({ pictures }: ReturnType<typeof createStudio>, photo: string) =>
        pictures.resizeToFillAndDeleteSource(photo, panel),
    ],
  ])('%s', async (_how, made, byHand) => {
    const studio = createStudio()
    const { panelFiles, temp, photo } = studio
    const first = readFileSync(await byHand(studio, await photo()))
    const recipe = made && buildArtworkRecipe(made)
    const again = await panelFiles.makeForPanel({ localPath: await photo(), recipe })
    expect(readFileSync(again).equals(first)).toBe(true)
    expect(readdirSync(temp)).toHaveLength(2)
  })
})

test('the recipe’s orientation takes precedence over the caller’s, and a failed render leaves no file', async () => {
  const { panelFiles, pictures, temp, photo } = createStudio()
  const recipe = buildArtworkRecipe({ orientationMode: 'portrait', cropSelection: cropPct })
  const localPath = await photo()
  const render = () => panelFiles.makeForPanel({ localPath, recipe }, { orientationMode: 'landscape' })
  const result = await render()
  expect(await pictures.getUprightDimensions(result)).toEqual({ width: 2160, height: 3840 })

  vi.spyOn(pictures, 'resizeToFillAndDeleteSource').mockRejectedValue(new Error('disk full'))
  await expect(render()).rejects.toThrow('disk full')
  expect(readdirSync(temp).map((name) => join(temp, name))).toEqual([result])
})

const inMat = buildArtworkRecipe({ orientationMode: 'portrait', matSettings: mat })
const upright = { width: 2160, height: 3840 }

test.each<[string, (from: { localPath: string; url: string }) => Artwork, object]>([
  ['a photo of the user’s', ({ localPath }) => ({ original: null, localPath }), { width: 128, height: 80 }],
  [
    'a catalogue picture in its mat',
    ({ url }) => ({ original: null, urls: { full: url }, recipe: inMat }),
    { width: 128, height: 80 },
  ],
  [
    'a collage',
    ({ url }) => {
      const cell = { image: { id: 1, original: null, source: 'museum', urls: { full: url } } }
      return {
        original: null,
        recipe: buildCollageRecipe({ orientationMode: 'portrait', cells: [cell, cell] }),
      }
    },
    upright,
  ],
])('%s becomes a file for an upright panel, and nothing else is left', async (_, artworkFrom, size) => {
  const { origin } = await openGallery()
  const { panelFiles, pictures, temp, photo } = createStudio()
  const artwork = artworkFrom({ localPath: await photo(), url: `${origin}/a.jpg` })
  const files = [
    await panelFiles.makeForPanel(artwork, { orientationMode: 'portrait' }),
    await panelFiles.copyOrDownloadPicture(artwork),
  ]
  expect(await Promise.all(files.map((file) => pictures.getUprightDimensions(file)))).toEqual([upright, size])
  expect(readdirSync(temp).map((name) => join(temp, name))).toEqual(files.sort())
})

test('a photo that was framed for another panel is cut out of its mat', async () => {
  const { panelFiles, photo } = createStudio()
  const bluePart = { xPct: 50 / 128, yPct: 0, widthPct: 50 / 128, heightPct: 60 / 80 }
  const options = { orientationMode: 'landscape', pictureArea: bluePart } as const
  const picture = await readPixels(await panelFiles.makeForPanel({ localPath: await photo() }, options))
  for (const x of [100, 3740]) {
    const [red, , blue] = picture.at(x, 1080)
    expect(blue).toBeGreaterThan(red + 100)
  }
})

test('a picture that can’t be made leaves no file behind', async () => {
  const { origin } = await openGallery('no picture')
  const { panelFiles, temp } = createStudio()
  await expect(panelFiles.makeForPanel({ urls: { full: origin } })).rejects.toThrow(
    'unsupported image format',
  )
  await expect(panelFiles.makeForPanel({ urls: {} })).rejects.toThrow('Missing remote image URL')
  expect(readdirSync(temp)).toEqual([])
})

describe('Collages', () => {
  const photoOf = (origin: string, id: string) => ({
    image: { id, original: null, source: 'museum', urls: { full: `${origin}/${id}.jpg` } },
    cropPct,
  })

  test('a photo in several slots is downloaded once, and an empty slot stays empty', async () => {
    const { origin, requests } = await openGallery()
    const { panelFiles, pictures, temp, photo } = createStudio(origin)
    const behindProxy = `https://upload.${pictureHosts.domainsProxiedForCollages[0]}`
    const recipe = buildCollageRecipe({
      collageSettings: { templateId: 'grid-2x2' },
      cells: [photoOf(origin, 'a'), null, photoOf(behindProxy, 'b'), photoOf(origin, 'a')],
    })
    const again = await panelFiles.makeForPanel({ recipe })
    expect(requests.map(({ path }) => path)).toEqual(['/a.jpg', '/api/image-proxy'])
    expect(readdirSync(temp)).toHaveLength(1)

    const cell = { imagePath: await photo(), cropData: crop }
    const first = await pictures.renderCollageAndDeleteSources({
      collage: recipe.collage,
      cells: [cell, null, cell, cell],
    })
    expect(readFileSync(again).equals(readFileSync(first))).toBe(true)
  })

  test('photos without a slot aren’t downloaded', async () => {
    const { origin, requests } = await openGallery()
    const { panelFiles } = createStudio(origin)
    const cells = ['a', 'b', 'c', 'd'].map((id) => photoOf(origin, id))
    const recipe = buildCollageRecipe({ collageSettings: { templateId: 'grid-2x2' }, cells })
    await panelFiles.makeForPanel({
      recipe: { ...recipe, collage: { templateId: 'two-up' } } as typeof recipe,
    })
    expect(requests.map(({ path }) => path)).toEqual(['/a.jpg', '/b.jpg'])
  })

  test('a collage that can’t be made leaves no file behind', async () => {
    const server = await openGallery()
    const { panelFiles, temp } = createStudio()
    const render = (cells: Parameters<typeof buildCollageRecipe>[0]['cells']) =>
      panelFiles.makeForPanel({ recipe: buildCollageRecipe({ cells }) })
    const a = photoOf(server.origin, 'a')
    const ownPhoto = { image: { original: null, localPath: '/home/me/cat.jpg' } }
    for (const cells of [[a, ownPhoto], []]) {
      await expect(render(cells)).rejects.toThrow(
        'This collage includes photos that only exist on the device that made it.',
      )
    }
    expect(server.requests).toEqual([])

    server.fault('/b.jpg', { status: 404 })
    await expect(render([a, photoOf(server.origin, 'b')])).rejects.toThrow('no longer on its website')
    expect(readdirSync(temp)).toEqual([])
  })
})
