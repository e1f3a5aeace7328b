import type { Orientation } from './bridge/pictures'
import type { WallPanel } from './bridge/settings'

/** Everything on a wall is measured in centimetres, from its top left corner down and to the right. */
export interface WallRect {
  x: number
  y: number
  width: number
  height: number
}

const CM_PER_INCH = 2.54
/** Of a screen that is 16 wide and 9 high. */
const DIAGONAL = Math.hypot(16, 9)

export function screenSizeCm(sizeInches: number, orientation: Orientation = 'landscape') {
  const long = (sizeInches * CM_PER_INCH * 16) / DIAGONAL
  const short = (sizeInches * CM_PER_INCH * 9) / DIAGONAL
  return orientation === 'portrait' ? { width: short, height: long } : { width: long, height: short }
}

/** The screen of a panel, without the bezel around it. */
export function panelRect({ x, y, sizeInches, orientation }: Omit<WallPanel, 'tvKey'>): WallRect {
  return { x, y, ...screenSizeCm(sizeInches, orientation) }
}

/** The smallest rectangle around all screens. */
export function wallBounds(panels: readonly WallPanel[]): WallRect {
  if (panels.length === 0) return { x: 0, y: 0, width: 0, height: 0 }
  const rects = panels.map(panelRect)
  const x = Math.min(...rects.map((rect) => rect.x))
  const y = Math.min(...rects.map((rect) => rect.y))
  return {
    x,
    y,
    width: Math.max(...rects.map((rect) => rect.x + rect.width)) - x,
    height: Math.max(...rects.map((rect) => rect.y + rect.height)) - y,
  }
}

/** As one reads: row by row from the top, each from left to right. */
export const panelsInWallOrder = (panels: readonly WallPanel[]): WallPanel[] => rowsOf(panels).flat()

/** TVs that hang beside each other, however unevenly: the middle of each lies within the height of its row. */
function rowsOf(panels: readonly WallPanel[]): WallPanel[][] {
  const rows: { top: number; bottom: number; panels: WallPanel[] }[] = []
  const hung = panels
    .map((panel) => {
      const { y, height } = panelRect(panel)
      return { panel, top: y, middle: y + height / 2, bottom: y + height }
    })
    .sort((one, other) => one.middle - other.middle)
  for (const { panel, top, middle, bottom } of hung) {
    const row = rows.find((row) => row.top <= middle && middle <= row.bottom)
    if (!row) rows.push({ top, bottom, panels: [panel] })
    else {
      row.top = Math.min(row.top, top)
      row.bottom = Math.max(row.bottom, bottom)
      row.panels.push(panel)
    }
  }
  return rows.map((row) => row.panels.sort((one, other) => one.x - other.x))
}
