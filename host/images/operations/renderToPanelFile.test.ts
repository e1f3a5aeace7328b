/*
 * Renders pictures for the panel and measures where they lie in the result. The source is a plain
 * red photo of 1600 × 900 pixels, so the edges of the picture can be found by colour alone.
 * `render` produces the pixels, and `expectEdges` scans their middle row and middle column. The
 * expected positions come from the shared geometry functions or are written out as numbers. The
 * last test uses a transparent picture instead, and checks only the colour in the centre.
 */
import { existsSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import sharp from 'sharp'
import type { ArtworkRecipe, FrameRenderOptions, OrientationMode } from '../../../shared/frameMatting'
import {
  createDefaultMatSettings,
  getMatGeometry,
  pictureAreaInPanelFile,
  resolveCropPctToPixels,
} from '../../../shared/frameMatting'
import type { Color, Pixels } from '../testPictures'
import { createTestImageProcessor, isSimilarColor, readPixels, plainPicture } from '../testPictures'

// The time limit is long, because rendering pictures in the panel's size is slow on a busy machine.
vi.setConfig({ testTimeout: 60_000 })

const panel = { landscape: { width: 3840, height: 2160 }, portrait: { width: 2160, height: 3840 } }
const PAPER: Color = [0xf3, 0xef, 0xe6]
/**
 * The middle half of the width: columns 400 to 1199 of the 1600, in full height.
 */
const half = { xPct: 0.25, yPct: 0, widthPct: 0.5, heightPct: 1 }
const square = { x: 0, y: 0, width: 900, height: 900 }
const mat = (orientation: OrientationMode) => ({ ...createDefaultMatSettings(orientation), enabled: true })

async function render(options: FrameRenderOptions): Promise<Pixels> {
  const { pictures, put } = createTestImageProcessor()
  const photo = put('photo.jpg', await plainPicture(1600, 900).jpeg().toBuffer())
  const result = await readPixels(await pictures.renderForPanelAndDeleteSource(photo, options))
  expect(existsSync(photo)).toBe(false)
  return result
}

test.each<[string, OrientationMode, FrameRenderOptions]>([
  ['in a cut mat', 'landscape', { mat: mat('landscape'), background: 'black' }],
  ['in a cut mat', 'portrait', { mat: mat('portrait') }],
  ['cropped, floating', 'landscape', { mat: { ...mat('landscape'), type: 'shadowbox' }, cropData: square }],
  ['filling the panel', 'landscape', { background: 'black' }],
  ['cropped, filling the panel', 'portrait', { cropData: square }],
])('%s, %s: the picture lies where the preview shows it', async (_name, orientationMode, options) => {
  const result = await render({ ...options, orientationMode })
  const { width, height } = panel[orientationMode]
  expect([result.width, result.height]).toEqual([width, height])

  const aspect = options.cropData ? 1 : null
  const { opening, detail } = getMatGeometry(orientationMode, options.mat, aspect)
  // The bevel is drawn over the outer edge of the picture, so the visible red starts further
  // inside the opening by the bevel's width. Without a bevel, the picture reaches the edge of the
  // opening.
  const cut = detail?.bevel?.width ?? 0
  expectEdges(result, [
    opening.left + cut,
    opening.top + cut,
    opening.left + opening.width - cut,
    opening.top + opening.height - cut,
  ])
})

// The square is scaled to the panel's short side of 2160 pixels. On the long side, (3840 - 2160) /
// 2 = 840 pixels remain before it, so it ends at 3000.
test.each<[FrameRenderOptions, number[], Color]>([
  [{ orientationMode: 'portrait', background: 'black' }, [0, 840, 2160, 3000], [0, 0, 0]],
  [{ orientationMode: 'landscape', background: 'blur' }, [840, 0, 3000, 2160], [127, 33, 22]],
])('the whole crop is visible, in the middle of the panel: %j', async (options, edges, around) => {
  const result = await render({ ...options, cropData: square })
  // The blurred background is red too, with a red value of about 127. The default limit of 105
  // would count it as part of the picture, but 180 keeps it out.
  expectEdges(result, edges, 180)
  expect(isSimilarColor(result.at(10, 10), around)).toBe(true)
})

test.each<Omit<ArtworkRecipe, 'recipeVersion'>>([
  { orientationMode: 'landscape', mat: mat('landscape') },
  { orientationMode: 'portrait', mat: mat('portrait'), cropPct: half },
  { orientationMode: 'landscape', background: 'blur', cropPct: half },
])(
  'a recipe tells which part of its file shows the picture without its mat and shadows: %j',
  async (options) => {
    const cropData = resolveCropPctToPixels(options.cropPct, 1600, 900)
    const { width, height, at } = await render({ ...options, cropData })
    const area = pictureAreaInPanelFile({ recipeVersion: 1, ...options }, { width: 1600, height: 900 })!
    const [left, top] = [Math.round(area.xPct * width), Math.round(area.yPct * height)]
    const [x, y] = [width / 2, height / 2]
    // Takes one pixel just inside each edge. The right and bottom positions mirror the left and
    // top ones, which works because the picture lies in the middle of the panel.
    const edges = [at(left + 3, y), at(width - left - 3, y), at(x, top + 3), at(x, height - top - 3)]
    expect(edges.map((color) => isSimilarColor(color, at(x, y)))).toEqual([true, true, true, true])
    // The picture ends just outside this part. Without this check, a part that is much too small would also pass.
    expect(isSimilarColor(at(left - 50, y), at(x, y))).toBe(false)
  },
)

/**
 * Checks where the red picture lies on the panel. `edges` are the expected positions of its left, top, right and bottom
 * edge, in pixels.
 */
function expectEdges({ width, height, at }: Pixels, edges: number[], leastRed = 105) {
  // A high red value isn't enough, because paper has 243. Its blue value is only 13 lower, though,
  // so the second condition rules it out. The low default limit still accepts red that a shadow
  // has darkened.
  const isRed = ([r, , b]: Color) => r > leastRed && r - b > 60
  const row = Array.from({ length: width }, (_, x) => isRed(at(x, height / 2)))
  const column = Array.from({ length: height }, (_, y) => isRed(at(width / 2, y)))
  // The right and bottom edges are the position after the last red pixel: if that is 2999, the
  // edge is 3000. If nothing is red, the result is -1 and 0, so the check of the right edge fails.
  const found = [
    row.indexOf(true),
    column.indexOf(true),
    row.lastIndexOf(true) + 1,
    column.lastIndexOf(true) + 1,
  ]
  // Allows a small difference, because the encoder mixes the colours of neighbouring pixels.
  expect(found.map((edge, i) => Math.abs(edge - edges[i]!) <= 3)).toEqual([true, true, true, true])
}

test.each<[string, FrameRenderOptions]>([
  ['filling the panel', {}],
  ['in a mat of another colour', { mat: { ...mat('landscape'), color: '#2060a0' } }],
  ['whole, on black', { cropData: square, background: 'black' }],
  ['whole, on its own blur', { cropData: square, background: 'blur' }],
])('Transparent parts look like paper: %s', async (_name, options) => {
  const { pictures, put } = createTestImageProcessor()
  const glass = sharp({ create: { width: 1600, height: 900, channels: 4, background: '#0000' } })
  const photo = put('glass.png', await glass.png().toBuffer())
  const { at } = await readPixels(await pictures.renderForPanelAndDeleteSource(photo, options))
  // The centre lies inside the picture in each case, even in the square that covers columns 840 to
  // 2999. The mat is blue and one background is black, so neither could pass for paper if it
  // showed through.
  expect(isSimilarColor(at(1920, 1080), PAPER)).toBe(true)
})
