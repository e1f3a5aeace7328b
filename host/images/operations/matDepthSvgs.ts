import type { MatBevel } from '../../../shared/frameMatting'

/**
 * The functions of this file draw the shadows and bevels of a mat as SVG documents, each in exactly the size of its
 * layer.
 */

const atLeastOne = (value: number) => Math.max(1, Math.round(value))

const halfShortSide = (width: number, height: number) => Math.floor(Math.min(width, height) / 2)

const svgDocument = (width: number, height: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${content}</svg>`

/**
 * Returns the width of a shadow or bevel along the layer's edges: at least 1 pixel, and at most half of the layer's
 * short side.
 */
const bandWithin = (band: number, width: number, height: number) =>
  Math.max(1, Math.min(Math.round(band), halfShortSide(width, height)))

const radiusWithin = (radius: number, width: number, height: number) =>
  Math.max(0, Math.min(Math.round(radius), halfShortSide(width, height)))

/** A Gaussian blur is invisible beyond three standard deviations. */
const BLUR_REACH = 3

const innerShadowBlur = (shadowSize: number) => atLeastOne(shadowSize * 0.6)
const innerShadowBand = (shadowSize: number) => Math.round(shadowSize * 1.7)

/**
 * The size in pixels of an inner shadow's corners. Between two corners, the shadow looks the same along the whole edge.
 */
export const innerShadowCornerSize = (shadowSize: number, radius: number) =>
  radius + innerShadowBand(shadowSize) + BLUR_REACH * innerShadowBlur(shadowSize)

const blurFilter = (deviation: number, reachPct: number) =>
  `<filter id="blur" x="-${reachPct}%" y="-${reachPct}%" width="${100 + 2 * reachPct}%" height="${100 + 2 * reachPct}%">` +
  `<feGaussianBlur stdDeviation="${deviation}"/></filter>`

/**
 * Draws a bevel as four trapezoids that meet in the corners, like a cut mat. The trapezoids aren't antialiased, because
 * antialiasing would leave gaps between them.
 */
export function buildMatBevelSvg(width: number, height: number, bevel: MatBevel): string {
  const w = atLeastOne(width)
  const h = atLeastOne(height)
  const b = bandWithin(bevel.width, w, h)
  const side = (color: string, points: string) =>
    `<polygon fill="${color}" points="${points}" shape-rendering="crispEdges"/>`
  return svgDocument(
    w,
    h,
    side(bevel.top, `0,0 ${w},0 ${w - b},${b} ${b},${b}`) +
      side(bevel.right, `${w},0 ${w},${h} ${w - b},${h - b} ${w - b},${b}`) +
      side(bevel.bottom, `0,${h} ${w},${h} ${w - b},${h - b} ${b},${h - b}`) +
      side(bevel.left, `0,0 0,${h} ${b},${h - b} ${b},${b}`),
  )
}

/**
 * Draws a stripe along each of the layer's four edges. The stripes are dark at the edge and fade inward. The corners,
 * where two stripes overlap, are darker.
 */
function edgeBands(width: number, height: number, band: number, opacity: number): string {
  const fade = (id: string, direction: string) =>
    `<linearGradient id="${id}" ${direction}>` +
    `<stop offset="0" stop-color="#000" stop-opacity="${opacity}"/>` +
    `<stop offset="1" stop-color="#000" stop-opacity="0"/></linearGradient>`
  const rect = (fill: string, x: number, y: number, w: number, h: number) =>
    `<rect x="${x}" y="${y}" width="${w}" height="${h}" fill="url(#${fill})"/>`
  return (
    '<defs>' +
    fade('down', 'x1="0" y1="0" x2="0" y2="1"') +
    fade('up', 'x1="0" y1="1" x2="0" y2="0"') +
    fade('right', 'x1="0" y1="0" x2="1" y2="0"') +
    fade('left', 'x1="1" y1="0" x2="0" y2="0"') +
    '</defs>' +
    rect('down', 0, 0, width, band) +
    rect('up', 0, height - band, width, band) +
    rect('right', 0, 0, band, height) +
    rect('left', width - band, 0, band, height)
  )
}

/** Draws the shadow of the TV's frame on the mat. */
export function buildFrameShadowSvg(
  width: number,
  height: number,
  shadowSize: number,
  opacity: number,
): string {
  const w = atLeastOne(width)
  const h = atLeastOne(height)
  return svgDocument(w, h, edgeBands(w, h, bandWithin(shadowSize, w, h), opacity))
}

/** Draws the soft shadow that the mat casts on the picture in an opening. */
export function buildInnerShadowSvg(
  width: number,
  height: number,
  shadowSize: number,
  opacity: number,
): string {
  const w = atLeastOne(width)
  const h = atLeastOne(height)
  const bands = edgeBands(w, h, bandWithin(innerShadowBand(shadowSize), w, h), opacity)
  return svgDocument(
    w,
    h,
    `<defs>${blurFilter(innerShadowBlur(shadowSize), 20)}</defs><g filter="url(#blur)">${bands}</g>`,
  )
}

const roundedRectPath = (x: number, y: number, width: number, height: number, r: number) =>
  `M${x + r},${y}H${x + width - r}A${r},${r} 0 0 1 ${x + width},${y + r}` +
  `V${y + height - r}A${r},${r} 0 0 1 ${x + width - r},${y + height}` +
  `H${x + r}A${r},${r} 0 0 1 ${x},${y + height - r}V${y + r}A${r},${r} 0 0 1 ${x + r},${y}Z`

/** Draws the bevel of an opening with rounded corners, as a ring. */
export function buildRoundedBevelSvg(width: number, height: number, bevel: MatBevel, radius: number): string {
  const w = atLeastOne(width)
  const h = atLeastOne(height)
  const b = bandWithin(bevel.width, w, h)
  const r = radiusWithin(radius, w, h)
  const ring =
    roundedRectPath(0, 0, w, h, r) + roundedRectPath(b, b, w - 2 * b, h - 2 * b, Math.max(0, r - b))
  const stop = (offset: number, color: string) => `<stop offset="${offset}" stop-color="${color}"/>`
  const light =
    '<linearGradient id="light" x1="0" y1="0" x2="1" y2="1">' +
    stop(0, bevel.top) +
    stop(0.5, bevel.left) +
    stop(0.5, bevel.right) +
    stop(1, bevel.bottom) +
    '</linearGradient>'
  return svgDocument(w, h, `<defs>${light}</defs><path fill="url(#light)" fill-rule="evenodd" d="${ring}"/>`)
}

/**
 * Draws the soft shadow that the mat casts on the picture in an opening with rounded corners. The shadow is clipped, so
 * that it doesn't cover the mat outside the corners.
 */
export function buildRoundedInnerShadowSvg(
  width: number,
  height: number,
  shadowSize: number,
  opacity: number,
  radius: number,
): string {
  const w = atLeastOne(width)
  const h = atLeastOne(height)
  const r = radiusWithin(radius, w, h)
  const band = bandWithin(innerShadowBand(shadowSize), w, h)
  const half = band / 2
  return svgDocument(
    w,
    h,
    `<defs><clipPath id="opening"><rect width="${w}" height="${h}" rx="${r}"/></clipPath>` +
      `${blurFilter(innerShadowBlur(shadowSize), 20)}</defs><g clip-path="url(#opening)">` +
      `<rect x="${-half}" y="${-half}" width="${w + band}" height="${h + band}" rx="${r + half}" fill="none" ` +
      `stroke="#000" stroke-opacity="${opacity}" stroke-width="${band * 2}" filter="url(#blur)"/></g>`,
  )
}

/** Draws a mask that gives a picture rounded corners. The picture stays visible where the mask is opaque. */
export function buildRoundedMaskSvg(width: number, height: number, radius: number): string {
  const w = atLeastOne(width)
  const h = atLeastOne(height)
  return svgDocument(
    w,
    h,
    `<rect width="${w}" height="${h}" rx="${radiusWithin(radius, w, h)}" fill="#fff"/>`,
  )
}

const dropShadowBlur = (shadowSize: number) => atLeastOne(shadowSize * 0.5)
const dropShadowFall = (shadowSize: number) => Math.round(shadowSize * 0.6)
const dropShadowPad = (shadowSize: number) =>
  Math.max(2, dropShadowFall(shadowSize) + 2 * dropShadowBlur(shadowSize))

export const dropShadowCornerSize = (shadowSize: number, radius: number) =>
  dropShadowPad(shadowSize) + dropShadowFall(shadowSize) + radius + BLUR_REACH * dropShadowBlur(shadowSize)

/**
 * Draws the shadow that a picture casts on the mat behind it. The light comes from the top, so the shadow lies a little
 * lower than the picture. On each side, the drawing is `pad` pixels larger than the picture.
 */
export function buildDropShadowSvg(
  openingWidth: number,
  openingHeight: number,
  shadowSize: number,
  opacity: number,
  radius = 0,
): { svg: string; pad: number } {
  const w = atLeastOne(openingWidth)
  const h = atLeastOne(openingHeight)
  const pad = dropShadowPad(shadowSize)
  const svg = svgDocument(
    w + 2 * pad,
    h + 2 * pad,
    `<defs>${blurFilter(dropShadowBlur(shadowSize), 50)}</defs>` +
      `<rect x="${pad}" y="${pad + dropShadowFall(shadowSize)}" width="${w}" height="${h}" rx="${Math.max(0, Math.round(radius))}" ` +
      `fill="#000" fill-opacity="${opacity}" filter="url(#blur)"/>`,
  )
  return { svg, pad }
}
