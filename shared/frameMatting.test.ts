/*
 * Checks the mat, crop and recipe calculations against fixed numbers and hashes, by calling them
 * as pure functions. The cases follow a picture's path: settings and crops are normalized,
 * combined into a recipe, hashed into a key, and turned into pixel positions on the panel. The
 * sample crop and mats below are shared between the groups, so changing one of them changes
 * expected keys and positions in several places.
 */
import { describe, expect, it } from 'vitest'
import {
  buildArtworkRecipe,
  buildArtworkVariantKey,
  buildMatVariantKey,
  computeCoverCropPct,
  createDefaultMatSettings,
  getLinkedBorderPct,
  getMatGeometry,
  normalizeHexColor,
  normalizeMatSettings,
  resolveCropPctToPixels,
  resolveInitialMatSettings,
  scaleMatDetail,
  shiftColor,
} from './frameMatting'

const crop = (xPct: number, yPct: number, widthPct: number, heightPct: number) => ({
  xPct,
  yPct,
  widthPct,
  heightPct,
})
const banner = crop(0, 0.125, 1, 0.75)
/**
 * The mat is switched on explicitly, because recipes and keys leave out a mat that is disabled.
 */
const landscapeMat = { ...createDefaultMatSettings('landscape'), enabled: true }
const portraitMat = { ...createDefaultMatSettings('portrait'), enabled: true }

describe('keys that collections store', () => {
  it.each([
    ['frame-mat:7d26cefc', { matSettings: landscapeMat }],
    ['frame-mat:99ce6cf2', { matSettings: landscapeMat, cropSelection: banner }],
    ['frame-mat:a637c208', { orientationMode: 'portrait', matSettings: portraitMat }],
    ['orvella:c9006874', { cropSelection: banner }],
    ['orvella:78f6634b', { orientationMode: 'portrait', cropSelection: banner, background: 'blur' }],
    ['orvella:5c6478f0', { cropSelection: computeCoverCropPct(1080, 3000, 3840, 2160) }],
  ] as const)('stay as they were: %s', (key, made) => {
    // The hash covers the JSON text, so even another order of fields in the recipe breaks these
    // keys. The last crop has a `yPct` of about 0.39875, halfway between two values with four
    // decimals, so it also notices another way of rounding.
    expect(buildArtworkVariantKey(buildArtworkRecipe(made))).toBe(key)
  })

  it('depend only on the mat, the orientation and the rounded crop', () => {
    // The unknown field, the spaces and the capitals must vanish before hashing, and the crop's
    // 0.00001 and 0.12501 must become 0 and 0.125. The key is then that of `banner` with the plain
    // mat.
    const extended = { preset: 'Oak', ...landscapeMat, color: ' #F3EFE6 ' }
    expect(buildMatVariantKey('landscape', extended, crop(0.00001, 0.12501, 1, 0.75))).toBe(
      'frame-mat:99ce6cf2',
    )
    expect(buildMatVariantKey('landscape', { ...landscapeMat, enabled: false })).toBeNull()
    expect(buildArtworkVariantKey(null)).toBeNull()
  })
})

describe('recipes', () => {
  it.each([
    ['neither crop nor mat', { background: 'blur' }, null],
    ['a mat drops the background', { matSettings: landscapeMat, background: 'blur' }, { mat: landscapeMat }],
    ['an unknown background', { cropSelection: banner, background: 'red' }, { cropPct: banner }],
    ['a crop past the edge', { cropSelection: crop(0.9, 0, 0.5, 1) }, { cropPct: crop(0.9, 0, 0.1, 1) }],
    ['an unusable crop', { cropSelection: crop(0, 0, 0, 1) }, null],
  ])('are made for: %s', (_name, made, expected) => {
    const recipe = buildArtworkRecipe(made)
    // A null expectation stays null. Otherwise, the table lists only the fields that differ
    // between cases. The crop past the edge keeps 1 - 0.9 = 0.1 of the width.
    expect(recipe).toEqual(expected && { recipeVersion: 1, orientationMode: 'landscape', ...expected })
  })
})

