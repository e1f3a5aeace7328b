import type { MatType } from './mat'
import { shiftColor } from './color'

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

export function getMatDetail(
  color: string,
  type: MatType,
  openingShortSide: number,
  canvasShortSide: number,
): MatDetail {
  const depth = Math.min(1, 0.4 + openingShortSide / canvasShortSide)
  const size = (share: number) => Math.max(1, Math.round(canvasShortSide * share * depth))
  const outerShadow = { size: Math.round(canvasShortSide * 0.03), opacity: 0.2 }
  if (type === 'shadowbox') {
    return {
      bevel: null,
      innerShadow: null,
      openingShadow: { size: size(0.022), opacity: 0.45 },
      outerShadow,
    }
  }
  return {
    bevel: {
      width: size(0.006),
      top: shiftColor(color, -0.2),
      right: shiftColor(color, 0.4),
      bottom: shiftColor(color, 0.7),
      left: shiftColor(color, -0.1),
    },
    innerShadow: { size: size(0.01), opacity: 0.4 },
    openingShadow: null,
    outerShadow,
  }
}
