import { expect, test } from 'vitest'
import sharp from 'sharp'
import type { OverlayOptions } from 'sharp'
import { drawEdgeLayerAsStrips } from './edgeLayers'
import { buildClippedDropShadow } from './matDepthLayers'
import {
  buildDropShadowSvg,
  buildFrameShadowSvg,
  buildInnerShadowSvg,
  buildMatBevelSvg,
  buildRoundedInnerShadowSvg,
  innerShadowCornerSize,
} from './matDepthSvgs'

const canvas = { width: 400, height: 300 }
const bevel = { width: 7, top: '#111111', right: '#555555', bottom: '#eeeeee', left: '#333333' }

const onPaper = (layers: OverlayOptions[]) =>
  sharp({ create: { ...canvas, channels: 3, background: '#f3efe6' } })
    .composite(layers)
    .raw()
    .toBuffer()

const mostDifferent = (a: Buffer, b: Buffer) =>
  a.reduce((most, value, i) => Math.max(most, Math.abs(value - b[i]!)), 0)

test.each([
  ['bevel', 7, (w: number, h: number) => buildMatBevelSvg(w, h, bevel)],
  ['frame shadow', 30, (w: number, h: number) => buildFrameShadowSvg(w, h, 30, 0.5)],
  ['inner shadow', innerShadowCornerSize(8, 0), (w: number, h: number) => buildInnerShadowSvg(w, h, 8, 0.5)],
  [
    'rounded inner shadow',
    innerShadowCornerSize(8, 40),
    (w: number, h: number) => buildRoundedInnerShadowSvg(w, h, 8, 0.5, 40),
  ],
])(
  'a %s that is stretched from a small drawing looks like one drawn in full size',
  async (_name, cornerSize, toSvg) => {
    const place = { left: 20, top: 10, width: 340, height: 250 }
    const stretched = await onPaper(await drawEdgeLayerAsStrips(sharp, { toSvg, place, cornerSize }, canvas))
    const whole = await onPaper([
      { input: Buffer.from(toSvg(place.width, place.height)), left: place.left, top: place.top },
    ])
    expect(mostDifferent(stretched, whole)).toBeLessThanOrEqual(1)
  },
)

test.each([0, 30])(
  'the shadow of a floating picture is cut off at the canvas (corner radius %i)',
  async (radius) => {
    const shadow = { size: 20, opacity: 0.5 }
    const cell = { left: 12, top: 100, width: 300, height: 180 }
    const clipped = await buildClippedDropShadow(sharp, cell, shadow, canvas, radius)

    const { svg, pad } = buildDropShadowSvg(cell.width, cell.height, shadow.size, shadow.opacity, radius)
    const beyond = {
      left: pad - cell.left,
      top: 0,
      width: canvas.width,
      height: canvas.height - cell.top + pad,
    }
    const whole = await sharp(Buffer.from(svg))
      .extend({ top: 0, bottom: canvas.height, left: 0, right: canvas.width, background: '#0000' })
      .toBuffer()
    const cut = await sharp(whole).extract(beyond).toBuffer()
    const picture = {
      input: { create: { width: 300, height: 180, channels: 3, background: 'red' } },
      left: 12,
      top: 100,
    } as const
    expect(
      mostDifferent(
        await onPaper([...clipped, picture]),
        await onPaper([{ input: cut, left: 0, top: 100 - pad }, picture]),
      ),
    ).toBeLessThanOrEqual(1)
  },
)
