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

/** The shadows and the bevel that make a drawn mat look like real cardboard. Sizes are in pixels of the canvas. */
export interface MatDetail {
  /** The angled cut along the edge of the opening. */
  bevel: MatBevel | null
  /** The mat's shadow on the picture, from the edge of the opening inwards. */
  innerShadow: MatShadow | null
  /** The picture's shadow on the mat behind it. */
  openingShadow: MatShadow | null
  /** The shadow of the TV's frame on the mat, from the edge of the canvas inwards. */
  outerShadow: MatShadow | null
}

/**
 * Chooses the shadows and the bevel for a mat. The light comes from above and slightly from the left, so the bevel is
 * bright at the lower edge of the opening and dark at the upper edge.
 */
export function getMatDetail(
  color: string,
  type: MatType,
  openingShortSide: number,
  canvasShortSide: number,
): MatDetail {
  // The shadows and the bevel are narrower in small openings, so that they don't cover too much of the picture.
  const depth = Math.min(1, 0.4 + openingShortSide / canvasShortSide)
  const size = (share: number) => Math.max(1, Math.round(canvasShortSide * share * depth))
  const outerShadow = { size: Math.round(canvasShortSide * 0.04), opacity: 0.14 }

  if (type === 'shadowbox') {
    const { r, g, b } = hexToRgb(color)
    // A shadow is hard to see on a dark mat, so it is stronger on dark mats.
    const darkness = 1 - (r + g + b) / 3 / 255
    const openingShadow = { size: size(0.022), opacity: 0.45 + 0.3 * darkness }
    return { bevel: null, innerShadow: null, openingShadow, outerShadow }
  }

  // The bevel shows the inside of the cardboard, which is paler than the surface.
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
