import { randomBytes } from 'node:crypto'
import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import sharp from 'sharp'
import type { Rect } from '../../../shared/frameMatting'
import { IMAGE_TOO_LARGE_MESSAGE } from '../decoding/imageLimits'
import type { ImageProcessor } from '../imageProcessor'
import { getOrientedDimensions, clampCropToPicture } from './openPicture'
import {
  BLUE,
  RED,
  createTestImageProcessor,
  isSimilarColor,
  readPixels,
  phonePhotos,
  plainPicture,
} from '../testPictures'

const base64 = async (text: Promise<string>) => Buffer.from(await text, 'base64')
const whole = { x: 0, y: 0, width: 64, height: 128 }
const operations: [string, (pictures: ImageProcessor, photo: string) => Promise<string | Buffer>][] = [
  ['cropped', (pictures, photo) => pictures.cropAndDeleteSource(photo, whole)],
  ['resized', (pictures, photo) => pictures.resizeToFillAndDeleteSource(photo, { width: 54, height: 96 })],
  [
    'rendered',
    (pictures, photo) => pictures.renderForPanelAndDeleteSource(photo, { orientationMode: 'portrait' }),
  ],
  ['as a thumbnail', (pictures, photo) => base64(pictures.createThumbnailBase64(photo, 64))],
  ['for an upload', (pictures, photo) => base64(pictures.exportWithoutMetadataBase64(photo))],
  [
    'in part for an upload',
    (pictures, photo) =>
      base64(pictures.exportPartWithoutMetadataBase64(photo, whole, { width: 32, height: 64 })),
  ],
]

test.each(
  (['jpeg', 'heic'] as const).flatMap((kind) => operations.map((operation) => [kind, ...operation] as const)),
)(
  'a phone’s %s, %s, is upright, has the right colours, and contains no place, time or camera',
  async (kind, _name, operate) => {
    const { pictures, put } = createTestImageProcessor()
    const photo = put('photo.jpg', await phonePhotos[kind]())
    expect(await pictures.getUprightDimensions(photo)).toMatchObject({ width: 64, height: 128 })
    const result = await operate(pictures, photo)
    const { format, exif, orientation } = await sharp(result).metadata()
    expect({ format, exif, orientation }).toEqual({ format: 'jpeg' })
    const { width, height, at } = await readPixels(result)
    expect(height).toBeGreaterThan(width)
    expect(isSimilarColor(at(width / 2, height * 0.3), RED)).toBe(true)
    expect(isSimilarColor(at(width / 2, height * 0.8), BLUE)).toBe(true)
  },
)

/** A JPEG with a wrong byte in its header, as some phones write it. */
async function jpegWithWrongByte(): Promise<Buffer> {
  const photo = await plainPicture(64, 128).jpeg().toBuffer()
  const scan = photo.indexOf(Buffer.from([0xff, 0xda]))
  photo[scan + 2 + photo.readUInt16BE(scan + 2) - 2] = 0
  return photo
}

/** A TIFF whose tags aren't in ascending order, as some scanners write it. */
async function tiffWithUnsortedTags(): Promise<Buffer> {
  const scan = await plainPicture(64, 128).tiff({ compression: 'none' }).toBuffer()
  const firstTag = scan.readUInt32LE(4) + 2
  const tag = Buffer.from(scan.subarray(firstTag, firstTag + 12))
  scan.copyWithin(firstTag, firstTag + 12, firstTag + 24)
  tag.copy(scan, firstTag + 12)
  return scan
}

describe.each([
  ['A JPEG with a harmless wrong byte', jpegWithWrongByte],
  ['A TIFF with unsorted tags', tiffWithUnsortedTags],
])('%s', (_name, make) => {
  test.each(operations)('works: %s', async (_operation, operate) => {
    const { pictures, put } = createTestImageProcessor()
    const { at } = await readPixels(await operate(pictures, put('photo', await make())))
    expect(isSimilarColor(at(20, 20), RED)).toBe(true)
  })
})

