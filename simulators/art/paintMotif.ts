import { clampBetween0And1, type Colour } from './colour'
import { createNoiseFunction, type Noise, type Random } from './random'

/**
 * What a picture shows, as a colour for each point. Both coordinates are fractions of the picture's height: `y` is
 * between 0 and 1, and `x` between 0 and the picture's width divided by its height.
 */
export interface Motif {
  colourAt(x: number, y: number): Colour
  /** "brushed" motifs consist of brush strokes, "printed" ones have clean edges. */
  finish: 'brushed' | 'printed'
  /** The direction of the brush strokes, in radians. */
  directionAt?(x: number, y: number): number
  /** The length of a stroke, as a multiple of its width. */
  strokeLength?: number
  /** Makes the brushes larger (above 1) or smaller (below 1). The default is 1. */
  brush?: number
}

export interface Pixels {
  width: number
  height: number
  /** Three bytes for each pixel. */
  data: Uint8ClampedArray
}

/** Lets the process handle other events between two parts of a picture. */
const yieldToEvents = () => new Promise<void>((resolve) => setImmediate(resolve))

export async function paintMotif(
  motif: Motif,
  random: Random,
  width: number,
  height: number,
): Promise<Pixels> {
  const pixels: Pixels = { width, height, data: new Uint8ClampedArray(width * height * 3) }
  if (motif.finish === 'printed') await paintWithCleanEdges(motif, pixels)
  else await paintWithBrushStrokes(motif, random, pixels)
  return pixels
}

/** Paints column by column, so that a motif can cache what it has computed for a column. */
async function paintWithCleanEdges(motif: Motif, { width, height, data }: Pixels): Promise<void> {
  const column = new Float32Array(height * 3)
  for (let x = 0; x < width; x++) {
    if (x % 200 === 199) await yieldToEvents()
    column.fill(0)
    for (const inset of [0.25, 0.75]) {
      for (let y = 0; y < height; y++) {
        const colour = motif.colourAt((x + inset) / height, (y + inset) / height)
        column[y * 3]! += colour[0] / 2
        column[y * 3 + 1]! += colour[1] / 2
        column[y * 3 + 2]! += colour[2] / 2
      }
    }
    for (let y = 0; y < height; y++) data.set(column.subarray(y * 3, y * 3 + 3), (y * width + x) * 3)
  }
}

/** Paints coarse strokes everywhere, and then finer ones where the motif has details. */
async function paintWithBrushStrokes(motif: Motif, random: Random, pixels: Pixels): Promise<void> {
  const aspect = pixels.width / pixels.height
  const bristles = createNoiseFunction(random)
  const scale = motif.brush ?? 1
  paintFirstLayer(motif, pixels)
  const passes = [
    { size: 0.05 * scale, detail: 0, cover: 1.7 },
    { size: 0.022 * scale, detail: 0, cover: 1.3 },
    { size: 0.011 * scale, detail: 16, cover: 2 },
    { size: 0.0055 * scale, detail: 40, cover: 2.8 },
  ]
  for (const { size, detail, cover } of passes) {
    if (size * pixels.height < 1.6) break
    const length = size * (motif.strokeLength ?? 3)
    const strokes = Math.ceil((aspect * cover) / (size * length * 0.6))
    for (let stroke = 0; stroke < strokes; stroke++) {
      if (stroke % 4000 === 3999) await yieldToEvents()
      const x = random.next() * aspect
      const y = random.next()
      const shade = random.between(-1, 1)
      const turn = random.between(-0.18, 0.18)
      if (detail && contrastNear(motif, x, y, size) < detail) continue
      const colour = motif.colourAt(x, y)
      const lift = shade * (size > 0.015 ? 9 : 6)
      drawStroke(pixels, bristles, {
        x: x * pixels.height,
        y: y * pixels.height,
        angle: (motif.directionAt?.(x, y) ?? 0.4) + turn,
        length: length * pixels.height * (1 + shade * 0.25),
        width: Math.max(size * pixels.height, 1),
        colour: [colour[0] + lift, colour[1] + lift, colour[2] + lift * 0.8],
        grain: stroke,
      })
    }
  }
}

/** Paints a first layer of colour, so that no gaps show between the strokes. */
function paintFirstLayer(motif: Motif, { width, height, data }: Pixels): void {
  const patch = Math.max(2, Math.round(height / 120))
  for (let top = 0; top < height; top += patch) {
    for (let left = 0; left < width; left += patch) {
      const colour = motif.colourAt((left + patch / 2) / height, (top + patch / 2) / height)
      for (let y = top; y < Math.min(top + patch, height); y++) {
        for (let x = left; x < Math.min(left + patch, width); x++) data.set(colour, (y * width + x) * 3)
      }
    }
  }
}

function contrastNear(motif: Motif, x: number, y: number, reach: number): number {
  const here = motif.colourAt(x, y)
  let most = 0
  for (const [dx, dy] of [
    [reach, reach],
    [-reach, reach],
  ] as const) {
    const there = motif.colourAt(x + dx, y + dy)
    const difference =
      Math.abs(here[0] - there[0]) + Math.abs(here[1] - there[1]) + Math.abs(here[2] - there[2])
    if (difference > most) most = difference
  }
  return most
}

interface Stroke {
  x: number
  y: number
  angle: number
  length: number
  width: number
  colour: Colour
  grain: number
}

function drawStroke(pixels: Pixels, bristles: Noise, stroke: Stroke): void {
  const { width, height, data } = pixels
  const { x, y, colour, grain } = stroke
  const halfLength = stroke.length / 2
  const halfWidth = stroke.width / 2
  const along = Math.cos(stroke.angle)
  const across = Math.sin(stroke.angle)
  const reachX = Math.abs(along) * halfLength + Math.abs(across) * halfWidth + 1
  const reachY = Math.abs(across) * halfLength + Math.abs(along) * halfWidth + 1
  const fromX = Math.max(0, Math.floor(x - reachX))
  const toX = Math.min(width - 1, Math.ceil(x + reachX))
  const fromY = Math.max(0, Math.floor(y - reachY))
  const toY = Math.min(height - 1, Math.ceil(y + reachY))
  for (let row = fromY; row <= toY; row++) {
    for (let column = fromX; column <= toX; column++) {
      const dx = column - x
      const dy = row - y
      const u = (dx * along + dy * across) / halfLength
      const v = (dy * along - dx * across) / halfWidth
      if (u < -1 || u > 1 || v < -1 || v > 1) continue
      const bristle = bristles(v * 4 + grain * 7.3, u * 0.7 + grain)
      // Strokes have ragged ends, and their paint is thicker on one side.
      const end = 1 - Math.abs(u) - (bristle - 0.2) * 0.35
      const side = (1 - Math.abs(v)) * halfWidth
      const cover = clampBetween0And1(end * halfLength * 0.5) * clampBetween0And1(side) * 0.94
      if (cover <= 0) continue
      const relief = (bristle - 0.5) * 26 + (v < -0.55 ? 7 : v > 0.6 ? -8 : 0)
      const at = (row * width + column) * 3
      data[at] = (data[at] ?? 0) * (1 - cover) + (colour[0] + relief) * cover
      data[at + 1] = (data[at + 1] ?? 0) * (1 - cover) + (colour[1] + relief) * cover
      data[at + 2] = (data[at + 2] ?? 0) * (1 - cover) + (colour[2] + relief) * cover
    }
  }
}
