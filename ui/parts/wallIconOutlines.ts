import type { WallPanel } from '../../shared/bridge/settings'
import { panelRect, wallBounds } from '../../shared/walls/wallGeometry'

const boxHeight = 24
const tallest = 22
const widest = 42
const lineWidth = 1.5
const usualWidth = 24
/**
 * A wide wall is first scaled to this width. Then only its width is reduced further, at most to the fraction
 * `strongestSqueeze`.
 */
const widthBeforeSqueezing = 30
const strongestSqueeze = 0.75
const leastSqueezedHeight = 11

interface Screen {
  key: string
  x: number
  y: number
  width: number
  height: number
}

/**
 * The outlines of a wall's TVs, scaled to fit into an icon as high as a line of text. `squeeze` narrows a
 * wide wall instead of shrinking it as a whole, so that its TVs stay large enough to tell apart.
 */
export function wallIconOutlines(
  panels: readonly WallPanel[],
  squeeze: boolean,
): { width: number; screens: Screen[] } {
  const bounds = wallBounds(panels)
  const width = bounds.width || 1
  const height = bounds.height || 1

  let scaleY = Math.min((squeeze ? widthBeforeSqueezing : usualWidth) / width, tallest / height)
  if (squeeze && height * scaleY < leastSqueezedHeight) scaleY = leastSqueezedHeight / height
  let scaleX = squeeze ? Math.max(strongestSqueeze * scaleY, Math.min(scaleY, usualWidth / width)) : scaleY
  if (width * scaleX > widest) scaleX = widest / width

  const boxWidth = Math.max(boxHeight, width * scaleX)
  const left = (boxWidth - width * scaleX) / 2
  const top = (boxHeight - height * scaleY) / 2
  return {
    width: boxWidth,
    screens: panels.map((panel) => {
      const rect = panelRect(panel)
      return {
        key: panel.tvKey,
        x: left + (rect.x - bounds.x) * scaleX + lineWidth / 2,
        y: top + (rect.y - bounds.y) * scaleY + lineWidth / 2,
        width: Math.max(0.5, Math.max(lineWidth, rect.width * scaleX) - lineWidth),
        height: Math.max(0.5, Math.max(lineWidth, rect.height * scaleY) - lineWidth),
      }
    }),
  }
}
