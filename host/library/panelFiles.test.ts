import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Artwork } from '../../shared/artwork'
import { buildCollageRecipe } from '../../shared/collageLayouts'
import { buildArtworkRecipe, createDefaultMatSettings } from '../../shared/frameMatting'
import { startWebServer } from '../../simulators/web/server'
import { createTestHost } from '../testHost'
import { takePhoto } from './testLibrary'

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
})

async function createStudio() {
  const catalogue = await startWebServer(async ({ path }) =>
    path === '/broken' ? { body: 'no picture' } : { body: await takePhoto(1) },
  )
  onTestFinished(() => catalogue.close())
  const host = createTestHost()
  const { temp, pictures } = host.desktop.paths
  const photo = join(pictures, 'photo.jpg')
  writeFileSync(photo, await takePhoto(2))
  return { ...host, photo, url: `${catalogue.origin}/1`, broken: `${catalogue.origin}/broken`, temp }
}

const upright = { width: 2160, height: 3840 }
const inMat = buildArtworkRecipe({
  orientationMode: 'portrait',
  matSettings: { ...createDefaultMatSettings(), enabled: true },
})

test.each<[string, (from: { photo: string; url: string }) => Artwork, object]>([
  ['a photo of the user’s', ({ photo }) => ({ localPath: photo }), { width: 32, height: 18 }],
  ['a catalogue picture in its mat', ({ url }) => ({ url, recipe: inMat }), { width: 32, height: 18 }],
  [
    'a collage',
    ({ url }) => {
      const cell = { image: { id: 1, source: 'museum', urls: { full: url } } }
      const recipe = buildCollageRecipe({ orientationMode: 'portrait', cells: [cell, cell] })
      return { recipe }
    },
    upright,
  ],
])('%s becomes a file for an upright panel, and nothing else is left', async (_, artworkFrom, size) => {
  const { panelFiles, pictures, temp, ...from } = await createStudio()
  const artwork = artworkFrom(from)
  const file = await panelFiles.makeForPanel(artwork, { orientationMode: 'portrait' })
  expect(await pictures.getImageDimensions(file)).toEqual(upright)
  const original = await panelFiles.fetchOriginal(artwork)
  expect(await pictures.getImageDimensions(original)).toEqual(size)
  expect(readdirSync(temp).map((name) => join(temp, name))).toEqual([file, original].sort())
})

test('a picture that can’t be made leaves no file behind', async () => {
  const { panelFiles, temp, broken } = await createStudio()
  await expect(panelFiles.makeForPanel({ url: broken })).rejects.toThrow()
  await expect(panelFiles.makeForPanel({ title: 'Lost' })).rejects.toThrow('Missing remote image URL')
  expect(readdirSync(temp)).toEqual([])
})
