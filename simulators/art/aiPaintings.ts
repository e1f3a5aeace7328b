/*
 * Paints a picture from a text, a photo or both, and returns it as an encoded image. The order is
 * first turned into a motif, which gives a colour and a brush direction for each position; the
 * style is then applied to the motif, and the result is painted, resized and given a canvas
 * texture. One random generator, seeded from the order, passes through all these steps, so
 * changing the order in which they use it changes the paintings.
 */
import sharp from 'sharp'
import { paintMotif, type Motif } from './paintMotif'
import type { Colour } from './colour'
import { withPhotoColours, withStyle } from './styleEffects'
import { colourFieldMotif } from './motifs/colourFields'
import { flowersMotif } from './motifs/flowers'
import { hillsMotif } from './motifs/hills'
import { patternMotif } from './motifs/patterns'
import { seaMotif } from './motifs/seas'
import { skyMotif } from './motifs/skies'
import { stillLifeMotif } from './motifs/stillLifes'
import { woodMotif } from './motifs/woods'
import { layeredNoiseAt, createNoiseFunction, Random } from './random'
import { addCanvasTextureAndEncode, MAX_PAINTED_SIDE } from './paintWorkAsJpeg'

export interface AiPaintingOrder {
  /** Describes what to paint. Has no influence on the subject if the painting shows a photo. */
  text: string
  /**
   * If `isSubject` is true, the painting shows what is in the photo. Otherwise, the painting takes only its colours
   * from the photo, and its subject from the text.
   */
  photo: { bytes: Uint8Array; isSubject: boolean } | null
  style: string
  width: number
  height: number
}

/** The subjects that the simulated AI recognises in a text. It paints the first one that matches, otherwise a sky. */
const subjects: [words: RegExp, (random: Random, aspect: number, text: string) => Motif][] = [
  [/abstract|colou?r field|minimal/, colourFieldMotif],
  [/pattern|geometr|tiles|bauhaus/, patternMotif],
  [/\b(vase|bouquet|tulip|roses?|flower|garden|meadow|bloom)/, flowersMotif],
  [/kitchen|table|fruit|lemon|bottle|jug|still life|bread/, stillLifeMotif],
  [
    /harbou?r|\bsea|ocean|boat|ship|sail|coast|beach|lake|river|bay\b|wave/,
    (random, aspect, text) =>
      seaMotif(random, aspect, {
        leastSails: /harbou?r|boat|ship|sail/.test(text) ? 3 : 0,
        light: /night|moon/.test(text)
          ? 'night'
          : /dusk|evening|sunset|lantern/.test(text)
            ? 'dusk'
            : undefined,
      }),
  ],
  [/mountain|hill|valley|\balp|snow|village|tuscan/, hillsMotif],
  [/forest|wood|tree|birch|autumn|path/, woodMotif],
]

export async function paintFromPrompt({
  text,
  photo,
  style,
  width,
  height,
}: AiPaintingOrder): Promise<Buffer> {
  // The patterns in `subjects` are written in lower case and have no `i` flag, so capitals in the
  // text would prevent a match.
  const wish = text.toLowerCase()
  const random = new Random(`${wish} ${photo?.bytes.length ?? 0}`)
  // Large orders are painted smaller and enlarged at the end. If the longer side is twice the
  // limit, `reduce` is 0.5 and both sides are halved; an order within the limit keeps its size.
  const longSide = Math.min(MAX_PAINTED_SIDE, Math.max(width, height))
  const reduce = longSide / Math.max(width, height)
  const size = { width: Math.round(width * reduce), height: Math.round(height * reduce) }
  const painted = await paintMotif(
    withStyle(await motifOf(wish, photo, size, random), style),
    random,
    size.width,
    size.height,
  )
  const raw = { width: painted.width, height: painted.height, channels: 3 as const }
  // Rounding can change the proportions of the painted size slightly. `cover` crops the difference
  // instead of distorting the picture.
  return addCanvasTextureAndEncode(
    sharp(painted.data, { raw }).resize(width, height, { fit: 'cover' }),
    width,
    height,
  )
}

