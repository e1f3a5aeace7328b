import { readdirSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import type { CollageRenderOptions } from '../../shared/collageLayouts'
import { BLUE, RED, createTestPictures, isAbout, openPixels, phonePhotos, plain } from './testPictures'

test('One photo may fill every slot, and is deleted once', async () => {
  const { pictures, put, folder } = createTestPictures()
  const warning = vi.spyOn(console, 'warn')
  const imagePath = put('photo.jpg', await phonePhotos.jpeg())
  const options: CollageRenderOptions = {
    collage: { cornerPct: 5 },
    cells: [
      { imagePath, cropData: { x: 0, y: 0, width: 64, height: 60 } },
      { imagePath, cropData: { x: 0, y: 68, width: 64, height: 60 } },
    ],
  }
  const { width, height, at } = await openPixels(await pictures.renderCollage(options))
  expect([width, height]).toEqual([3840, 2160])
  expect(isAbout(at(1000, 1080), RED)).toBe(true)
  expect(isAbout(at(2800, 1080), BLUE)).toBe(true)
  // The rounded corner shows the mat.
  expect(isAbout(at(392, 224), [243, 239, 230])).toBe(true)
  expect(readdirSync(folder)).toEqual([expect.stringMatching(/^collage-final-\d+-[0-9a-f]{6}\.jpg$/)])
  expect(warning).not.toHaveBeenCalled()
})

test('An empty slot shows plain mat; without any photo there is no collage', async () => {
  const { pictures, put } = createTestPictures()
  const imagePath = put('photo.jpg', await plain(64, 64).jpeg().toBuffer())
  const { at } = await openPixels(await pictures.renderCollage({ cells: [null, { imagePath }] }))
  expect(isAbout(at(1000, 1080), [243, 239, 230], 2)).toBe(true)
  expect(isAbout(at(2800, 1080), RED)).toBe(true)

  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  await expect(pictures.renderCollage({ cells: [null, null, { imagePath }] })).rejects.toThrow(
    'Add at least one image to the collage before rendering.',
  )
})
