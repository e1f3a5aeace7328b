import { expect, test } from 'vitest'
import { createDefaultMatSettings, getTargetDimensions } from '../../../shared/frameMatting'
import {
  recipeFromAdjustment,
  adaptAdjustmentToOrientation,
  type ImageAdjustment,
  resolveAdjustment,
} from './adjustment'
import { stagedAdjustment, fitToAdjustment } from '../importing/importFraming'
import { checkImageFit } from '../importing/photoSizeCheck'
import {
  DEFAULT_FRAMING,
  FULL_CROP,
  exactCoverCrop,
  constrainFraming,
  cropPctForShape,
  framingRect,
  inferShapeFromCrop,
  type CropShape,
} from './cropShapes'
import { estimateOutputSharpness, artSizeOnPanel } from './outputSharpness'

const wide = 16 / 9
const mat = { ...createDefaultMatSettings(), enabled: true }

test.each([
  ['by default, the largest in the middle', DEFAULT_FRAMING, { x: 0, y: 375, width: 4000, height: 2250 }],
  ['moved inside at the edge', { zoom: 2, cx: 0, cy: 0.5 }, { x: 0, y: 937.5, width: 2000, height: 1125 }],
  ['no zoom', { zoom: 0, cx: 0.5, cy: 0.5 }, { width: 4000 }],
  ['too small a zoom', { zoom: 0.5, cx: 0.5, cy: 0.5 }, { width: 4000 }],
  ['too large a zoom', { zoom: 8, cx: 0.5, cy: 0.5 }, { width: 4000 / 6 }],
  ['an invalid centre', { zoom: 6, cx: NaN, cy: undefined }, { x: 2000 - 2000 / 6, y: 1500 - 1125 / 6 }],
  ['a centre of null', { zoom: 6, cx: null as never, cy: 0.5 }, { x: 0 }],
])('a crop of a photo: %s', (_, framing, rect) => {
  const found = framingRect(4000, 3000, wide, framing)!
  for (const [side, value] of Object.entries(rect)) expect(found[side as 'x']).toBeCloseTo(value, 6)
})

test('a crop can’t be moved beyond the edge of the picture', () => {
  expect(constrainFraming(4000, 3000, wide, { zoom: 2, cx: -3, cy: 0.5 })).toEqual({
    zoom: 2,
    cx: 0.25,
    cy: 0.5,
  })
  const unknown = { zoom: 9, cx: 7, cy: 7 }
  expect(constrainFraming(0, 0, wide, unknown)).toBe(unknown)
})

test.each<[string, CropShape, number, number]>([
  ['a portrait crop', '4:5', wide, 2.5],
  ['a square crop', '1:1', wide, 1],
  ['a square crop in a square mat, which fills it', 'fill', 1, 1.5],
  ['a crop of the screen', 'fill', wide, 6],
])('shape, zoom and position are restored from %s', (_, shape, roomAspect, zoom) => {
  const size = { width: 3000, height: 2000, roomAspect }
  const framing = constrainFraming(3000, 2000, shape === '4:5' ? 0.8 : roomAspect, { zoom, cx: 0.6, cy: 0.4 })
  const crop = cropPctForShape(shape, { ...size, framing })
  const found = inferShapeFromCrop(crop, size)!
  expect(found.shape).toBe(shape)
  expect(found.framing.zoom).toBeCloseTo(zoom, 9)
  expect(cropPctForShape(found.shape, { ...size, ...found })).toEqual(crop)
})

test.each([
  ['an uncropped picture with the screen’s aspect ratio has the shape “Fill”', FULL_CROP, 1920, 1085, 'fill'],
  ['any other uncropped picture has the shape “Whole”', null, 1200, 800, 'whole'],
  [
    'a crop with an unusual aspect ratio has the shape “Custom”',
    { xPct: 0, yPct: 0.1, widthPct: 1, heightPct: 0.5 },
    1900,
    2000,
    'custom',
  ],
])('%s', (_, crop, width, height, shape) => {
  const found = inferShapeFromCrop(crop, { width, height, roomAspect: wide })
  expect(found).toEqual({ shape, framing: DEFAULT_FRAMING, customPct: shape === 'custom' ? crop : null })
})

