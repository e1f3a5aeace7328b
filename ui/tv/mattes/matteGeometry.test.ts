import { expect, test } from 'vitest'
import {
  getMatteGeometry,
  pictureAreaAcrossSlots,
  pictureRectInSlotIfSizeKnown,
  tvScreenAspect,
  slotSizeInPercent,
  type Rect,
} from './matteGeometry'

const rounded = (box: Rect | null) =>
  box && [box.x, box.y, box.width, box.height].map((value) => Math.round(value * 100) / 100 + 0)

function placed(type: string, width: number, height: number, portrait = false) {
  const geometry = getMatteGeometry(type, portrait)
  const aspect = tvScreenAspect(portrait)
  const area = pictureAreaAcrossSlots(geometry, { width, height }, aspect)
  return geometry.slots.map((slot) =>
    rounded(pictureRectInSlotIfSizeKnown(slot, area, { width, height }, aspect)),
  )
}

test('a picture covers its opening, and the parts outside are cut off', () => {
  expect(placed('modern', 4000, 3000)).toEqual([[0, -16.67, 100, 133.33]])
  expect(placed('panoramic', 3840, 2160)).toEqual([[0, -100, 100, 300]])
})

test('the openings of a triptych show one picture, and the matte covers the parts between them', () => {
  expect(placed('triptych', 3840, 2160)).toEqual([
    [0, 0, 355.56, 100],
    [-127.78, 0, 355.56, 100],
    [-255.56, 0, 355.56, 100],
  ])
})

test('the matte with three squares shows three parts of the picture, side by side or above each other', () => {
  expect(placed('squares', 3000, 2000)).toEqual([
    [0, 0, 150, 100],
    [-25, 0, 150, 100],
    [-50, 0, 150, 100],
  ])
  expect(placed('squares', 2000, 3000, true)).toEqual([
    [0, 0, 100, 150],
    [0, -25, 100, 150],
    [0, -50, 100, 150],
  ])
  const upright = getMatteGeometry('squares', true).slots
  expect(upright.map(({ x, y }) => [x, y])).toEqual([
    [34, 20],
    [34, 42],
    [34, 64],
  ])
  const { width, height } = slotSizeInPercent(upright[0]!, tvScreenAspect(true))
  expect([width, height].map((value) => value.toFixed(2))).toEqual(['28.44', '16.00'])
})

test('until its size is known, a picture fills the whole area, and squares stay empty', () => {
  const draw = (type: string) => {
    const geometry = getMatteGeometry(type)
    const area = pictureAreaAcrossSlots(geometry, null, tvScreenAspect(false))
    return rounded(pictureRectInSlotIfSizeKnown(geometry.slots[0]!, area, null, tvScreenAspect(false)))
  }
  expect(draw('modern')).toEqual([0, 0, 100, 100])
  expect(draw('squares')).toBeNull()
})

test('an unknown matte looks like the default one', () => {
  expect(getMatteGeometry(7)).toBe(getMatteGeometry('modern'))
  expect(getMatteGeometry('constructor', true)).toBe(getMatteGeometry('modern', true))
  expect(getMatteGeometry('none').matVisible).toBe(false)
})
