/*
 * Restyles a motif without painting it again: both exported functions return a copy of the motif
 * whose `colourAt` asks the old one for a colour and then converts it. `withStyle` takes the
 * conversion from a fixed table and also adjusts the brushes, while `withPhotoColours` first works
 * out a palette from pixels. The conversions rest on `lightness`, which decides how dark or light
 * the replacement colour is.
 */
import type { Motif } from './paintMotif'
import { gradientColour, clampBetween0And1, lightenOrDarken, mix, parseColours, type Colour } from './colour'

/** How a style changes a motif. */
interface StyleEffect {
  colours(colour: Colour): Colour
  finish?: Motif['finish']
  /** Multiplies the size of the motif's own brushes. */
  brush?: number
  strokeLength?: number
}

/**
 * The weights add up to 1, so black gives 0 and white gives 1. Pure green gives 0.59 but pure blue
 * only 0.11.
 */
const lightness = ([red, green, blue]: Colour) => (red * 0.3 + green * 0.59 + blue * 0.11) / 255

const changeSaturation =
  (amount: number, lift = 0) =>
  (colour: Colour): Colour => {
    // Each part moves away from or towards the grey of equal lightness. With amount 1.5, [200,
    // 100, 50] has grey 124.5 and becomes [237.75, 87.75, 12.75]. Amounts above 1 can push strong
    // colours outside 0 to 255.
    const grey = lightness(colour) * 255
    return lightenOrDarken(
      [0, 1, 2].map((part) => grey + (colour[part]! - grey) * amount) as unknown as Colour,
      lift,
    )
  }

/**
 * Reduces a picture to the given colours, like a print. `ownColour` is the share of the motif's own colour that
 * remains, from 0 to 1.
 */
const reduceToColours =
  (colours: readonly Colour[], ownColour: number) =>
  (colour: Colour): Colour => {
    const tones = colours.length
    // The colours must be listed from dark to light. With five colours, lightness 0.5 gives 2.7
    // and so the third one. White gives 5.4, which the limit turns into the last index, 4.
    const tone = Math.min(tones - 1, Math.floor(lightness(colour) * 1.08 * tones))
    // The motif's own colour is rounded to steps of 42 first, so that it stays in flat areas too:
    // 100 becomes 84.
    return mix(
      colours[tone]!,
      colour.map((part) => Math.round(part / 42) * 42) as unknown as Colour,
      ownColour,
    )
  }

const styleEffects: Record<string, StyleEffect> = {
  oil: { colours: changeSaturation(1.15), brush: 0.75 },
  impressionist: { colours: changeSaturation(1.5, 0.1), brush: 1.05, strokeLength: 2 },
  watercolor: { colours: changeSaturation(0.85, 0.3), brush: 1.3, strokeLength: 1.4 },
  charcoal: {
    colours: (colour) =>
      gradientColour(
        parseColours('#1d1b1c', '#5b5652', '#a89f94', '#ece4d6'),
        (lightness(colour) - 0.08) * 1.2,
      ),
    brush: 0.6,
    strokeLength: 6,
  },
  woodblock: {
    colours: reduceToColours(parseColours('#1f2a44', '#3f5f7d', '#8fa9a6', '#dcc9a0', '#f3e8d0'), 0.35),
    finish: 'printed',
  },
  poster: {
    colours: reduceToColours(parseColours('#1c2b36', '#c2452d', '#e59b3a', '#f1e4c3'), 0.12),
    finish: 'printed',
  },
  monet: {
    colours: (colour) => mix(changeSaturation(1.3, 0.16)(colour), [150, 140, 205], 0.14),
    brush: 1.1,
    strokeLength: 1.8,
  },
  'van-gogh': {
    colours: (colour) =>
      mix(
        changeSaturation(1.9)(colour),
        gradientColour(parseColours('#16255a', '#2f62a8', '#e8b42c', '#fbe79a'), lightness(colour)),
        0.3,
      ),
    brush: 0.95,
    strokeLength: 5.5,
  },
  rembrandt: {
    colours: (colour) =>
      mix(
        lightenOrDarken(changeSaturation(0.9)(colour), -0.12),
        gradientColour(parseColours('#120c08', '#4a2a14', '#a8692f', '#f0cf94'), lightness(colour)),
        0.55,
      ),
    brush: 0.7,
  },
  hokusai: {
    colours: reduceToColours(parseColours('#142a52', '#2f5f95', '#8fb4c6', '#e6dcc0', '#f7efdc'), 0.18),
    finish: 'printed',
  },
}

/** Gives a motif one of the styles in `styleEffects`. Any other style changes nothing. */
export function withStyle(motif: Motif, style: string): Motif {
  const look = styleEffects[style]
  if (!look) return motif
  // The brush factor multiplies the motif's own, so 2 becomes 1.5 in oil, but a style's stroke
  // length replaces the motif's.
  return {
    ...motif,
    finish: look.finish ?? 'brushed',
    brush: (motif.brush ?? 1) * (look.brush ?? 1),
    strokeLength: look.strokeLength ?? motif.strokeLength,
    colourAt: (x, y) => look.colours(motif.colourAt(x, y)),
  }
}

/** Gives a motif the colours of a photo. Each tone gets the photo's average colour of a similar lightness. */
export function withPhotoColours(motif: Motif, rgbPixels: Uint8Array): Motif {
  // Twelve tones from dark to light, each holding the sums of red, green and blue and the number
  // of pixels.
  const tones = Array.from({ length: 12 }, () => [0, 0, 0, 0])
  for (let at = 0; at + 2 < rgbPixels.length; at += 3) {
    const colour: Colour = [rgbPixels[at]!, rgbPixels[at + 1]!, rgbPixels[at + 2]!]
    const tone = tones[Math.min(11, Math.floor(lightness(colour) * 12))]!
    for (const part of [0, 1, 2]) tone[part]! += colour[part]!
    tone[3]! += 1
  }
  // A tone counts only if it has more than a thousandth of the pixels, as each pixel takes three
  // bytes. The order from dark to light remains, which the gradient below needs.
  const found = tones.flatMap(([red, green, blue, count]): Colour[] =>
    count! > rgbPixels.length / 3000 ? [[red! / count!, green! / count!, blue! / count!]] : [],
  )
  if (found.length < 2) return motif
  const [darkest, lightest] = [lightness(found[0]!), lightness(found.at(-1)!)]
  return {
    ...motif,
    colourAt(x, y) {
      const colour = motif.colourAt(x, y)
      // Stretches the photo's range over the whole gradient: between 0.2 and 0.8, a lightness of
      // 0.5 lands at 0.5, and anything darker than 0.2 gets the first colour.
      const position = clampBetween0And1((lightness(colour) - darkest) / (lightest - darkest || 1))
      return mix(colour, gradientColour(found, position), 0.8)
    },
  }
}
