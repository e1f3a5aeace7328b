/*
 * Checks which part of a photo is uploaded and at what size, and how panning and zooming move the
 * visible part. Positions are compared through `framingRect`, in pixels of the photo, so the tests
 * don't depend on how a framing stores them.
 */
import { expect, test } from 'vitest'
import { DEFAULT_FRAMING, framingRect } from '../../send/framing/cropShapes'
import { computeUploadCrop, panFraming, zoomFramingAt } from './framingGeometry'

const wide = 16 / 9
const upright = 9 / 16

// For the wide band, 4000 / (16 / 9) = 2250 rows remain, centred at (3000 - 2250) / 2 = 375, and
// the longer side shrinks to 1536. Small photos aren't enlarged, and no side falls below one
// pixel.
test.each([
  [
    'a wide band of a photo',
    4000,
    3000,
    wide,
    { sx: 0, sy: 375, sw: 4000, sh: 2250, width: 1536, height: 864 },
  ],
  [
    'an upright column',
    4000,
    3000,
    upright,
    { sx: 1156, sy: 0, sw: 1688, sh: 3000, width: 864, height: 1536 },
  ],
  ['a whole small photo', 1200, 900, null, { sx: 0, sy: 0, sw: 1200, sh: 900, width: 1200, height: 900 }],
  ['a whole large photo', 3000, 2000, null, { sx: 0, sy: 0, sw: 3000, sh: 2000, width: 1536, height: 1024 }],
  ['a single pixel', 1, 1, wide, { sx: 0, sy: 0, sw: 1, sh: 1, width: 1, height: 1 }],
])('the upload contains %s', (_, width, height, aspectRatio, crop) => {
  expect(computeUploadCrop(width, height, aspectRatio, DEFAULT_FRAMING, 1536)).toEqual(crop)
})

const photo = { width: 4000, height: 3000 }

test("panning moves the photo with the pointer and stops at the photo's edge", () => {
  // At zoom 1 the band fills the photo's whole width and couldn't move sideways. Zoom 2 leaves
  // room in both directions.
  const near = zoomFramingAt(photo, wide, DEFAULT_FRAMING, 2)
  const before = framingRect(4000, 3000, wide, near)!
  const moved = framingRect(4000, 3000, wide, panFraming(photo, wide, near, 0.1, -0.1))!
  expect(moved.x).toBeCloseTo(before.x - 0.1 * before.width)
  expect(moved.y).toBeCloseTo(before.y + 0.1 * before.height)
  // A pan of nine slot widths and heights goes far past the corner and must end exactly there.
  expect(framingRect(4000, 3000, wide, panFraming(photo, wide, near, 9, 9))).toMatchObject({ x: 0, y: 0 })
})

test('zooming keeps the point under the pointer in place and stays between 1 and 6', () => {
  const point = { x: 0.25, y: 0.7 }
  // Gives the pixel of the photo that lies under `point`. For the default framing this is x = 1000
  // and y = 375 + 0.7 * 2250 = 1950.
  const under = (framing: typeof DEFAULT_FRAMING) => {
    const { x, y, width, height } = framingRect(4000, 3000, wide, framing)!
    return [x + point.x * width, y + point.y * height]
  }
  const near = zoomFramingAt(photo, wide, DEFAULT_FRAMING, 3, point)
  expect(under(near)[0]).toBeCloseTo(under(DEFAULT_FRAMING)[0]!)
  expect(under(near)[1]).toBeCloseTo(under(DEFAULT_FRAMING)[1]!)
  // Starting from zoom 3, these factors would give 300 and 0.003, so both limits are reached.
  expect(zoomFramingAt(photo, wide, near, 100).zoom).toBe(6)
  expect(zoomFramingAt(photo, wide, near, 0.001).zoom).toBe(1)
})
