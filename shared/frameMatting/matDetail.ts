import type { MatType } from './mat'
import { hexToRgb, shiftColor } from './color'

export interface MatBevel {
  width: number
  top: string
  right: string
  bottom: string
  left: string
}

export interface MatShadow {
  size: number
  opacity: number
}

/** The depth cues around one opening, in canvas pixels. */
export interface MatDetail {
  /** The mitred cut, inside the opening's edge. */
  bevel: MatBevel | null
  /** Fades from the opening's edges over the picture. */
  innerShadow: MatShadow | null
  /** The picture's shadow on the mat, falling downward. */
  openingShadow: MatShadow | null
  /** The frame's shadow on the mat, from the canvas's edge. */
  outerShadow: MatShadow | null
}

/**
 * What makes a flat colour look like board. Light comes from above, and a little from the left: it falls on the lower
 * cut and leaves the upper one in shade.
 */
export function getMatDetail(
  color: string,
  type: MatType,
  openingShortSide: number,
  canvasShortSide: number,
): MatDetail {
  // The depth of a tiny opening must not swallow its picture.
  const depth = Math.min(1, 0.4 + openingShortSide / canvasShortSide)
  const size = (share: number) => Math.max(1, Math.round(canvasShortSide * share * depth))
  const outerShadow = { size: Math.round(canvasShortSide * 0.04), opacity: 0.14 }

  if (type === 'shadowbox') {
    const { r, g, b } = hexToRgb(color)
    // Black on a dark mat hardly shows.
    const darkness = 1 - (r + g + b) / 3 / 255
    const openingShadow = { size: size(0.022), opacity: 0.45 + 0.3 * darkness }
    return { bevel: null, innerShadow: null, openingShadow, outerShadow }
  }

  // The board's core is paler than its face.
  const core = shiftColor(color, 0.6)
  return {
    bevel: {
      width: size(0.0055),
      top: shiftColor(core, -0.2),
      right: shiftColor(core, -0.07),
      bottom: shiftColor(core, 0.5),
      left: shiftColor(core, -0.12),
    },
    innerShadow: { size: size(0.01), opacity: 0.45 },
    openingShadow: null,
    outerShadow,
  }
}
