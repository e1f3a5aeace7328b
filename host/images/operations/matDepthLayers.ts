import type { OverlayOptions } from 'sharp'
import type { MatBevel, MatDetail, MatShadow, Rect, Size } from '../../../shared/frameMatting'
import { drawEdgeLayerAsStrips } from './edgeLayers'
import type { SharpModule } from '../decoding/sharpLoader'
import {
  buildDropShadowSvg,
  buildFrameShadowSvg,
  buildInnerShadowSvg,
  buildMatBevelSvg,
  buildRoundedBevelSvg,
  buildRoundedInnerShadowSvg,
  dropShadowCornerSize,
  innerShadowCornerSize,
} from './matDepthSvgs'

/** An opening in a mat that Orvella draws: its place on the canvas and the radius of its corners. */
export interface Opening {
  place: Rect
  radius: number
  canvas: Size
}

/**
 * Draws the shadows and the bevel of an opening. The layers in `below` also cover a strip along the picture's edges, so
 * put them under the picture if it has rounded corners.
 */
export async function buildMatDepthLayers(
  sharp: SharpModule,
  opening: Opening,
  { openingShadow, innerShadow, bevel }: MatDetail,
): Promise<{ below: OverlayOptions[]; above: OverlayOptions[] }> {
  const { place, canvas, radius } = opening
  const [below, onPicture, cut] = await Promise.all([
    openingShadow ? buildClippedDropShadow(sharp, place, openingShadow, canvas, radius) : [],
    innerShadow ? buildInnerShadowLayers(sharp, opening, innerShadow) : [],
    bevel ? buildBevelLayers(sharp, opening, bevel) : [],
  ])
  return { below, above: [...onPicture, ...cut] }
}

/** Draws the shadow that the TV's frame would cast on the mat. Put this shadow above all other layers. */
export const buildFrameShadowLayers = (sharp: SharpModule, canvas: Size, { size, opacity }: MatShadow) =>
  drawEdgeLayerAsStrips(
    sharp,
    {
      toSvg: (width, height) => buildFrameShadowSvg(width, height, size, opacity),
      place: { left: 0, top: 0, ...canvas },
      cornerSize: Math.ceil(size),
    },
    canvas,
  )

/**
 * Draws the shadow of a picture on the mat. The shadow is cut off at the edges of the canvas, because sharp can't draw
 * layers that reach beyond the canvas.
 */
export function buildClippedDropShadow(
  sharp: SharpModule,
  picturePlace: Rect,
  { size, opacity }: MatShadow,
  canvas: Size,
  radius = 0,
): Promise<OverlayOptions[]> {
  const { pad } = buildDropShadowSvg(picturePlace.width, picturePlace.height, size, opacity, radius)
  return drawEdgeLayerAsStrips(
    sharp,
    {
      toSvg: (width, height) =>
        buildDropShadowSvg(width - 2 * pad, height - 2 * pad, size, opacity, radius).svg,
      place: {
        left: picturePlace.left - pad,
        top: picturePlace.top - pad,
        width: picturePlace.width + 2 * pad,
        height: picturePlace.height + 2 * pad,
      },
      cornerSize: dropShadowCornerSize(size, radius),
      depth: pad + radius,
    },
    canvas,
  )
}

const buildInnerShadowLayers = (
  sharp: SharpModule,
  { place, canvas, radius }: Opening,
  { size, opacity }: MatShadow,
) =>
  drawEdgeLayerAsStrips(
    sharp,
    {
      toSvg: (width, height) =>
        radius > 0
          ? buildRoundedInnerShadowSvg(width, height, size, opacity, radius)
          : buildInnerShadowSvg(width, height, size, opacity),
      place,
      cornerSize: innerShadowCornerSize(size, radius),
    },
    canvas,
  )

function buildBevelLayers(sharp: SharpModule, { place, canvas, radius }: Opening, bevel: MatBevel) {
  const { left, top, width, height } = place
  // The colour of a bevel with rounded corners changes along the whole edge. So this bevel is drawn in full size, and
  // not stretched from a small drawing.
  if (radius > 0)
    return [{ input: Buffer.from(buildRoundedBevelSvg(width, height, bevel, radius)), left, top }]
  return drawEdgeLayerAsStrips(
    sharp,
    { toSvg: (w, h) => buildMatBevelSvg(w, h, bevel), place, cornerSize: Math.ceil(bevel.width) },
    canvas,
  )
}
