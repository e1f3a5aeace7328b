import { readdirSync, readlinkSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { describe, expect, test, vi } from 'vitest'
import { DEFAULT_MAT_COLOR } from '../../../shared/frameMatting'
import { testFolder } from '../../storage/testFolder'
import { HeicDecoder } from './heicDecoder'
import { SharpLoader } from './sharpLoader'
import { IMAGE_TOO_LARGE_MESSAGE, assertImageWithinLimits, replacePixelLimitError } from './imageLimits'
import { isSimilarColor, readPixels, phonePhotos, plainPicture } from '../testPictures'

describe('the size limits', () => {
  test.each([
    [10_000, 10_000, true],
    [10_001, 100, false],
    [400, 20_000, false],
    [undefined, undefined, true],
  ])('%s × %s: %s', (width, height, opens) => {
    const test = () => assertImageWithinLimits({ width, height })
    if (opens) expect(test()).toEqual({ width, height })
    else expect(test).toThrow('Orvella supports images up to 10,000 × 10,000 pixels.')
  })

  test('sharp’s own error for large pictures gets the same text; other errors stay unchanged', () => {
    const refusal = new Error('Input image exceeds pixel limit')
    expect(replacePixelLimitError(refusal)).toMatchObject({
      message: IMAGE_TOO_LARGE_MESSAGE,
      code: 'IMAGE_TOO_LARGE',
      cause: refusal,
    })
    const other = new Error('Input file is missing')
    expect(replacePixelLimitError(other)).toBe(other)
  })

  test('apply to every picture, unless the caller sets another limit', async () => {
    const sharp = new SharpLoader().getSharp()
    const giant = { width: 10_001, height: 10_000 }
    const header = Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${giant.width}" height="${giant.height}"/>`,
    )
    await expect(sharp(header).metadata()).rejects.toThrow(/exceeds pixel limit/i)
    expect(await sharp(header, { limitInputPixels: false }).metadata()).toMatchObject(giant)
    expect(sharp.strategy.attention).toBeDefined()
  })
})

// Windows can't move or delete an open file. The test only runs on Linux, because it reads Linux's list of open files.
test.runIf(process.platform === 'linux')('a picture’s file is closed after use', async () => {
  const folder = testFolder()
  const photo = join(folder, 'photo.webp')
  await plainPicture(400, 300).webp().toFile(photo)
  await new SharpLoader().getSharp()(photo).resize(40).toBuffer()
  const open = readdirSync('/proc/self/fd').map((file) => {
    try {
      return readlinkSync(`/proc/self/fd/${file}`)
    } catch {
      return ''
    }
  })
  expect(open.filter((path) => path.startsWith(folder))).toEqual([])
})

test('an SVG, which could take minutes to draw, is refused at once, whatever its file is called', async () => {
  const images = new SharpLoader()
  const strokes = `<path id="a" stroke="red" stroke-dasharray=".01" d="M0 0${'Q9 99 99 9'.repeat(99)}"/>`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg">${strokes}${'<use href="#a" x="1"/>'.repeat(10)}</svg>`
  const poppies = join(testFolder(), 'poppies.jpg')
  for (const drawing of [svg, ` ${svg}`, `\uFEFF${svg}`, gzipSync(svg)].map((text) => Buffer.from(text))) {
    await writeFile(poppies, drawing)
    for (const open of [
      () => images.toDecodable(drawing),
      () => images.toDecodable(poppies),
      () => images.toDecodableAndShrinkIfHeic(poppies),
    ]) {
      await expect(open()).rejects.toThrow('Input file contains unsupported image format')
    }
  }
})

test('after sharp could not be loaded, it isn’t loaded again', () => {
  const load = vi.fn(() => {
    throw new Error('no binary for this system')
  })
  const images = new SharpLoader(load)
  const failure = 'Image processing runtime could not be loaded. no binary for this system'
  expect(() => images.getSharp()).toThrow(failure)
  expect(() => images.getSharp()).toThrow(failure)
  expect(load).toHaveBeenCalledTimes(1)
})

describe('HEIC', () => {
  test('each photo is decoded only once for several previews', async () => {
    const folder = testFolder()
    const heic = new HeicDecoder()
    const decode = vi.spyOn(heic, 'decodeToTiff')
    const images = new SharpLoader(undefined, heic)
    const photos = [1, 2, 3, 4].map((name) => join(folder, `${name}.jpg`))
    for (const photo of photos) await writeFile(photo, await phonePhotos.heic())
    await Promise.all([...photos, ...photos].map((photo) => images.toDecodableAndShrinkIfHeic(photo)))
    await images.toDecodableAndShrinkIfHeic(photos[0]!)
    expect(decode).toHaveBeenCalledTimes(4)
  })

  test('a photo is decoded only once for several TVs of a wall', async () => {
    const photo = join(testFolder(), 'photo.heic')
    await writeFile(photo, await phonePhotos.heic())
    const heic = new HeicDecoder()
    const decode = vi.spyOn(heic, 'decodeToTiff')
    const images = new SharpLoader(undefined, heic)
    await Promise.all([images.toDecodable(photo), images.toDecodable(photo)])
    expect(decode).toHaveBeenCalledTimes(1)
    await images.toDecodable(photo)
    expect(decode).toHaveBeenCalledTimes(2)
  })

  test('the copy for a preview is large enough for the crop dialog', async () => {
    const photo = join(testFolder(), 'photo.heic')
    await writeFile(photo, await phonePhotos.heic())
    const decodeToTiff = () => plainPicture(4032, 3024).tiff({ compression: 'none' }).toBuffer()
    const copy = await new SharpLoader(undefined, { decodeToTiff }).toDecodableAndShrinkIfHeic(photo)
    expect(await readPixels(copy)).toMatchObject({ width: 1920, height: 1440 })
  })

  test('the main picture is decoded, even if a huge other one comes first in the file', async () => {
    // In this file, an empty overlay of 12,000 × 9,000 pixels comes before the phone's photo.
    const bytes = await readFile(new URL('twoPictures.heic', import.meta.url))
    const upright = { width: 64, height: 128 }
    expect(await readPixels((await new SharpLoader().toDecodable(bytes)) as Buffer)).toMatchObject(upright)

    const heic = new HeicDecoder()
    const untrue = { width: 1, height: 1 }
    await expect(heic.decodeToTiff(bytes, untrue)).rejects.toThrow(IMAGE_TOO_LARGE_MESSAGE)
    expect(await readPixels(await heic.decodeToTiff(await phonePhotos.heic(), untrue))).toMatchObject(upright)
  })

  test('transparent parts get the colour of paper', async () => {
    const cutOut = await readFile(new URL('cutOut.heic', import.meta.url))
    const { at } = await readPixels((await new SharpLoader().toDecodable(cutOut)) as Buffer)
    expect(at(16, 32)).toEqual([...Buffer.from(DEFAULT_MAT_COLOR.slice(1), 'hex')])
    expect(isSimilarColor(at(48, 32), [208, 32, 32])).toBe(true)
  })

  test('a damaged photo fails like any unreadable picture; other formats are passed on unchanged', async () => {
    const images = new SharpLoader()
    const photo = await phonePhotos.heic()
    await expect(images.toDecodable(photo.subarray(0, -20))).rejects.toThrow('unsupported image format')
    const avif = await plainPicture(16, 16).avif({ effort: 0 }).toBuffer()
    expect(await images.toDecodable(avif)).toBe(avif)
  })
})
