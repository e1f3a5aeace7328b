import sharp, { type Sharp } from 'sharp'
import { paintMotif, type Motif } from './paintMotif'
import { colourFieldMotif } from './motifs/colourFields'
import { flowersMotif } from './motifs/flowers'
import { hillsMotif } from './motifs/hills'
import { patternMotif } from './motifs/patterns'
import { seaMotif } from './motifs/seas'
import { skyMotif } from './motifs/skies'
import { stillLifeMotif } from './motifs/stillLifes'
import { woodMotif } from './motifs/woods'
import { createNoiseFunction, Random } from './random'
import type { WorkKind, Work } from './works'

const painters: Record<WorkKind, (random: Random, aspect: number) => Motif> = {
  sky: skyMotif,
  hills: hillsMotif,
  sea: seaMotif,
  'still life': stillLifeMotif,
  flowers: flowersMotif,
  'colour field': colourFieldMotif,
  pattern: patternMotif,
  wood: woodMotif,
}

/** The longest side of a painted picture, in pixels. Larger pictures are painted in this size and then enlarged. */
export const MAX_PAINTED_SIDE = 2000

export async function paintWorkAsJpeg(work: Work, width: number, height: number): Promise<Buffer> {
  const scale = Math.max(width / work.width, height / work.height)
  const longSide = Math.min(MAX_PAINTED_SIDE, Math.ceil(Math.max(work.width, work.height) * scale))
  const reduce = longSide / Math.max(work.width, work.height)
  const random = new Random(work.id)
  const motif = painters[work.kind](random, work.width / work.height)
  const painted = await paintMotif(
    motif,
    random,
    Math.max(1, Math.round(work.width * reduce)),
    Math.max(1, Math.round(work.height * reduce)),
  )
  const raw = { width: painted.width, height: painted.height, channels: 3 as const }
  return addCanvasTextureAndEncode(
    sharp(painted.data, { raw }).resize(width, height, { fit: 'cover' }),
    width,
    height,
  )
}

/**
 * Pictures whose longer side has at most this many pixels don't get the texture of a canvas, because the texture
 * wouldn't be visible.
 */
const LARGEST_THUMBNAIL = 1000

/** Returns a JPEG. `width` and `height` are the size that the picture already has. Thumbnails get no texture. */
export async function addCanvasTextureAndEncode(
  picture: Sharp,
  width: number,
  height: number,
): Promise<Buffer> {
  const isLarge = Math.min(width, height) >= grainSize && Math.max(width, height) > LARGEST_THUMBNAIL
  const woven = isLarge
    ? picture.composite([{ input: await canvasTexture(), tile: true, blend: 'soft-light' }])
    : picture
  return woven.jpeg({ quality: 86 }).toBuffer()
}

const grainSize = 512
let woven: Promise<Buffer> | null = null

/** A square with the texture of a canvas, which is repeated over the picture. */
function canvasTexture(): Promise<Buffer> {
  const noise = createNoiseFunction(new Random('canvas'))
  woven ??= sharp(
    Uint8Array.from({ length: grainSize * grainSize }, (_, index) => {
      const x = index % grainSize
      const y = Math.floor(index / grainSize)
      const threads = Math.sin((x * Math.PI) / 2) * Math.sin((y * Math.PI) / 2 + (x & 4))
      return 128 + threads * 12 + (noise(x * 0.9, y * 0.9) - 0.5) * 58
    }),
    { raw: { width: grainSize, height: grainSize, channels: 1 } },
  )
    .toColourspace('srgb')
    .png()
    .toBuffer()
  return woven
}