describe('mats', () => {
  it.each([
    ['#ABC', '#aabbcc'],
    [' #F3EFE6 ', '#f3efe6'],
    ['red', null],
    [0x123456, null],
  ])('reads the colour %j', (color, expected) => {
    expect(normalizeHexColor(color, null)).toBe(expected)
  })

  it('mixes colours toward white and black', () => {
    // 0x80 is 128, and halfway to 255 is 191.5, which rounds up to 192 (c0).
    expect([shiftColor('#808080', 0.5), shiftColor('#808080', -1)]).toEqual(['#c0c0c0', '#000000'])
  })

  it('replaces invalid stored values by valid ones', () => {
    const stored = { type: 'oval', topPct: 60, rightPct: -3, bottomPct: '12.5 %', leftPct: '', linked: null }
    // Borders are limited to 0..45, and an empty text counts as missing instead of as 0. The
    // strict comparison also rejects additional fields, even undefined ones.
    expect(normalizeMatSettings(stored)).toStrictEqual({
      enabled: false,
      type: 'bevel',
      color: '#f3efe6',
      topPct: 45,
      rightPct: 0,
      bottomPct: 12.5,
      leftPct: 10,
      linked: false,
    })
  })

  it('a linked border has the same width on every side', () => {
    // The percentages differ because they refer to different sides: 10 % of 2160 and 5.625 % of
    // 3840 are both 216 pixels.
    expect(landscapeMat).toMatchObject({ topPct: 10, rightPct: 5.625, bottomPct: 10, leftPct: 5.625 })
    expect(getLinkedBorderPct(portraitMat, 'portrait')).toBe(10)
  })

  it('a new picture starts with the starred preset, otherwise with the last mat switched off', () => {
    // The preset has no `enabled`, so the `true` expected below must come from the function
    // itself.
    const { enabled: _enabled, ...settings } = { ...landscapeMat, color: '#2d2d2c' }
    const preferences = {
      presets: [{ id: 'oak', name: 'Oak', settings }],
      lastUsedSettings: { ...landscapeMat, topPct: 3 },
    }
    expect(resolveInitialMatSettings({ ...preferences, defaultPresetId: 'oak' })).toEqual({
      ...settings,
      enabled: true,
    })
    // An id without a preset falls back to the last settings, which come back disabled although
    // they were stored as enabled.
    expect(resolveInitialMatSettings({ ...preferences, defaultPresetId: 'gone' })).toMatchObject({
      topPct: 3,
      enabled: false,
    })
    expect(resolveInitialMatSettings(null, 'portrait')).toEqual({ ...portraitMat, enabled: false })
  })
})

describe('crops in pixels', () => {
  it.each([
    [banner, { x: 0, y: 375, width: 4000, height: 2250 }],
    [crop(0.99999, 0, 1, 0.0001), { x: 3999, y: 0, width: 1, height: 1 }],
    [{ ...banner, xPct: 'left' }, null],
  ])('are computed for %j', (given, expected) => {
    // The width 4000.9 counts as 4000. In the second case, the crop starts at the right edge and
    // its size rounds to 0, so it is moved to column 3999 and widened to one pixel.
    expect(resolveCropPctToPixels(given, 4000.9, 3000)).toEqual(expected)
  })
})

describe('the opening', () => {
  const wide = { ...landscapeMat, topPct: 45, rightPct: 45, bottomPct: 45, leftPct: 45 }

  it.each([
    ['off', 'landscape', {}, 1, [0, 0, 3840, 2160]],
    ['default', 'landscape', landscapeMat, null, [216, 216, 3408, 1728]],
    ['default', 'portrait', portraitMat, null, [216, 216, 1728, 3408]],
    ['a square picture', 'landscape', landscapeMat, 1, [1056, 216, 1728, 1728]],
    [
      'a picture with nearly the shape of the area inside the mat',
      'landscape',
      landscapeMat,
      2,
      [216, 216, 3408, 1728],
    ],
    ['widest borders', 'landscape', wide, null, [1728, 972, 384, 216]],
  ] as const)('has the right position: %s, %s', (_name, orientation, mat, aspect, expected) => {
    // The square picture gets the full height of 1728 and is centred: 216 + (3408 - 1728) / 2 =
    // 1056. The area inside the mat has a ratio of about 1.97, so a picture with ratio 2 fills it
    // completely instead of leaving thin strips.
    const { left, top, width, height } = getMatGeometry(orientation, mat, aspect).opening
    expect([left, top, width, height]).toEqual(expected)
  })

  it('has depth effects that are at least a pixel wide in the smallest preview', () => {
    const { detail } = getMatGeometry('landscape', landscapeMat)
    // The scale is 1/40, at which a detail of 20 pixels would shrink to half a pixel without the
    // minimum.
    expect(scaleMatDetail(detail!, 96 / 3840).bevel!.width).toBe(1)
  })
})
