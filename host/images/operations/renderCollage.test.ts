/*
 * Renders whole collages with a test image processor and checks single pixels of the result. Each
 * test puts its photos into the processor's folder first, because the call that renders also
 * deletes them. In the result of 3840 × 2160 pixels, x = 1000 lies in the left slot and x = 2800
 * in the right one.
 */
import { readdirSync } from 'node:fs'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import type { CollageRenderOptions } from '../../../shared/collageLayouts'
import { createDefaultMatSettings } from '../../../shared/frameMatting'
import {
  BLUE,
  RED,
  createTestImageProcessor,
  isSimilarColor,
  readPixels,
  phonePhotos,
  plainPicture,
} from '../testPictures'

test('one photo can fill every slot, and its file is deleted only once', async () => {
  const { pictures, put, folder } = createTestImageProcessor()
  const warning = vi.spyOn(console, 'warn')
  const imagePath = put('photo.jpg', await phonePhotos.jpeg())
  // Both crops come from the same upright photo, one from its red top and one from its blue
  // bottom. If the cells were mixed up, the colours below would be swapped.
  const options: CollageRenderOptions = {
    collage: { cornerPct: 5 },
    cells: [
      { imagePath, cropData: { x: 0, y: 0, width: 64, height: 60 } },
      { imagePath, cropData: { x: 0, y: 68, width: 64, height: 60 } },
    ],
  }
  const { width, height, at } = await readPixels(await pictures.renderCollageAndDeleteSources(options))
  expect([width, height]).toEqual([3840, 2160])
  expect(isSimilarColor(at(1000, 1080), RED)).toBe(true)
  expect(isSimilarColor(at(2800, 1080), BLUE)).toBe(true)
  // This pixel lies in a corner of the first slot. The corner is rounded, so the mat is visible there.
  expect(isSimilarColor(at(392, 224), [243, 239, 230])).toBe(true)
  expect(readdirSync(folder)).toEqual([expect.stringMatching(/^collage-final-\d+-[0-9a-f]{6}\.jpg$/)])
  expect(warning).not.toHaveBeenCalled()
})

test('a photo without a crop shows its middle, even if its edge stands out more', async () => {
  const { pictures, put } = createTestImageProcessor()
  const edge = await plainPicture(100, 100, RED).png().toBuffer()
  // The red square covers columns 0 to 99 of 400. A square slot would show columns 150 to 249 if
  // centred, and so no red.
  const photo = plainPicture(400, 100, [70, 80, 90]).composite([{ input: edge, left: 0, top: 0 }])
  const imagePath = put('photo.jpg', await photo.jpeg({ chromaSubsampling: '4:4:4' }).toBuffer())
  const { at } = await readPixels(
    await pictures.renderCollageAndDeleteSources({ cells: [{ imagePath }, null] }),
  )
  for (const x of [500, 1100, 1700]) expect(isSimilarColor(at(x, 1080), [70, 80, 90])).toBe(true)
})

test('transparent parts get the colour of paper, rounded corners that of the mat', async () => {
  const { pictures, put } = createTestImageProcessor()
  const glass = sharp({ create: { width: 64, height: 64, channels: 4, background: '#0000' } })
  const imagePath = put('glass.png', await glass.png().toBuffer())
  const collage = { cornerPct: 20, mat: { ...createDefaultMatSettings('landscape'), color: '#2060a0' } }
  const { at } = await readPixels(
    await pictures.renderCollageAndDeleteSources({ collage, cells: [{ imagePath }] }),
  )
  expect(isSimilarColor(at(1000, 1080), [0xf3, 0xef, 0xe6])).toBe(true)
  const [red, , blue] = at(386, 218)
  // Paper has more red than blue (243 to 230), but this mat has more blue than red (160 to 32).
  // Comparing the two channels still works where a black shadow darkens the mat.
  expect(blue).toBeGreaterThan(red)
})

test('An empty slot shows plain mat; without any photo there is no collage', async () => {
  const { pictures, put } = createTestImageProcessor()
  const imagePath = put('photo.jpg', await plainPicture(64, 64).jpeg().toBuffer())
  const { at } = await readPixels(
    await pictures.renderCollageAndDeleteSources({ cells: [null, { imagePath }] }),
  )
  expect(isSimilarColor(at(1000, 1080), [243, 239, 230], 2)).toBe(true)
  expect(isSimilarColor(at(2800, 1080), RED)).toBe(true)

  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  // The photo has index 2, but the default layout has no slot with that index. `layOutCollage`
  // therefore ignores the photo and finds no filled slot.
  await expect(
    pictures.renderCollageAndDeleteSources({ cells: [null, null, { imagePath }] }),
  ).rejects.toThrow('Add at least one image to the collage before rendering.')
})
