/** The nearest value that is neither less than `least` nor more than `most`. */
export const clamp = (value: number, least: number, most: number): number =>
  Math.min(most, Math.max(least, value))
