import type { OverlayOptions, Raw, Sharp } from 'sharp'
import type { MatBevel, MatDetail, MatShadow, Rect, Size } from '../../shared/frameMatting'
import { layEdges } from './edgeLayers'
import type { ImageLibrary } from './imageLibraryService'
import {
  buildDropShadowSvg,
  buildEdgeShadowSvg,
  buildInnerShadowSvg,
  buildMatBevelSvg,
  buildRoundedBevelSvg,
  buildRoundedInnerShadowSvg,
  buildRoundedMaskSvg,
  dropShadowReach,
  innerShadowReach,
} from './svgLayers'

/** Pixels on their way to the next step. */
export interface RawPicture {
  input: Buffer
  raw: Raw
}

export async function toRaw(picture: Sharp): Promise<RawPicture> {
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true })
  return { input: data, raw: info }
}

/** Where an opening lies, and the shape of its corners. */
export interface Opening {
  place: Rect
  radius: number
  canvas: Size
}

/** One opening of a mat from bottom to top: the picture's shadow, the picture, the mat's shadow on it, the cut. */
export async function layOpening(
  library: ImageLibrary,
  opening: Opening,
  art: RawPicture,
  { openingShadow, innerShadow, bevel }: Partial<MatDetail> = {},
): Promise<OverlayOptions[]> {
  const { place, canvas, radius } = opening
  const layers = await Promise.all([
    openingShadow && buildClippedDropShadow(library, place, openingShadow, canvas, radius),
    layArt(library, opening, art),
    innerShadow && layInnerShadow(library, opening, innerShadow),
    bevel && layBevel(library, opening, bevel),
  ])
  return layers.flatMap((layer) => layer ?? [])
}

/** The frame's shadow, over everything. */
export const layFrameShadow = (library: ImageLibrary, canvas: Size, { size, opacity }: MatShadow) =>
  layEdges(
    library,
    {
      draw: (width, height) => buildEdgeShadowSvg(width, height, size, opacity),
      place: { left: 0, top: 0, ...canvas },
      reach: Math.ceil(size),
    },
    canvas,
  )

/** The shadow that a floating picture casts. Nothing of it lies outside the canvas, where it couldn't be laid. */
export function buildClippedDropShadow(
  library: ImageLibrary,
  cell: Rect,
  { size, opacity }: MatShadow,
  target: Size,
  radius = 0,
): Promise<OverlayOptions[]> {
  const { pad } = buildDropShadowSvg(cell.width, cell.height, size, opacity, radius)
  return layEdges(
    library,
    {
      draw: (width, height) =>
        buildDropShadowSvg(width - 2 * pad, height - 2 * pad, size, opacity, radius).svg,
      place: {
        left: cell.left - pad,
        top: cell.top - pad,
        width: cell.width + 2 * pad,
        height: cell.height + 2 * pad,
      },
      reach: dropShadowReach(size, radius),
    },
    target,
  )
}

async function layArt(
  library: ImageLibrary,
  { place: { left, top, width, height }, radius }: Opening,
  art: RawPicture,
): Promise<OverlayOptions> {
  if (radius === 0) return { ...art, left, top }
  const mask = Buffer.from(buildRoundedMaskSvg(width, height, radius))
  const rounded = library(art.input, { raw: art.raw })
    .ensureAlpha()
    .composite([{ input: mask, blend: 'dest-in' }])
  return { ...(await toRaw(rounded)), left, top }
}

const layInnerShadow = (
  library: ImageLibrary,
  { place, canvas, radius }: Opening,
  { size, opacity }: MatShadow,
) =>
  layEdges(
    library,
    {
      draw: (width, height) =>
        radius > 0
          ? buildRoundedInnerShadowSvg(width, height, size, opacity, radius)
          : buildInnerShadowSvg(width, height, size, opacity),
      place,
      reach: innerShadowReach(size, radius),
    },
    canvas,
  )

function layBevel(library: ImageLibrary, { place, canvas, radius }: Opening, bevel: MatBevel) {
  const { left, top, width, height } = place
  // Its light changes all along a rounded cut, which is therefore drawn whole.
  if (radius > 0)
    return [{ input: Buffer.from(buildRoundedBevelSvg(width, height, bevel, radius)), left, top }]
  return layEdges(
    library,
    { draw: (w, h) => buildMatBevelSvg(w, h, bevel), place, reach: Math.ceil(bevel.width) },
    canvas,
  )
}