async function motifOf(
  wish: string,
  photo: AiPaintingOrder['photo'],
  size: { width: number; height: number },
  random: Random,
): Promise<Motif> {
  if (photo?.isSubject) return photoMotif(photo.bytes, size, random)
  // The order of `subjects` decides when several match: "boats near a forest" becomes a sea,
  // because that entry comes before the woods.
  const scene = subjects.find(([words]) => words.test(wish))?.[1] ?? skyMotif
  const motif = scene(random, size.width / size.height, wish)
  if (!photo) return motif
  // The photo is squeezed to 120 by 120 pixels whatever its shape, which gives 43,200 bytes, three
  // for each pixel.
  const colours = await sharp(photo.bytes)
    .resize(120, 120, { fit: 'fill' })
    .removeAlpha()
    .toColourspace('srgb')
    .raw()
    .toBuffer()
  return withPhotoColours(motif, colours)
}

/** Paints a photo in its own colours, with brush strokes that follow the outlines in the photo. */
async function photoMotif(
  bytes: Uint8Array,
  { width, height }: { width: number; height: number },
  random: Random,
): Promise<Motif> {
  const open = (scale: number) => {
    const size = {
      width: Math.max(2, Math.round(width * scale)),
      height: Math.max(2, Math.round(height * scale)),
    }
    // `rotate` without an angle applies the orientation stored in the photo, so that it isn't
    // painted lying on its side. Transparency is removed because `colourAt` expects exactly three
    // bytes per pixel.
    const picture = sharp(bytes)
      .rotate()
      .resize({ ...size, fit: 'cover' })
      .removeAlpha()
      .toColourspace('srgb')
    return { size, picture }
  }
  // The fine copy supplies the colours, and the coarse, blurred one the stroke directions, so that
  // small details don't turn the brush. For 1500 by 1000 pixels, the copies measure 1200 by 800
  // and 160 by 107.
  const fine = open(Math.min(1, 1200 / Math.max(width, height)))
  const coarse = open(Math.min(1, 160 / Math.max(width, height)))
  const [colours, shades] = await Promise.all([
    fine.picture.raw().toBuffer(),
    coarse.picture.blur(2).greyscale().raw().toBuffer(),
  ])
  const shadeAt = (x: number, y: number) => {
    // Both coordinates are in units of the picture's height, so x is multiplied by the height as
    // well. In a copy of 160 by 107 pixels, x = 0.75 is column 80. The limits matter because
    // `directionAt` also looks slightly beyond the edges.
    const column = Math.min(coarse.size.width - 1, Math.max(0, Math.round(x * coarse.size.height)))
    const row = Math.min(coarse.size.height - 1, Math.max(0, Math.round(y * coarse.size.height)))
    return shades[row * coarse.size.width + column]!
  }
  const noise = createNoiseFunction(random)
  const step = 1.5 / coarse.size.height
  return {
    finish: 'brushed',
    // Brush sizes are relative to the picture's height. Without this factor, the strokes of portrait pictures would be
    // too wide.
    brush: 0.7 * Math.min(1, width / height),
    strokeLength: 3,
    colourAt(x, y): Colour {
      const column = Math.min(fine.size.width - 1, Math.max(0, Math.floor(x * fine.size.height)))
      const row = Math.min(fine.size.height - 1, Math.max(0, Math.floor(y * fine.size.height)))
      const at = (row * fine.size.width + column) * 3
      return [colours[at]!, colours[at + 1]!, colours[at + 2]!]
    },
    directionAt(x, y) {
      const across = shadeAt(x + step, y) - shadeAt(x - step, y)
      const down = shadeAt(x, y + step) - shadeAt(x, y - step)
      // Where the brightness hardly changes, its direction means little, so noise guides the
      // strokes instead.
      if (Math.abs(across) + Math.abs(down) < 6) return (layeredNoiseAt(noise, x * 2.5, y * 2.5, 2) - 0.5) * 4
      // The brightness changes across an outline, and a quarter turn makes the stroke follow it.
      // If only `across` differs from 0, the outline is vertical, and so is the stroke.
      return Math.atan2(down, across) + Math.PI / 2
    },
  }
}