test('the centred crop has exactly the wanted aspect ratio', () => {
  expect(exactCoverCrop(1600, 900, wide)).toEqual(FULL_CROP)
  expect(exactCoverCrop(0, 900, wide)).toEqual(FULL_CROP)
  expect(exactCoverCrop(16001, 9000, wide).widthPct).toBeLessThan(1)
})

test('a photo that fills the screen has no background, also if one was chosen before', () => {
  const filling: ImageAdjustment = { ...fitToAdjustment('fill'), background: 'blur' }
  expect(resolveAdjustment(filling)).toMatchObject({ background: null, framed: false, matOn: false })
  expect(recipeFromAdjustment(filling)).not.toHaveProperty('background')

  const whole = { ...fitToAdjustment('black'), background: 'pink' as never }
  expect(resolveAdjustment(whole)).toMatchObject({ background: null, framed: true })
  expect(recipeFromAdjustment(whole, 'portrait')).toMatchObject({
    background: 'black',
    orientationMode: 'portrait',
  })
  expect(recipeFromAdjustment(fitToAdjustment('mat', null, mat))).toMatchObject({ mat: { enabled: true } })
})

test('a photo keeps its own adjustment in an import, with a new crop for a screen of another orientation', () => {
  const size = { width: 3000, height: 2000 }
  const framing = { zoom: 2, cx: 0.5, cy: 0.5 }
  const edit: ImageAdjustment = {
    ...fitToAdjustment('fill'),
    framing,
    cropPct: cropPctForShape('fill', { ...size, roomAspect: wide, framing })!,
    orientationMode: 'landscape',
  }
  const choices = { edits: { a: edit }, fit: 'mat', coverCrops: {}, matSettings: mat } as const
  expect(stagedAdjustment('a', choices)).toBe(edit)
  expect(stagedAdjustment('b', choices).matSettings.enabled).toBe(true)

  const cropPct = adaptAdjustmentToOrientation(edit, 'portrait', size).cropPct!
  expect((cropPct.widthPct * 3000) / (cropPct.heightPct * 2000)).toBeCloseTo(9 / 16, 9)
  expect(adaptAdjustmentToOrientation(edit, 'landscape', size).cropPct).toBe(edit.cropPct)
})

test('a linked mat has equally wide borders on screens of both orientations', () => {
  const made = { ...fitToAdjustment('mat', null, mat), orientationMode: 'landscape' as const }
  const size = { width: 3000, height: 2000 }
  expect(adaptAdjustmentToOrientation(made, 'portrait', size).matSettings).toEqual({
    ...createDefaultMatSettings('portrait'),
    enabled: true,
  })
  const unequal = { ...made, matSettings: { ...mat, linked: false } }
  expect(adaptAdjustmentToOrientation(unequal, 'portrait', size).matSettings).toEqual(unequal.matSettings)
})

test.each([
  [3840, 2160, 'landscape', 'ready', undefined],
  [1400, 788, 'landscape', 'too_small', /^Too small to upscale cleanly\./],
  [3000, 3000, 'landscape', 'needs_crop', undefined],
  [1600, 1600, 'landscape', 'too_small', /^Too small after crop\./],
  [1080, 1920, 'portrait', 'ready', undefined],
  [0, 1080, 'landscape', 'error', /^We couldn't read this image\.$/],
  [1920, 'tall', 'landscape', 'error', /./],
] as const)('a photo of %s × %s on a %s screen: %s', (width, height, orientation, status, reason) => {
  const review = checkImageFit(width, height, getTargetDimensions(orientation))
  expect(review.status).toBe(status)
  expect(review.reason ?? '').toMatch(reason ?? /^$/)
})

test.each([
  [2560, 'sharp'],
  [2559, 'soft'],
  [3840 / 2.25, 'soft'],
  [1000, 'grainy'],
])('a photo %s px wide looks %s across the screen', (width, level) => {
  const opening = artSizeOnPanel('landscape', null, null)
  expect(estimateOutputSharpness(FULL_CROP, width, 9999, opening)?.level).toBe(level)
})

test('the sharpness depends on the size of the mat’s opening', () => {
  expect(artSizeOnPanel('landscape', null, 1)).toEqual({ width: 2160, height: 2160 })
  expect(artSizeOnPanel('landscape', mat, 1).width).toBeLessThan(2160)
  expect(artSizeOnPanel('landscape', mat, null).width).toBeGreaterThan(2160)
  expect(estimateOutputSharpness(FULL_CROP, 0, 10, { width: 1, height: 1 })).toBeNull()
})
