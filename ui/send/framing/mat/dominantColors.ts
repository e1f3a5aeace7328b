export interface PaletteColor {
  /** The angle on the colour wheel, in degrees. */
  hue: number
  /** The saturation. Like `lightness`, it is a number from 0 to 1. */
  saturation: number
  lightness: number
}

interface Bin {
  pixels: number
  red: number
  green: number
  blue: number
}

/** Colours whose RGB distance is smaller than this count as the same colour. */
const sameColorWithin = 48
const mostColors = 10

/** The dominant colours of a picture, the most frequent first. `pixels` are RGBA values. */
export function dominantColors(pixels: ArrayLike<number>): PaletteColor[] {
  const bins = new Map<number, Bin>()
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at + 3]! < 128) continue
    const [red, green, blue] = [pixels[at]!, pixels[at + 1]!, pixels[at + 2]!]
    const key = ((red >> 4) << 8) | ((green >> 4) << 4) | (blue >> 4)
    const bin = bins.get(key) ?? { pixels: 0, red: 0, green: 0, blue: 0 }
    bin.pixels += 1
    bin.red += red
    bin.green += green
    bin.blue += blue
    bins.set(key, bin)
  }

  const found: Array<[number, number, number]> = []
  for (const bin of [...bins.values()].sort((a, b) => b.pixels - a.pixels)) {
    if (found.length === mostColors) break
    const color = [bin.red / bin.pixels, bin.green / bin.pixels, bin.blue / bin.pixels] as const
    const isNew = found.every(
      (other) => Math.hypot(...other.map((value, channel) => value - color[channel]!)) > sameColorWithin,
    )
    if (isNew) found.push([...color])
  }
  return found.map(([red, green, blue]) => toHsl(red / 255, green / 255, blue / 255))
}

function toHsl(red: number, green: number, blue: number): PaletteColor {
  const max = Math.max(red, green, blue)
  const min = Math.min(red, green, blue)
  const range = max - min
  const lightness = (max + min) / 2
  if (range === 0) return { hue: 0, saturation: 0, lightness }
  const sixth =
    max === red
      ? (green - blue) / range
      : max === green
        ? 2 + (blue - red) / range
        : 4 + (red - green) / range
  return { hue: (sixth * 60 + 360) % 360, saturation: range / (1 - Math.abs(2 * lightness - 1)), lightness }
}
