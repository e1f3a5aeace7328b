import type { OverlayOptions } from 'sharp'
import type { Rect, Size } from '../../../shared/frameMatting'
import type { SharpModule } from '../decoding/sharpLoader'

/** A layer that is only visible along its edges, such as a shadow. */
export interface EdgeLayer {
  /** Returns the layer as an SVG of the given size. */
  toSvg: (width: number, height: number) => string
  /** The layer's place on the canvas. Parts of the layer may lie outside the canvas. */
  place: Rect
  /** The size of the layer's corners in pixels. Between two corners, an edge looks the same along its whole length. */
  cornerSize: number
  /** How many pixels the layer reaches inward from its edges; `cornerSize` by default. */
  depth?: number
}

/**
 * Draws a layer that is only visible along its edges. Blurring it in its full size would take a second. So this draws a
 * small version, and repeats the middle pixel of each edge until the edge has its full length. Parts of the layer that
 * lie outside the canvas are left out.
 */
export async function drawEdgeLayerAsStrips(
  sharp: SharpModule,
  { toSvg, place, cornerSize, depth = cornerSize }: EdgeLayer,
  canvas: Size,
): Promise<OverlayOptions[]> {
  const width = Math.min(place.width, 2 * cornerSize + 1)
  const height = Math.min(place.height, 2 * cornerSize + 1)
  const small = await sharp(Buffer.from(toSvg(width, height)))
    .ensureAlpha()
    .raw()
    .toBuffer()
  const pixels = new Uint32Array(Uint8Array.from(small).buffer)
  const columns = sourcePixelsOfStretchedEdge(width, place.width)
  const rows = sourcePixelsOfStretchedEdge(height, place.height)

  return edgeStrips(place, depth)
    .map((strip) => intersect(strip, { left: -place.left, top: -place.top, ...canvas }))
    .filter((strip) => strip.width > 0 && strip.height > 0)
    .map((strip) => {
      const stripPixels = new Uint32Array(strip.width * strip.height)
      let at = 0
      for (let y = strip.top; y < strip.top + strip.height; y++) {
        const row = rows[y]! * width
        for (let x = strip.left; x < strip.left + strip.width; x++)
          stripPixels[at++] = pixels[row + columns[x]!]!
      }
      return {
        input: Buffer.from(stripPixels.buffer),
        raw: { width: strip.width, height: strip.height, channels: 4 },
        left: place.left + strip.left,
        top: place.top + strip.top,
      }
    })
}

/**
 * Maps each pixel of a stretched edge to the pixel of the small drawing from which it is copied. The pixel in the
 * middle is copied several times.
 */
function sourcePixelsOfStretchedEdge(smallLength: number, length: number): number[] {
  const middle = Math.floor(smallLength / 2)
  const added = length - smallLength
  return Array.from({ length }, (_, at) => (at <= middle ? at : Math.max(middle, at - added)))
}

/** Returns the strips along a layer's four edges, or the whole layer if opposite strips would touch each other. */
function edgeStrips({ width, height }: Size, depth: number): Rect[] {
  if (2 * depth >= Math.min(width, height)) return [{ left: 0, top: 0, width, height }]
  const between = height - 2 * depth
  return [
    { left: 0, top: 0, width, height: depth },
    { left: 0, top: height - depth, width, height: depth },
    { left: 0, top: depth, width: depth, height: between },
    { left: width - depth, top: depth, width: depth, height: between },
  ]
}

function intersect(a: Rect, b: Rect): Rect {
  const left = Math.max(a.left, b.left)
  const top = Math.max(a.top, b.top)
  return {
    left,
    top,
    width: Math.min(a.left + a.width, b.left + b.width) - left,
    height: Math.min(a.top + a.height, b.top + b.height) - top,
  }
}
