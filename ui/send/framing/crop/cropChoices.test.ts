// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { artworkFromRecord } from '../../../../shared/artwork/artworkRecords'
import { createFakeBridge } from '../../../../shared/bridge/fake'
import { createDefaultMatSettings, getMatOpeningAspectRatio } from '../../../../shared/frameMatting'
import { installTestBridge } from '../../../bridge'
import { fitToAdjustment } from '../../importing/importFraming'
import { DEFAULT_FRAMING, FULL_CROP, cropPctForShape } from '../cropShapes'
import { readInitialMat } from '../mat/readInitialMat'
import { attachArtworkRecipe, cropPctToCropData, editableRecipeOf } from '../pictureRecipes'
import {
  initialCropChoices,
  chooseShapeAndSwitchMat,
  acceptDrawnCrop,
  resetCropKeepingShape,
  restoreEarlierCrop,
} from './cropChoices'

const landscape = 'landscape'
const hills = artworkFromRecord({ id: 7, source: 'met' })
const mat = { ...createDefaultMatSettings(), enabled: true, color: '#bcc8d6' }
const fresh = initialCropChoices({ image: hills, orientationMode: landscape }, null)

test('editing begins with the import’s adjustment, the earlier framing or the choices for the previous picture', () => {
  expect(fresh).toMatchObject({
    needsSavedMat: true,
    choices: { shape: 'fill', matSettings: { enabled: false } },
  })

  const staged = fitToAdjustment('blur')
  const opened = { image: hills, orientationMode: landscape, initialAdjustment: staged } as const
  expect(initialCropChoices(opened, null)).toMatchObject({
    needsSavedMat: false,
    choices: { shape: 'whole', background: 'blur' },
  })

  const drawn = {
    ...chooseShapeAndSwitchMat({ ...fresh.choices, matSettings: mat }, 'custom'),
    customPct: FULL_CROP,
  }
  const next = initialCropChoices(
    { image: artworkFromRecord({ id: 8 }), orientationMode: landscape },
    drawn,
  ).choices
  expect(next).toMatchObject({
    shape: 'fill',
    customPct: null,
    isDrawing: false,
    matSettings: { color: mat.color },
  })
})

test('a photo whose file contains a mat opens without another mat, and “On” offers the user’s usual one', async () => {
  const image = { ...artworkFromRecord({ id: 9, localPath: '/hills.jpg' }), pictureArea: FULL_CROP }
  const previous = { ...fresh.choices, matSettings: mat }
  expect(initialCropChoices({ image, orientationMode: landscape }, previous)).toMatchObject({
    needsSavedMat: true,
    choices: { matSettings: { enabled: false } },
  })
  const preferences = { presets: [{ id: 'a', name: 'Blue', settings: mat }], defaultPresetId: 'a' }
  installTestBridge(createFakeBridge({ settings: { get: () => ({ mat: preferences }) as never } }).bridge)
  expect(await readInitialMat(landscape)).toMatchObject({ enabled: true, color: mat.color })
  expect(await readInitialMat(landscape, image)).toMatchObject({ enabled: false, color: mat.color })
})

test('a framed picture opens with its earlier mat, shape and crop position', () => {
  const size = { width: 3000, height: 2000 }
  const framing = { zoom: 1.6, cx: 0.4, cy: 0.5 }
  const roomAspect = getMatOpeningAspectRatio(landscape, mat)
  const cropSelection = cropPctForShape('4:5', { ...size, roomAspect, framing })
  const image = attachArtworkRecipe(hills, { matSettings: mat, cropSelection })
  const { choices } = initialCropChoices({ image, orientationMode: landscape }, null)
  const restored = restoreEarlierCrop(choices, editableRecipeOf(image)!, size, landscape)
  expect(restored).toMatchObject({ shape: '4:5', matSettings: { enabled: true, color: mat.color } })
  expect(restored.framing.zoom).toBeCloseTo(1.6, 3)
  expect(editableRecipeOf({ ...image, localPath: '/hills.jpg' })).toBeNull()
})

test.each([
  ['without a mat', false],
  ['in a mat', true],
])('a picture that filled an upright TV also fills a landscape one: %s', (_, enabled) => {
  const size = { width: 3000, height: 2000 }
  const matSettings = { ...createDefaultMatSettings('portrait'), enabled }
  const roomAspect = getMatOpeningAspectRatio('portrait', enabled ? matSettings : null)
  const cropSelection = cropPctForShape('fill', { ...size, roomAspect })
  const image = attachArtworkRecipe(hills, { orientationMode: 'portrait', matSettings, cropSelection })
  const { choices } = initialCropChoices({ image, orientationMode: landscape }, null)
  expect(restoreEarlierCrop(choices, editableRecipeOf(image)!, size, landscape)).toMatchObject({
    shape: 'fill',
    framing: { zoom: expect.closeTo(1, 2) as number },
  })
})

test('leaving the shape “Fill” switches the mat on, and choosing it switches the mat off', () => {
  const whole = chooseShapeAndSwitchMat(fresh.choices, 'whole')
  expect(whole.matSettings.enabled).toBe(true)
  const onBlack = { ...whole, matSettings: { ...whole.matSettings, enabled: false } }
  expect(chooseShapeAndSwitchMat(onBlack, '1:1').matSettings.enabled).toBe(false)
  expect(chooseShapeAndSwitchMat(whole, 'fill').matSettings.enabled).toBe(false)
  const filledMat = { ...fresh.choices, matSettings: mat, framing: { zoom: 2, cx: 0.3, cy: 0.5 } }
  expect(chooseShapeAndSwitchMat(filledMat, 'fill')).toMatchObject({
    matSettings: { enabled: false },
    framing: { zoom: 2 },
  })
})

test('a drawn crop is kept while another shape is chosen, and without a drawing the whole picture is used', () => {
  const crop = { xPct: 0.1, yPct: 0.1, widthPct: 0.5, heightPct: 0.4 }
  const drawing = chooseShapeAndSwitchMat(fresh.choices, 'custom')
  expect(acceptDrawnCrop(drawing)).toMatchObject({ customPct: FULL_CROP, isDrawing: false })
  const drawn = acceptDrawnCrop({ ...drawing, drawn: crop })
  expect(drawn.customPct).toBe(crop)
  expect(chooseShapeAndSwitchMat(drawn, '1:1').customPct).toBe(crop)
  expect(resetCropKeepingShape(drawn)).toMatchObject({
    customPct: null,
    isDrawing: true,
    framing: DEFAULT_FRAMING,
  })
})

test('a crop in pixels never exceeds the picture', () => {
  const crop = { xPct: 0.3334, yPct: 0.9999, widthPct: 0.6667, heightPct: 0.0001 }
  expect(cropPctToCropData(crop, { width: 1000, height: 1000 })).toEqual({
    x: 333,
    y: 999,
    width: 667,
    height: 1,
  })
})
