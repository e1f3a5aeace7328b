export const DEFAULT_MAT_COLOR = '#f3efe6'

export interface Rgb {
  r: number
  g: number
  b: number
}

/**
 * Returns a colour as "#" and six lower-case hexadecimal digits, or `fallback` if the colour is invalid. To test
 * whether a colour is valid, pass null as `fallback`.
 */
export function normalizeHexColor(color: unknown): string
export function normalizeHexColor<F extends string | null>(color: unknown, fallback: F): string | F
export function normalizeHexColor(color: unknown, fallback: string | null = DEFAULT_MAT_COLOR) {
  if (typeof color !== 'string') return fallback
  const text = color.trim().toLowerCase()
  if (/^#[0-9a-f]{6}$/.test(text)) return text
  if (/^#[0-9a-f]{3}$/.test(text)) return text.replace(/[0-9a-f]/g, '$&$&')
  return fallback
}

export function hexToRgb(color: unknown): Rgb {
  const hex = normalizeHexColor(color)
  const channel = (start: number) => parseInt(hex.slice(start, start + 2), 16)
  return { r: channel(1), g: channel(3), b: channel(5) }
}

/**
 * Mixes a colour with white if `amount` is above 0, or with black if it is below 0. At 1 or -1, the result is white or
 * black.
 */
export function shiftColor(color: unknown, amount: number): string {
  const target = amount >= 0 ? 255 : 0
  const { r, g, b } = hexToRgb(color)
  const shifted = [r, g, b].map((channel) => {
    const value = Math.round(channel + (target - channel) * Math.abs(amount))
    return Math.min(255, Math.max(0, value)).toString(16).padStart(2, '0')
  })
  return `#${shifted.join('')}`
}
