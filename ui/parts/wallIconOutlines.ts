import type { WallPanel } from '../../shared/bridge/settings'
import { panelRect, wallBounds } from '../../shared/wallGeometry'

const boxHeight = 24
const tallest = 22
const widest = 42
const line = 1.5

interface Screen {
  key: string
  x: number
  y: number
  width: number
  height: number
}

/**
 * The outlines of a wall's TVs, scaled to fit into an icon as high as a line of text. `squeeze` draws a wide wall a
 * little too narrow, so that its TVs are large enough to tell apart.
 */
export function wallIconOutlines(
  panels: readonly WallPanel[],
  squeeze: boolean,
): { width: number; screens: Screen[] } {
  const bounds = wallBounds(panels)
  const width = bounds.width || 1
  const height = bounds.height || 1

  let down = Math.min((squeeze ? 30 : 24) / width, tallest / height)
  if (squeeze && height * down < 11) down = Math.min(11 / height, tallest / height)
  let across = squeeze ? Math.max(0.75 * down, Math.min(down, 24 / width)) : down
  if (width * across > widest) across = widest / width

  const boxWidth = Math.max(boxHeight, width * across)
  const left = (boxWidth - width * across) / 2
  const top = (boxHeight - height * down) / 2
  return {
    width: boxWidth,
    screens: panels.map((panel) => {
      const rect = panelRect(panel)
      return {
        key: panel.tvKey,
        x: left + (rect.x - bounds.x) * across + line / 2,
        y: top + (rect.y - bounds.y) * down + line / 2,
        width: Math.max(0.5, Math.max(line, rect.width * across) - line),
        height: Math.max(0.5, Math.max(line, rect.height * down) - line),
      }
    }),
  }
}
