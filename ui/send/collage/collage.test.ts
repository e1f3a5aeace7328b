// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { DEFAULT_COLLAGE_SETTINGS } from '../../../shared/collageLayouts'
import { collageRenderErrorMessage } from './collagePictures'
import { emptySlots, fillSlots, spreadSpanPhoto, type CollageSlot } from './collageSlots'
import { centreCropBox, cropBoxFromPct, fitCropBox } from '../framing/cropBox'
import { isImageFileDrag, isImportableImage } from '../importing/droppedImages'

const photo = (id: string): CollageSlot => ({
  image: { id },
  cropPct: null,
  imageSize: { width: 300, height: 200 },
})

test('another template takes the photos in their order and leaves no gap between them', () => {
  const tall = { ...photo('b'), cropPct: { xPct: 0, yPct: 0, widthPct: 1, heightPct: 1 } }
  const slots = fillSlots([photo('a'), null, tall, null], 3, () => 1)
  expect(slots.map((slot) => slot?.image.id)).toEqual(['a', 'b', undefined])
  expect(slots[1]?.cropPct).toMatchObject({ widthPct: 2 / 3, heightPct: 1 })
  expect(fillSlots(slots, 1, () => 1)).toHaveLength(1)
})

test('a spread photo shows another part of itself in each place', () => {
  const cropPct = { xPct: 0, yPct: 0, widthPct: 1, heightPct: 1 }
  const settings = { ...DEFAULT_COLLAGE_SETTINGS, span: { cropPct } }
  const spread = spreadSpanPhoto([null, photo('a')], settings, 'landscape')
  expect(spread.length).toBeGreaterThan(1)
  expect(spread.every((slot) => slot?.image.id === 'a')).toBe(true)
  expect(spread[0]?.cropPct).not.toEqual(spread[1]?.cropPct)
  expect(spreadSpanPhoto(emptySlots(2), settings, 'landscape')).toEqual([null, null])
})

test('a crop box keeps its shape inside the picture', () => {
  const state = { imageSize: { width: 400, height: 300 } }
  const wide = { xPct: 0, yPct: 0, widthPct: 1.5, heightPct: 1 }
  expect(cropBoxFromPct(state, wide, 2)).toEqual({ width: 400, height: 200 })
  expect(cropBoxFromPct(state, { ...wide, widthPct: 0.5 }, 0.5)).toEqual({ width: 150, height: 300 })
  expect(cropBoxFromPct(state, null, 2)).toEqual(fitCropBox(state, 2))
  expect(fitCropBox(state, null)).toBeNull()
  const zoomed = { ...state, visibleArea: { left: 100, top: 50, width: 200, height: 150 } }
  expect(centreCropBox({ ...zoomed, coordinates: { width: 100, height: 100 } })).toEqual({
    left: 150,
    top: 75,
  })
})

test.each([
  ['a picture file', [{ kind: 'file', type: 'image/png' }], ['Files', 'text/uri-list'], true],
  ['a file that keeps its type to itself', [], ['Files'], true],
  ['a link', [{ kind: 'string', type: 'text/uri-list' }], ['text/uri-list', 'text/plain'], false],
  ['a picture of a web page', [], ['Files', 'text/uri-list'], false],
])('%s being dragged', (_, items, types, isImage) => {
  expect(isImageFileDrag({ items, types } as never)).toBe(isImage)
})

test('only pictures that can be opened are taken', () => {
  expect(['a.b.JPG', 'sea.heic', 'notes.txt', 'jpg.exe'].filter(isImportableImage)).toEqual([
    'a.b.JPG',
    'sea.heic',
  ])
})

test('a host without the renderer is told apart from a failed render', () => {
  const bridge =
    "Error invoking remote method 'image.renderCollage': Error: No handler for image.renderCollage"
  expect(collageRenderErrorMessage(new Error(bridge))).toMatch(/^Restart Orvella/)
  expect(collageRenderErrorMessage(new Error('Disk full'))).toBe('Disk full')
  expect(collageRenderErrorMessage(undefined)).toBe('Failed to render collage')
})
