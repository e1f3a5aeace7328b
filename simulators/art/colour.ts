/** Red, green and blue, each from 0 to 255. */
export type Colour = readonly [number, number, number]

function parseColour(text: string): Colour {
  const value = Number.parseInt(text.slice(1), 16)
  return [(value >> 16) & 255, (value >> 8) & 255, value & 255]
}

export const parseColours = (...colours: string[]): Colour[] => colours.map(parseColour)

export function mix(from: Colour, to: Colour, amount: number): Colour {
  const t = clampBetween0And1(amount)
  return [from[0] + (to[0] - from[0]) * t, from[1] + (to[1] - from[1]) * t, from[2] + (to[2] - from[2]) * t]
}

/** The colour at a position between the first colour (0) and the last (1). */
export function gradientColour(colours: readonly Colour[], position: number): Colour {
  const place = clampBetween0And1(position) * (colours.length - 1)
  const index = Math.min(Math.floor(place), colours.length - 2)
  return mix(colours[index] ?? black, colours[index + 1] ?? colours[0] ?? black, place - index)
}

export const lightenOrDarken = (colour: Colour, amount: number): Colour =>
  amount >= 0 ? mix(colour, white, amount) : mix(colour, black, -amount)

const white: Colour = [255, 252, 244]
const black: Colour = [16, 15, 20]

/** Limits a value to the range from 0 to 1. */
export const clampBetween0And1 = (value: number): number => Math.min(1, Math.max(0, value))

/** Returns 0 if `value` is below `from`, 1 if it is above `to`, and a smooth transition in between. */
export function smoothstep(from: number, to: number, value: number): number {
  const t = clampBetween0And1((value - from) / (to - from))
  return t * t * (3 - 2 * t)
}
