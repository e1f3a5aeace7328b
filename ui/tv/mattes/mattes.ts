import type { MatteColor } from '../../../shared/bridge/tv'

/**
 * The types of mattes that the window offers for every TV, in this order. The entries have the format of the lists
 * that TVs send. Mattes are drawn by the TV around a picture. (Orvella's own mats are in
 * `shared/frameMatting/mat.ts`.)
 */
export const FALLBACK_MATTE_TYPES = [
  'none',
  'modernthin',
  'modern',
  'modernwide',
  'flexible',
  'shadowbox',
  'panoramic',
  'triptych',
  'mix',
  'squares',
].map((matte_type) => ({ matte_type }))

/** The colours of mattes that the window offers for every TV, in this order. */
export const FALLBACK_MATTE_COLORS = (
  [
    ['black', 34, 34, 33],
    ['neutral', 137, 136, 134],
    ['antique', 224, 219, 210],
    ['warm', 231, 231, 223],
    ['polar', 232, 230, 231],
    ['sand', 164, 145, 113],
    ['seafoam', 90, 104, 101],
    ['sage', 170, 176, 141],
    ['burgandy', 98, 39, 46], // the TV's own spelling
    ['navy', 39, 53, 74],
    ['apricot', 239, 188, 96],
    ['byzantine', 136, 86, 137],
    ['lavender', 182, 171, 177],
    ['redorange', 219, 103, 66],
    ['skyblue', 105, 192, 211],
    ['turquoise', 46, 150, 141],
  ] as const
).map(([color, R, G, B]): MatteColor & { color: string } => ({ color, R, G, B }))

/** The colour of a matte if the user has chosen only its type. */
export const DEFAULT_MATTE_COLOR_ID = 'polar'

const matteColorId = (color: MatteColor): string | null =>
  color.color || (typeof color.id === 'string' && color.id) || null

/** The colour with this id from `preferredColors`, such as a TV's own list, or else from `FALLBACK_MATTE_COLORS`. */
export function findMatteColor(
  id: string | null | undefined,
  preferredColors: readonly MatteColor[] = [],
): MatteColor | null {
  if (!id) return null
  return [...preferredColors, ...FALLBACK_MATTE_COLORS].find((color) => matteColorId(color) === id) ?? null
}

export function matteColorToHex({ R, G, B }: Pick<MatteColor, 'R' | 'G' | 'B'>): string {
  return `#${[R, G, B].map(hexOf).join('')}`
}

function hexOf(channel: unknown): string {
  const value = Number.isFinite(channel) ? Number(channel) : parseInt(String(channel), 10)
  const inRange = Number.isNaN(value) ? 128 : Math.min(255, Math.max(0, Math.round(value)))
  return inRange.toString(16).padStart(2, '0')
}

export interface ParsedMatteId {
  matteId: string
  typeId: string
  colorId: string | null
  typeLabel: string
  colorLabel: string
}

/** Turns the id of a matte's type or colour into a text for users, such as "modernthin" into "Modern Thin". */
export function formatMatteLabel(typeOrColorId: string | null | undefined): string {
  return (typeOrColorId ?? '')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .replace(/thin/gi, ' Thin')
    .replace(/wide/gi, ' Wide')
    .replace(/box/gi, ' Box')
    .split(' ')
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase())
    .join(' ')
    .trim()
}

/**
 * Splits a `matte_id` such as "modern_navy" into the matte's type and, after the last underscore, its colour. The
 * type is "none" if there is no id.
 */
export function splitMatteId(value: unknown): Pick<ParsedMatteId, 'matteId' | 'typeId' | 'colorId'> {
  const matteId = (typeof value === 'string' && value.trim()) || 'none'
  const pieces = matteId.split('_').filter(Boolean)
  const colorId = pieces.length > 1 ? pieces.pop()! : null
  return { matteId, typeId: colorId ? pieces.join('') : matteId, colorId }
}

/** The type and colour of a `matte_id`, also as texts for users. */
export function parseMatteId(value: unknown): ParsedMatteId {
  const ids = splitMatteId(value)
  return {
    ...ids,
    typeLabel: formatMatteLabel(ids.typeId),
    colorLabel: ids.colorId ? formatMatteLabel(ids.colorId) : 'None',
  }
}