describe('A source', () => {
  test('that was copied only half is refused', async () => {
    const { pictures, put } = createTestImageProcessor()
    const photo = await sharp(randomBytes(300 * 300 * 3), { raw: { width: 300, height: 300, channels: 3 } })
      .jpeg()
      .toBuffer()
    const half = put('half.jpg', photo.subarray(0, photo.length / 2))
    await expect(pictures.renderForPanelAndDeleteSource(half)).rejects.toThrow('unsupported image format')
  })

  test('keeps its format when it is cropped', async () => {
    const { pictures, put } = createTestImageProcessor()
    const photo = put('photo.png', await plainPicture(40, 30).png().toBuffer())
    const piece = await pictures.cropAndDeleteSource(photo, { x: 35, y: -5, width: 20, height: 10.4 })
    expect(await sharp(piece).metadata()).toMatchObject({ format: 'png', width: 5, height: 10 })
    expect(existsSync(photo)).toBe(false)
  })

  test('keeps its format, even if it is a large WebP full of details', async () => {
    const { pictures, put } = createTestImageProcessor()
    const size = { width: 4096, height: 4096 }
    const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
    const details = sharp({ create: { ...size, channels: 3, background: '#000', noise } })
    const photo = put('photo.webp', await details.webp({ effort: 2 }).toBuffer())
    const piece = await pictures.cropAndDeleteSource(photo, { x: 0, y: 0, ...size })
    expect(await sharp(piece).metadata()).toMatchObject({ format: 'webp', ...size })
  })

  test('that is too large is refused at once, and its file stays', async () => {
    const { pictures, put } = createTestImageProcessor()
    const banner = put('banner.png', await plainPicture(20_000, 400).png({ compressionLevel: 1 }).toBuffer())
    const refused = { message: IMAGE_TOO_LARGE_MESSAGE, code: 'IMAGE_TOO_LARGE' }
    await expect(pictures.getUprightDimensions(banner)).rejects.toMatchObject(refused)
    await expect(pictures.renderForPanelAndDeleteSource(banner)).rejects.toMatchObject(refused)
    expect(existsSync(banner)).toBe(true)
  })

  test('stays when the disk is full, and no partial result is left', async () => {
    const { pictures, put, folder } = createTestImageProcessor({
      work: {
        saveResizedToFill: async (_source, _size, path) => {
          writeFileSync(path, 'half a picture')
          throw new Error('ENOSPC: no space left on device')
        },
      },
    })
    const photo = put('photo.jpg', await plainPicture(16, 9).jpeg().toBuffer())
    await expect(pictures.resizeToFillAndDeleteSource(photo, { width: 32, height: 18 })).rejects.toThrow(
      'ENOSPC',
    )
    expect(readdirSync(folder)).toEqual(['photo.jpg'])
  })
})

test.each<[string, boolean, () => Promise<Buffer>]>([
  ['a photo', false, () => phonePhotos.jpeg()],
  ['a drawing', false, () => plainPicture(8, 8).png().toBuffer()],
  ['a print', true, () => plainPicture(8, 8).toColourspace('cmyk').jpeg().toBuffer()],
  ['a turned WebP', true, () => plainPicture(8, 8).withMetadata({ orientation: 6 }).webp().toBuffer()],
  ['an iPhone photo', true, () => phonePhotos.heic()],
])('whether the window needs a copy to show %s correctly: %s', async (_name, needsCopy, make) => {
  const { pictures, put } = createTestImageProcessor()
  const size = await pictures.getUprightDimensions(put('photo.jpg', await make()))
  expect(size.needsCopy ?? false).toBe(needsCopy)
})

test('in the window’s copy of a picture, transparent parts have the colour of paper, as on the TV', async () => {
  const { pictures, put } = createTestImageProcessor()
  const ground = sharp({ create: { width: 16, height: 9, channels: 4, background: '#0000' } })
  const copy = await pictures.encodeWebpCopy(put('drawing.png', await ground.png().toBuffer()), 8)
  expect(isSimilarColor((await readPixels(copy)).at(4, 2), [0xf3, 0xef, 0xe6])).toBe(true)
})

test.each([
  ['relative.jpg', 480, 'Invalid thumbnail source path'],
  ['/a.jpg', 63, 'Invalid thumbnail dimensions'],
  ['/a.jpg', 480.5, 'Invalid thumbnail dimensions'],
  ['/a.jpg', 1025, 'Invalid thumbnail dimensions'],
])('A thumbnail of %s with %s pixels: %s', async (path, edge, failure) => {
  await expect(createTestImageProcessor().pictures.createThumbnailBase64(path, edge)).rejects.toThrow(failure)
})

test('the automatic crop is the whole picture if its shape fits, else the part that stands out most', async () => {
  const { pictures, put } = createTestImageProcessor()
  const fitting = put('fitting.jpg', await plainPicture(160, 90).jpeg().toBuffer())
  expect(await pictures.getAutoCropPct(fitting)).toEqual({ xPct: 0, yPct: 0, widthPct: 1, heightPct: 1 })

  const flower = await plainPicture(90, 90, [255, 240, 0]).png().toBuffer()
  const meadow = plainPicture(900, 1600, BLUE).composite([{ input: flower, left: 400, top: 1400 }])
  const crop = await pictures.getAutoCropPct(put('meadow.jpg', await meadow.jpeg().toBuffer()))
  expect(crop).toMatchObject({ xPct: 0, widthPct: 1 })
  expect(crop.heightPct).toBeCloseTo(0.316, 2)
  expect(crop.yPct).toBeGreaterThan(0.5)
  expect(crop.yPct + crop.heightPct).toBeLessThanOrEqual(1)
})

test.each([
  [
    { width: 4000, height: 3000, orientation: 6 },
    { width: 3000, height: 4000 },
  ],
  [
    { width: 4000, height: 3000, orientation: 3 },
    { width: 4000, height: 3000 },
  ],
  [
    { width: 4000, height: 3000 },
    { width: 4000, height: 3000 },
  ],
])('the size of an upright picture is right for the header %j', (header, size) => {
  expect(getOrientedDimensions(header)).toEqual(size)
})

test.each<[Parameters<typeof clampCropToPicture>, Rect | null]>([
  [[{ x: 10.5, y: -4, width: 20.4, height: 400 }, 100, 50], { left: 11, top: 0, width: 20, height: 50 }],
  [[{ x: 300, y: 0, width: 0, height: 1 }, 100, 50], { left: 99, top: 0, width: 1, height: 1 }],
  [[null, 100, 50], null],
])('a crop is rounded to whole pixels inside the picture: %j', (given, rect) => {
  expect(clampCropToPicture(...given)).toEqual(rect)
})
